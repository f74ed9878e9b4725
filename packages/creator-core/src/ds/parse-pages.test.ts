/*
 * Feeds a small application export through parseDs to check how page blocks become model records,
 * then calls the markup helpers directly. The first test covers headers, settings, script
 * indentation and escapes. The second covers which tags count as snippets or reports, and how code
 * offsets turn into marker comments.
 */
import { expect, test } from "vitest";
import { parseDs } from "./parse-document.ts";
import { decodePageContent, zmlWithSnippetMarkers } from "./parse-pages.ts";

test("a page holds its parameters, markup and script", () => {
  const { model, diagnostics } = parseDs(`application "A"
{
	pages
	{
		page Detail(int id, list of text  names, mode)
		{
			displayname = "Detail"
			Content="<zml\\u003e caf\\u00e9 <\\/zml>"
			script
			{
				a = 1;

					b = 2;
			}
		}
		page Home
		{
			Content="<html>"
		}
	}
}`);
  // The script header is indented three tabs, so four are stripped from each line: `a` loses all
  // of its indent, while `b`, at five, keeps one.
  expect(model.pages).toEqual([
    {
      linkName: "Detail",
      displayName: "Detail",
      params: [
        { name: "id", type: "int" },
        { name: "names", type: "list of text" },
        { name: "mode" },
      ],
      zml: "<zml> café </zml>",
      snippets: [],
      embeddedReports: [],
      range: { startLine: 5, endLine: 15 },
      script: "a = 1;\n\n\tb = 2;",
    },
    expect.objectContaining({ linkName: "Home", params: [], zml: "<html>" }),
  ]);
  expect(diagnostics).toMatchObject([{ severity: "warning", code: "page_content" }]);
});

// The `none` tag closes before any CDATA starts, so the first block belongs to `head`. The
// `data-id` attribute must not supply the id.
test("scripts and reports are found in the markup", () => {
  const zml = `<zml title="a>b">
<dsp id='none'></dsp>
<dsp data-id="x" id='head' title="1 > 0"><![CDATA[if(a &lt; b &amp;&amp; c == &amp;lt;)]]></dsp>
<dspZml id="body"><![CDATA[x]]></dspZml>
<report linkName="All_Orders"/><report  linkName='Open' /><report linkName="All_Orders"/>
<reports linkName="No"/>
</zml>`;
  const content = decodePageContent(zml.replaceAll("/", "\\/"));
  expect(content.snippets).toEqual([
    { id: "head", kind: "html", code: "if(a < b && c == &lt;)" },
    { id: "body", kind: "zml", code: "x" },
  ]);
  expect(content.embeddedReports).toEqual(["All_Orders", "Open"]);
  expect(zmlWithSnippetMarkers(zml)).toBe(
    zml
      .replace(/if\(.*\)(?=\]\])/, "<!-- torvel:snippet head (snippets/head.deluge) -->")
      .replace("[x]", "[<!-- torvel:snippet body (snippets/body.deluge) -->]"),
  );
});
