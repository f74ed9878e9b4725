/** The menu of the sample application: what people find where. */

/** What a menu item opens, its link name, and its icon. */
export type MenuItem = [kind: "form" | "report" | "page", linkName: string, icon: string];

export interface MenuSection {
  name: string;
  items: MenuItem[];
}

export interface SampleMenu {
  spaces: { name: string; sections: MenuSection[] }[];
  /** Components that the menu doesn't show. */
  unused: MenuItem[];
}

export const SAMPLE_MENU: SampleMenu = {
  spaces: [
    {
      name: "Operations",
      sections: [
        {
          name: "Overview",
          items: [["page", "Ops_Dashboard", "business-chart-bar-32"]],
        },
        {
          name: "Sales",
          items: [
            ["report", "Orders_Board", "design-window-paragraph"],
            ["report", "All_Orders", "shopping-cart-simple"],
            ["form", "Orders", "files-paper"],
            ["report", "All_Customers", "users-multiple-11"],
            ["form", "Customers", "files-paper"],
          ],
        },
        {
          name: "Finance",
          items: [
            ["report", "All_Invoices", "business-money-12"],
            ["report", "Overdue_Invoices", "ui-1-bell-53"],
            ["form", "Invoices", "files-paper"],
          ],
        },
        {
          name: "Stock",
          items: [
            ["page", "Inventory_Overview", "business-chart-pie-35"],
            ["report", "All_Inventory", "shopping-box-2"],
            ["report", "Low_Stock", "ui-1-bell-53"],
            ["report", "All_Products", "shopping-tag-content"],
            ["form", "Products", "files-paper"],
            ["report", "All_Purchase_Orders", "transportation-truck-front"],
            ["form", "Purchase_Orders", "files-paper"],
          ],
        },
        {
          name: "Support",
          items: [
            ["report", "All_Support_Tickets", "ui-2-chat-round-content"],
            ["form", "Support_Tickets", "files-paper"],
            ["form", "Order_Tracking", "ui-1-zoom-bold"],
          ],
        },
      ],
    },
    {
      name: "Administration",
      sections: [
        {
          name: "Set-up",
          items: [
            ["report", "All_Settings", "ui-1-settings-gear-65"],
            ["form", "Settings", "files-paper"],
            ["report", "All_Suppliers", "transportation-truck-front"],
            ["form", "Suppliers", "files-paper"],
            ["report", "All_Audit_Entries", "files-archive-paper-check"],
          ],
        },
      ],
    },
  ],
  unused: [
    ["form", "Audit_Log", "files-paper"],
    ["form", "Inventory", "files-paper"],
    ["form", "Order_Items", "files-paper"],
    ["report", "All_Order_Items", "design-bullet-list-67"],
  ],
};
