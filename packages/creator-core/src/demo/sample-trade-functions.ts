/**
 * Customers, orders, invoices, stock and purchasing of the sample application, in the layout in
 * which Creator stores saved functions. Some faults are planted on purpose; see sample-application.ts.
 */
export const TRADE_FUNCTIONS = String.raw`
map Customers.Check_Credit(int customer_id, decimal order_total)
{
	// Says whether a customer on payment terms may place an order of this size.
	result = Map();
	result.put("approved",true);
	result.put("reason","");
	cust = Customers[ID == customer_id];
	if(cust.count() == 0)
	{
		result.put("approved",false);
		result.put("reason","Choose a customer first.");
		return result;
	}
	if(cust.Status == "On Hold")
	{
		result.put("approved",false);
		result.put("reason",cust.Company_Name + " is on hold. Ask Finance before taking the order.");
		return result;
	}
	credit_limit = ifnull(cust.Credit_Limit,0.0);
	if(credit_limit > 0 && ifnull(cust.Balance_Due,0.0) + order_total > credit_limit)
	{
		result.put("approved",false);
		result.put("reason","This order takes " + cust.Company_Name + " over its credit limit of " + thisapp.Format_Currency(credit_limit) + ".");
	}
	return result;
}

list Customers.Open_Orders(int customer_id)
{
	// Order numbers that are neither delivered nor cancelled, oldest first.
	order_numbers = List();
	for each  order_rec in Orders[Customer == customer_id && Status not in {"Delivered","Cancelled"}] sort by Order_Date
	{
		order_numbers.add(order_rec.Order_Number);
	}
	return order_numbers;
}

void Customers.Recalculate_Tiers()
{
	// Tier by revenue of the last twelve months. Runs on the first of each month.
	window_start = zoho.currentdate.subMonth(12);
	platinum_from = thisapp.Helper.Get_Setting_Int("customers.platinum_from",100000);
	gold_from = thisapp.Helper.Get_Setting_Int("customers.gold_from",40000);
	silver_from = thisapp.Helper.Get_Setting_Int("customers.silver_from",10000);
	revenue_by_customer = Map();
	for each  order_rec in Orders[Order_Date >= window_start && Status in {"Paid","Picking","Shipped","Delivered"}]
	{
		customer_key = order_rec.Customer.toString();
		revenue_by_customer.put(customer_key,ifnull(revenue_by_customer.get(customer_key),0.0) + ifnull(order_rec.Total,0.0));
	}
	changed_count = 0;
	for each  cust in Customers[Status != "Inactive"]
	{
		revenue = ifnull(revenue_by_customer.get(cust.ID.toString()),0.0);
		new_tier = "Standard";
		if(revenue >= platinum_from)
		{
			new_tier = "Platinum";
		}
		else if(revenue >= gold_from)
		{
			new_tier = "Gold";
		}
		else if(revenue >= silver_from)
		{
			new_tier = "Silver";
		}
		if(cust.Tier != new_tier)
		{
			cust.Tier=new_tier;
			changed_count = changed_count + 1;
		}
	}
	thisapp.Audit.Log("Update","Customers",0,"Tiers recalculated, " + changed_count + " changed");
}

void Customers.Refresh_Metrics(int customer_id)
{
	cust = Customers[ID == customer_id];
	if(cust.count() == 0)
	{
		return;
	}
	// A cancelled or unpaid order is no revenue; everything from Paid on is billed.
	billed_orders = Orders[Customer == customer_id && Status in {"Paid","Picking","Shipped","Delivered"}];
	lifetime_value = ifnull(billed_orders.sum(Total),0.0);
	open_invoices = Invoices[Customer == customer_id && Status in {"Sent","Partially Paid","Overdue"}];
	open_amount = ifnull(open_invoices.sum(Amount),0.0) - ifnull(open_invoices.sum(Amount_Paid),0.0);
	cust.Lifetime_Value=thisapp.Helper.Round_Money(lifetime_value);
	cust.Balance_Due=thisapp.Helper.Round_Money(open_amount);
	cust.Orders_Count=billed_orders.count();
	if(billed_orders.count() > 0)
	{
		cust.Last_Order_Date=billed_orders.maximum(Order_Date);
	}
}

string Inventory.Adjust(int inventory_id, int counted_units, string adjustment_note)
{
	// Manual correction after a stock count. No form or report action is wired to it yet.
	stock = Inventory[ID == inventory_id];
	if(stock.count() == 0)
	{
		return "Unknown inventory record";
	}
	if(counted_units == null || counted_units < 0)
	{
		return "The counted units must be zero or more";
	}
	difference = counted_units - ifnull(stock.On_Hand,0);
	stock.On_Hand=counted_units;
	stock.Last_Counted=zoho.currenttime;
	thisapp.Inventory.Refresh_Status(inventory_id);
	thisapp.Audit.Log("Update","Inventory",inventory_id,"Counted " + counted_units + " units (" + difference + "): " + ifnull(adjustment_note,""));
	return "";
}

void Inventory.Consume(int order_id)
{
	// Shipped units leave the shelf, and their reservation with them.
	order_rec = Orders[ID == order_id];
	warehouse_name = order_rec.Warehouse;
	for each  item in Order_Items[Order == order_id]
	{
		stock = Inventory[Product == item.Product && Warehouse == warehouse_name];
		if(stock.count() > 0)
		{
			stock.On_Hand=max(ifnull(stock.On_Hand,0) - item.Quantity,0);
			stock.Reserved=max(ifnull(stock.Reserved,0) - item.Quantity,0);
			stock.Last_Movement=zoho.currenttime;
			thisapp.Inventory.Refresh_Status(stock.ID);
		}
	}
}

void Inventory.Refresh_Status(int inventory_id)
{
	stock = Inventory[ID == inventory_id];
	if(stock.count() == 0 || stock.Stock_Status == "Discontinued")
	{
		return;
	}
	available_units = ifnull(stock.On_Hand,0) - ifnull(stock.Reserved,0);
	reorder_point = ifnull(stock.Product.Reorder_Point,0);
	if(available_units <= 0)
	{
		stock.Stock_Status="Out of Stock";
	}
	else if(available_units <= reorder_point)
	{
		stock.Stock_Status="Low Stock";
	}
	else
	{
		stock.Stock_Status="In Stock";
	}
}

void Inventory.Release(int order_id)
{
	// Gives back the units that Inventory.Reserve held for an order.
	order_rec = Orders[ID == order_id];
	warehouse_name = order_rec.Warehouse;
	for each  item in Order_Items[Order == order_id]
	{
		stock = Inventory[Product == item.Product && Warehouse == warehouse_name];
		if(stock.count() > 0)
		{
			stock.Reserved=max(ifnull(stock.Reserved,0) - item.Quantity,0);
			stock.Last_Movement=zoho.currenttime;
			thisapp.Inventory.Refresh_Status(stock.ID);
		}
	}
}

string Inventory.Reserve(int order_id)
{
	// Holds the units of an order in its warehouse. Answers the first shortage, or "" when all are held.
	order_rec = Orders[ID == order_id];
	warehouse_name = order_rec.Warehouse;
	items = Order_Items[Order == order_id];
	for each  item in items
	{
		shelf = Inventory[Product == item.Product && Warehouse == warehouse_name];
		available_units = ifnull(shelf.On_Hand,0) - ifnull(shelf.Reserved,0);
		if(shelf.count() == 0 || available_units < item.Quantity)
		{
			return item.Product.SKU + ": " + item.Quantity + " ordered, " + available_units + " available in " + warehouse_name;
		}
	}
	for each  item in items
	{
		stock = Inventory[Product == item.Product && Warehouse == warehouse_name];
		stock.Reserved=ifnull(stock.Reserved,0) + item.Quantity;
		stock.Last_Movement=zoho.currenttime;
		thisapp.Inventory.Refresh_Status(stock.ID);
	}
	return "";
}

int Inventory.Stock_For_Warehouse(string Warehouse)
{
	// Units on hand in one warehouse (Ops_Dashboard tiles).
	units = Inventory[Warehouse == Warehouse && Stock_Status != "Discontinued"].sum(On_Hand);
	return ifnull(units,0);
}

decimal Inventory.Valuation(string warehouse_name)
{
	// Stock value at unit cost in one warehouse.
	total_value = 0.0;
	for each  stock in Inventory[Warehouse == warehouse_name && On_Hand > 0]
	{
		total_value = total_value + stock.On_Hand * ifnull(stock.Product.Unit_Cost,0.0);
	}
	return thisapp.Helper.Round_Money(total_value);
}

void Invoices.Apply_Payment(int invoice_id, decimal payment_amount, string payment_method)
{
	invoice = Invoices[ID == invoice_id];
	if(invoice.count() == 0 || payment_amount == null || payment_amount <= 0)
	{
		return;
	}
	if(invoice.Status == "Void")
	{
		thisapp.Audit.Log_Error("Invoices.Apply_Payment","Invoices",invoice_id,"Payment received for void invoice " + invoice.Invoice_Number + ": " + thisapp.Format_Currency(payment_amount));
		return;
	}
	new_paid = thisapp.Helper.Round_Money(ifnull(invoice.Amount_Paid,0.0) + payment_amount);
	invoice.Amount_Paid=new_paid;
	if(new_paid >= ifnull(invoice.Amount,0.0))
	{
		invoice.Status="Paid";
		invoice.Paid_Date=zoho.currenttime;
	}
	else
	{
		invoice.Status="Partially Paid";
	}
	// One live invoice per order (Invoices.Create_From_Order), so the order's amount is the invoice's.
	order_rec = Orders[ID == invoice.Order];
	if(order_rec.count() > 0)
	{
		order_rec.Amount_Paid=new_paid;
		if(invoice.Status == "Paid" && order_rec.Status == "Pending Payment")
		{
			thisapp.Orders.Update_Status(order_rec.ID,"Paid","Invoice " + invoice.Invoice_Number + " paid");
		}
	}
	thisapp.Customers.Refresh_Metrics(invoice.Customer);
	thisapp.Audit.Log("Update","Invoices",invoice_id,thisapp.Format_Currency(payment_amount) + " received by " + payment_method + " for " + invoice.Invoice_Number);
}

int Invoices.Create_From_Order(int order_id)
{
	// One live invoice per order: an existing one that is not void is used again.
	existing = Invoices[Order == order_id && Status != "Void"];
	if(existing.count() > 0)
	{
		return existing.ID;
	}
	order_rec = Orders[ID == order_id];
	if(order_rec.count() == 0)
	{
		return 0;
	}
	terms = ifnull(order_rec.Customer.Payment_Terms,"Net 30");
	due_in_days = 0;
	if(terms == "Net 15")
	{
		due_in_days = 15;
	}
	else if(terms == "Net 30")
	{
		due_in_days = 30;
	}
	else if(terms == "Net 60")
	{
		due_in_days = 60;
	}
	invoice_status = "Draft";
	if(ifnull(order_rec.Amount_Paid,0.0) > 0 && order_rec.Amount_Paid >= order_rec.Total)
	{
		invoice_status = "Paid";
	}
	invoice_id = insert into Invoices
	[
		Added_User=zoho.loginuser
		Invoice_Number=thisapp.Invoices.Next_Invoice_Number()
		Customer=order_rec.Customer
		Order=order_id
		Invoice_Date=zoho.currentdate
		Due_Date=zoho.currentdate.addDay(due_in_days)
		Payment_Terms=terms
		Status=invoice_status
		Amount=order_rec.Total
		Amount_Paid=ifnull(order_rec.Amount_Paid,0.0)
	];
	thisapp.Audit.Log("Create","Invoices",invoice_id,"Invoice for order " + order_rec.Order_Number);
	return invoice_id;
}

void Invoices.Mark_Overdue()
{
	// Nightly: what is sent but not paid in full by its due date becomes overdue.
	marked_count = 0;
	for each  invoice in Invoices[Status in {"Sent","Partially Paid"} && Due_Date < zoho.currentdate]
	{
		invoice.Status="Overdue";
		marked_count = marked_count + 1;
	}
	if(marked_count > 0)
	{
		thisapp.Integrations.Post_Slack("#finance",marked_count + " invoices became overdue last night.");
		thisapp.Audit.Log("Status Change","Invoices",0,marked_count + " invoices marked overdue");
	}
}

string Invoices.Next_Invoice_Number()
{
	next_number = thisapp.Helper.Get_Setting_Int("invoices.next_number",1);
	thisapp.Helper.Set_Setting("invoices.next_number",(next_number + 1).toString());
	return "INV-" + thisapp.Helper.Pad_Number(next_number,6);
}

void Invoices.Send_Invoice(int invoice_id)
{
	invoice = Invoices[ID == invoice_id];
	if(invoice.count() == 0 || invoice.Status != "Draft")
	{
		return;
	}
	values = Map();
	values.put("invoice_number",invoice.Invoice_Number);
	values.put("amount",thisapp.Format_Currency(invoice.Amount));
	values.put("due_date",invoice.Due_Date.toString("dd-MMM-yyyy"));
	body_html = thisapp.Notifications.Render_Template("templates.invoice_sent",values);
	thisapp.Notifications.Send_Customer_Email(invoice.Customer,"Invoice " + invoice.Invoice_Number,body_html);
	invoice.Status="Sent";
	invoice.Sent_Date=zoho.currenttime;
}

void Invoices.Send_Reminders()
{
	// At most three reminders per invoice, a week apart.
	last_allowed = zoho.currenttime.subDay(7);
	for each  invoice in Invoices[Status == "Overdue" && Reminder_Count < 3]
	{
		if(invoice.Last_Reminder_At == null || invoice.Last_Reminder_At < last_allowed)
		{
			values = Map();
			values.put("invoice_number",invoice.Invoice_Number);
			values.put("amount",thisapp.Format_Currency(invoice.Balance_Due));
			values.put("due_date",invoice.Due_Date.toString("dd-MMM-yyyy"));
			body_html = thisapp.Notifications.Render_Template("templates.invoice_overdue",values);
			thisapp.Notifications.Send_Customer_Email(invoice.Customer,"Reminder: invoice " + invoice.Invoice_Number + " is overdue",body_html);
			invoice.Reminder_Count=ifnull(invoice.Reminder_Count,0) + 1;
			invoice.Last_Reminder_At=zoho.currenttime;
		}
	}
}

string Invoices.Void_Invoice(int invoice_id, string void_reason)
{
	// Answers why the invoice can't be voided, or "" when it is void.
	invoice = Invoices[ID == invoice_id];
	if(invoice.count() == 0)
	{
		return "Unknown invoice";
	}
	if(ifnull(invoice.Amount_Paid,0) > 0)
	{
		return "Invoice " + invoice.Invoice_Number + " has payments and can't be voided.";
	}
	invoice.Status="Void";
	invoice.Void_Reason=void_reason;
	thisapp.Customers.Refresh_Metrics(invoice.Customer);
	thisapp.Audit.Log("Status Change","Invoices",invoice_id,"Voided: " + void_reason);
	return "";
}

list Orders.Allowed_Transitions(string current_status)
{
	// The order lifecycle. Orders on terms are picked before they are paid.
	transitions = Map();
	transitions.put("Pending Payment",{"Paid","Picking","On Hold","Cancelled"});
	transitions.put("Paid",{"Picking","On Hold","Cancelled"});
	transitions.put("On Hold",{"Pending Payment","Paid","Picking","Cancelled"});
	transitions.put("Picking",{"Shipped","Cancelled"});
	transitions.put("Shipped",{"Delivered"});
	// Delivered and Cancelled are terminal.
	if(transitions.containKey(current_status))
	{
		return transitions.get(current_status);
	}
	return List();
}

void Orders.Cancel_Order(int order_id, string cancel_reason)
{
	order_rec = Orders[ID == order_id];
	if(order_rec.count() == 0 || order_rec.Status == "Cancelled")
	{
		return;
	}
	old_status = order_rec.Status;
	thisapp.Orders.Update_Status(order_id,"Cancelled",cancel_reason);
	order_rec = Orders[ID == order_id];
	if(order_rec.Status != "Cancelled")
	{
		return;
	}
	order_rec.Cancel_Reason=cancel_reason;
	if(old_status == "Picking")
	{
		thisapp.Inventory.Release(order_id);
	}
	if(ifnull(order_rec.Amount_Paid,0.0) > 0)
	{
		thisapp.Integrations.Post_Slack("#ops-alerts","Order " + order_rec.Order_Number + " was cancelled after payment of " + thisapp.Format_Currency(order_rec.Amount_Paid) + ". Refund it manually in the payment gateway.");
		return;
	}
	invoice = Invoices[Order == order_id && Status != "Void"];
	if(invoice.count() > 0)
	{
		void_problem = thisapp.Invoices.Void_Invoice(invoice.ID,"Order cancelled: " + cancel_reason);
		if(void_problem != "")
		{
			thisapp.Audit.Log_Error("Orders.Cancel_Order","Orders",order_id,void_problem);
		}
	}
}

bool Orders.Capture_Payment(int order_id)
{
	// Captures the card payment that the web shop authorised at checkout.
	order_rec = Orders[ID == order_id];
	if(order_rec.count() == 0 || ifnull(order_rec.Payment_Reference,"") == "")
	{
		return false;
	}
	payload = Map();
	payload.put("authorization",order_rec.Payment_Reference);
	payload.put("amount_cents",(order_rec.Total * 100).round(0));
	payload.put("currency","USD");
	response = thisapp.Integrations.Payments_Api_Request("/captures",payload,order_rec.Order_Number);
	if(response.get("success") != true)
	{
		thisapp.Audit.Log_Error("Orders.Capture_Payment","Orders",order_id,"Card payment failed: " + response.get("error"));
		thisapp.Integrations.Legacy_Payment_Alert(order_rec.Order_Number);
		return false;
	}
	order_rec.Payment_Reference=response.get("data").get("id");
	order_rec.Amount_Paid=order_rec.Total;
	return true;
}

void Orders.Confirm_Deliveries()
{
	// The carriers report no delivery: after the usual transit time an order counts as delivered.
	transit_days = thisapp.Helper.Get_Setting_Int("orders.transit_days",5);
	shipped_before = zoho.currenttime.subDay(transit_days);
	for each  order_rec in Orders[Status == "Shipped" && Shipped_Date < shipped_before]
	{
		thisapp.Orders.Update_Status(order_rec.ID,"Delivered","Confirmed after " + transit_days + " days in transit");
	}
}

int Orders.Days_Since_Delivery(int order_id)
{
	// -1 for an order that was never delivered.
	order_rec = Orders[ID == order_id];
	if(order_rec.count() == 0 || order_rec.Delivered_Date == null)
	{
		return -1;
	}
	return order_rec.Delivered_Date.daysBetween(zoho.currenttime);
}

string Orders.Next_Order_Number()
{
	next_number = thisapp.Helper.Get_Setting_Int("orders.next_number",1);
	thisapp.Helper.Set_Setting("orders.next_number",(next_number + 1).toString());
	return "SO-" + thisapp.Helper.Pad_Number(next_number,6);
}

date Orders.Promised_Ship_Date(date order_time)
{
	// Orders placed before the cutoff hour ship on the next business day, later ones a day after.
	business_days = 1;
	if(order_time.getHour() >= thisapp.Helper.Get_Setting_Int("orders.cutoff_hour",14))
	{
		business_days = 2;
	}
	return order_time.addBusinessDay(business_days);
}

void Orders.Recalculate_Total(int order_id)
{
	order_rec = Orders[ID == order_id];
	if(order_rec.count() == 0)
	{
		return;
	}
	subtotal = 0.0;
	for each  item in Order_Items[Order == order_id]
	{
		subtotal = subtotal + item.Quantity * ifnull(item.Unit_Price,0.0);
	}
	order_rec.Subtotal=thisapp.Helper.Round_Money(subtotal);
	order_rec.Total=thisapp.Helper.Round_Money(subtotal + ifnull(order_rec.Shipping_Fee,0.0));
}

void Orders.Release_Hold(int order_id)
{
	// Back to where the order stood before the hold: paid orders go on, the others wait for payment.
	order_rec = Orders[ID == order_id];
	if(order_rec.count() == 0 || order_rec.Status != "On Hold")
	{
		return;
	}
	next_status = "Pending Payment";
	if(ifnull(order_rec.Total,0.0) > 0 && ifnull(order_rec.Amount_Paid,0.0) >= order_rec.Total)
	{
		next_status = "Paid";
	}
	thisapp.Orders.Update_Status(order_id,next_status,"Hold released by " + zoho.loginuser);
}

string Orders.Start_Picking(int order_id)
{
	// Reserves the stock, moves the order to Picking and makes its invoice. Answers a problem or "".
	order_rec = Orders[ID == order_id];
	if(order_rec.count() == 0)
	{
		return "Unknown order";
	}
	if(!thisapp.Orders.Allowed_Transitions(order_rec.Status).contains("Picking"))
	{
		return "Order " + order_rec.Order_Number + " is " + order_rec.Status + " and can't be picked.";
	}
	if(order_rec.Status == "Pending Payment" && order_rec.Payment_Method != "Net Terms")
	{
		return "Order " + order_rec.Order_Number + " isn't paid yet.";
	}
	shortage = thisapp.Inventory.Reserve(order_id);
	if(shortage != "")
	{
		return shortage;
	}
	thisapp.Orders.Update_Status(order_id,"Picking","Sent to " + order_rec.Warehouse);
	invoice_id = thisapp.Invoices.Create_From_Order(order_id);
	if(invoice_id == 0)
	{
		return "No invoice could be made for order " + order_rec.Order_Number + ".";
	}
	return "";
}

void Orders.Update_Status(int order_id, string new_status, string status_note)
{
	// The single road of every order-status change.
	order_rec = Orders[ID == order_id];
	if(order_rec.count() == 0)
	{
		thisapp.Audit.Log_Error("Orders.Update_Status","Orders",order_id,"Unknown order");
		return;
	}
	old_status = order_rec.Status;
	if(old_status == new_status)
	{
		return;
	}
	allowed = thisapp.Orders.Allowed_Transitions(old_status);
	if(!allowed.contains(new_status))
	{
		thisapp.Audit.Log_Error("Orders.Update_Status","Orders",order_id,"Order " + order_rec.Order_Number + " can't go from " + old_status + " to " + new_status);
		return;
	}
	order_rec.Status=new_status;
	if(new_status == "Shipped")
	{
		order_rec.Shipped_Date=zoho.currenttime;
	}
	if(new_status == "Delivered")
	{
		order_rec.Delivered_Date=zoho.currenttime;
	}
	thisapp.Audit.Log("Status Change","Orders",order_id,old_status + " to " + new_status + ": " + ifnull(status_note,""));
	thisapp.Notifications.Order_Status_Changed(order_id,old_status);
	thisapp.Customers.Refresh_Metrics(order_rec.Customer);
}

void Purchasing.Create_Reorders()
{
	// One draft purchase order for each product below its reorder point that has none open.
	for each  stock in Inventory[Stock_Status in {"Low Stock","Out of Stock"}]
	{
		open_orders = Purchase_Orders[Product == stock.Product && Status in {"Draft","Sent","Partially Received"}];
		if(open_orders.count() == 0 && stock.Product.Supplier != null)
		{
			next_number = thisapp.Helper.Get_Setting_Int("purchasing.next_number",1);
			thisapp.Helper.Set_Setting("purchasing.next_number",(next_number + 1).toString());
			purchase_id = insert into Purchase_Orders
			[
				Added_User=zoho.loginuser
				PO_Number="PO-" + thisapp.Helper.Pad_Number(next_number,5)
				Supplier=stock.Product.Supplier
				Product=stock.Product
				Warehouse=stock.Warehouse
				Quantity=ifnull(stock.Product.Reorder_Quantity,1)
				Unit_Cost=stock.Product.Unit_Cost
				Status="Draft"
				Order_Date=zoho.currentdate
			];
			thisapp.Audit.Log("Create","Purchase_Orders",purchase_id,"Reorder of " + stock.Product.SKU + " for " + stock.Warehouse);
		}
	}
}

void Purchasing.Receive_Order(int purchase_id)
{
	purchase = Purchase_Orders[ID == purchase_id];
	if(purchase.count() == 0)
	{
		return;
	}
	if(purchase.Status != "Sent" && purchase.Status != "Partially Received")
	{
		return;
	}
	warehouse_name = purchase.Warehouse;
	stock = Inventory[Product == purchase.Product && Warehouse == warehouse_name];
	if(stock.count() == 0)
	{
		thisapp.Audit.Log_Error("Purchasing.Receive_Order","Purchase_Orders",purchase_id,"No inventory record for " + purchase.Product.SKU + " in " + warehouse_name);
		return;
	}
	open_units = purchase.Quantity - ifnull(purchase.Received_Quantity,0);
	stock.On_Hand=ifnull(stock.On_Hand,0) + open_units;
	stock.Incoming=max(ifnull(stock.Incoming,0) - open_units,0);
	stock.Last_Movement=zoho.currenttime;
	thisapp.Inventory.Refresh_Status(stock.ID);
	purchase.Received_Quantity=purchase.Quantity;
	purchase.Status="Received";
	purchase.Received_At=zoho.currenttime;
	thisapp.Audit.Log("Update","Purchase_Orders",purchase_id,open_units + " units received in " + warehouse_name);
}
`;
