/** The pages of the sample application. */
import { encodeEntities } from "../ds/write-components.ts";
import type { DsPage } from "../model/app-model.ts";

interface Snippet {
  id: string;
  title: string;
  html: string;
}

const KPI_TILES: Snippet = {
  id: "kpi_tiles",
  title: "KPI Tiles",
  html: `
<%{%>
<%
	kpis = thisapp.Reports.Dashboard_Kpis();
	units_by_warehouse = kpis.get("units_by_warehouse");
%>
<div class="tiles">
	<div class="tile"><b><%=kpis.get("open_orders")%></b> open orders</div>
	<div class="tile"><b><%=kpis.get("in_transit")%></b> in transit</div>
	<div class="tile"><b><%=kpis.get("overdue_amount")%></b> overdue</div>
	<div class="tile"><b><%=kpis.get("open_tickets")%></b> open tickets</div>
</div>
<table class="stock">
	<tr><th>Warehouse</th><th>Units on hand</th></tr>
<%
	for each  warehouse_name in units_by_warehouse.keys()
	{
%>
	<tr><td><%=warehouse_name%></td><td><%=units_by_warehouse.get(warehouse_name)%></td></tr>
<%
	}
%>
</table>
<%}%>`,
};

const TOP_PRODUCTS: Snippet = {
  id: "top_products",
  title: "Top Products",
  html: `
<%{%>
<h3>Best sellers of the last 30 days</h3>
<ol>
<%
	for each  entry in thisapp.Reports.Top_Products(30,5)
	{
%>
	<li><%=entry.get("name")%> <span><%=entry.get("revenue")%></span></li>
<%
	}
%>
</ol>
<%}%>`,
};

const VALUATION_TILES: Snippet = {
  id: "valuation_tiles",
  title: "Valuation",
  html: `
<%{%>
<div class="tiles">
<%
	for each  warehouse_name in {"Austin DC","Reno DC","Columbus DC"}
	{
		stock_value = thisapp.Inventory.Valuation(warehouse_name);
%>
	<div class="tile"><b><%=thisapp.Format_Currency(stock_value)%></b> <%=warehouse_name%></div>
<%
	}
%>
</div>
<%}%>`,
};

/** Snippets and reports below each other, in the markup in which Creator keeps a page. */
function page(
  linkName: string,
  displayName: string,
  snippets: Snippet[],
  embeddedReports: string[],
): DsPage {
  const codeOf = ({ id, html }: Snippet): string => `htmlpage ${id}()\ncontent\n${html.trim()}`;
  const elements = [
    ...snippets.map(
      (snippet) =>
        `<dsp id='${snippet.id}' elementName='${snippet.title}' bgColor="#FFFFFF">\n` +
        `<![CDATA[${encodeEntities(codeOf(snippet))}]]></dsp>`,
    ),
    ...embeddedReports.map(
      (name) => `<report elementName='${name}' linkName='${name}' height='640px' />`,
    ),
  ];
  const rows = elements.map(
    (element) => `<row>\n<column width='100%'>\n${element}\n</column>\n</row>`,
  );
  return {
    linkName,
    displayName,
    params: [],
    zml: `<zml>\n<layout>\n${rows.join("\n")}\n</layout>\n</zml>`,
    snippets: snippets.map((snippet) => ({
      id: snippet.id,
      kind: "html",
      code: codeOf(snippet),
    })),
    embeddedReports,
  };
}

export const SAMPLE_PAGES: DsPage[] = [
  page("Ops_Dashboard", "Ops Dashboard", [KPI_TILES, TOP_PRODUCTS], ["Orders_Board"]),
  page("Inventory_Overview", "Inventory Overview", [VALUATION_TILES], ["Low_Stock"]),
];
