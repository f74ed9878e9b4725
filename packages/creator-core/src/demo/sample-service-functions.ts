/**
 * Helpers, audit, notifications, integrations, reports and scratch functions of the sample
 * application, in the layout in which Creator stores saved functions. Some faults are planted on
 * purpose; see sample-application.ts.
 */
export const SERVICE_FUNCTIONS = String.raw`
string Format_Currency(decimal amount)
{
	// Dollar text for e-mails and Slack: 1234.5 becomes $1,234.50.
	cents = (ifnull(amount,0.0) * 100).round(0).toLong();
	sign = "";
	if(cents < 0)
	{
		sign = "-";
		cents = cents * -1;
	}
	dollars = (cents / 100).floor().toLong();
	grouped = dollars.toString().replaceAll("([0-9])(?=([0-9]{3})+$)","$1,");
	return sign + "$" + grouped + "." + thisapp.Helper.Pad_Number(cents - dollars * 100,2);
}

collection Text_Regex_Extract(string source_text, string pattern)
{
return collection();
}

void Audit.Log(string event_type, string entity_name, int record_id, string detail_text)
{
	insert into Audit_Log
	[
		Added_User=zoho.loginuser
		Event_Type=event_type
		Entity=entity_name
		Record_ID=record_id
		Severity="Info"
		Detail=detail_text
		Actor=zoho.loginuserid
		Source="Script"
		Logged_At=zoho.currenttime
	]
}

void Audit.Log_Error(string source_name, string entity_name, int record_id, string error_text)
{
	// An error somebody should see: an audit row, and a line in the operations channel.
	insert into Audit_Log
	[
		Added_User=zoho.loginuser
		Event_Type="Error"
		Entity=entity_name
		Record_ID=record_id
		Severity="Error"
		Detail=error_text
		Actor=zoho.loginuserid
		Source=source_name
		Logged_At=zoho.currenttime
	]
	thisapp.Integrations.Post_Slack("#ops-alerts","[" + source_name + "] " + error_text);
}

list Audit.Recent_For_Record(string entity_name, int record_id)
{
	// The twenty newest audit rows of one record, newest first.
	lines = List();
	for each  entry in Audit_Log[Entity == entity_name && Record_ID == record_id] sort by Logged_At desc range from 1 to 20
	{
		lines.add(entry.Logged_At.toString("dd-MMM-yyyy HH:mm") + " " + entry.Event_Type + ": " + entry.Detail);
	}
	return lines;
}

string Helper.Get_Setting(string setting_name, string default_value)
{
	// A missing or empty setting gives the default, so nothing has to be seeded first.
	setting = Settings[Setting_Key == setting_name];
	if(setting.count() == 0 || ifnull(setting.Setting_Value,"") == "")
	{
		return default_value;
	}
	return setting.Setting_Value;
}

int Helper.Get_Setting_Int(string setting_name, int default_value)
{
	setting_text = thisapp.Helper.Get_Setting(setting_name,"").trim();
	if(setting_text.matches("-?[0-9]+"))
	{
		return setting_text.toLong();
	}
	return default_value;
}

decimal Helper.Legacy_Percent(decimal part, decimal whole)
{
	// Kept for the 2019 dashboard.
	if(whole == null || whole == 0)
	{
		return 0.0;
	}
	return (part / whole * 100).round(1);
}

string Helper.Mask_Email(string email_address)
{
	// mara.lind@example.com becomes m***@example.com.
	if(email_address == null || !email_address.contains("@"))
	{
		return "***";
	}
	at_position = email_address.indexOf("@");
	return email_address.left(1) + "***" + email_address.subString(at_position);
}

string Helper.Pad_Number(int value, int digits)
{
	// 42 with 6 digits becomes 000042. Longer numbers stay whole.
	return value.toString().leftpad(digits).replaceAll(" ","0");
}

decimal Helper.Round_Money(decimal amount)
{
	return ifnull(amount,0.0).round(2);
}

void Helper.Set_Setting(string setting_name, string new_value)
{
	setting = Settings[Setting_Key == setting_name];
	if(setting.count() > 0)
	{
		setting.Setting_Value=new_value;
		return;
	}
	insert into Settings
	[
		Added_User=zoho.loginuser
		Setting_Key=setting_name
		Setting_Value=new_value
		Value_Type="String"
		Category="General"
	]
}

string Integrations.Ensure_Books_Customer(int customer_id)
{
	// The customer's id in Zoho Books. Creates the contact there the first time.
	cust = Customers[ID == customer_id];
	if(ifnull(cust.Books_Customer_ID,"") != "")
	{
		return cust.Books_Customer_ID;
	}
	contact = Map();
	contact.put("contact_name",cust.Company_Name);
	contact.put("email",cust.Email);
	organization_id = thisapp.Helper.Get_Setting("books.organization_id","");
	response = invokeurl
	[
		url :"https://www.zohoapis.com/books/v3/contacts?organization_id=" + organization_id
		type :POST
		parameters:contact.toString()
		connection:"zoho_books"
	];
	if(response.get("code") != 0)
	{
		thisapp.Audit.Log_Error("Integrations.Ensure_Books_Customer","Customers",customer_id,"Zoho Books refused the contact: " + response.get("message"));
		return "";
	}
	cust.Books_Customer_ID=response.get("contact").get("contact_id");
	return cust.Books_Customer_ID;
}

decimal Integrations.Fetch_Exchange_Rate(string currency_code)
{
	// @torvel-fixture: compile-error 2 Missing return statement: Provide 'decimal' expression to return
	try 
	{
		response = invokeurl
		[
			url :"https://rates.example.com/latest?base=USD&symbols=" + currency_code
			type :GET
			detailed:true
		];
		if(response.get("responseCode") != 200)
		{
			info "FX gateway answered " + response.get("responseCode");
			return 1.0;
		}
		return response.get("responseText").toMap().get("rates").get(currency_code).toDecimal();
	}
	catch (e)
	{
		info "FX lookup failed for " + currency_code + ": " + e;
	}
}

void Integrations.Legacy_Payment_Alert(string order_number)
{
	// From before payments_gateway existed. New code goes through Payments_Api_Request.
	stripe_key = "acme_pay_7Qm3vT9xK2dW8rLz";
	header_map = Map();
	header_map.put("X-Api-Key",stripe_key);
	payload = Map();
	payload.put("order",order_number);
	payload.put("event","capture_failed");
	response = invokeurl
	[
		url :"https://alerts.example.com/v1/payments"
		type :POST
		parameters:payload.toString()
		headers:header_map
		detailed:true
	];
	if(response.get("responseCode") != 200)
	{
		info "Payment alert for " + order_number + " answered " + response.get("responseCode");
	}
}

map Integrations.Payments_Api_Request(string api_path, map payload, string idempotency_key)
{
	// Every request to the payment gateway. The same key never moves money twice.
	result = Map();
	result.put("success",false);
	header_map = Map();
	header_map.put("Content-Type","application/json");
	header_map.put("Idempotency-Key",idempotency_key);
	try 
	{
		response = invokeurl
		[
			url :"https://payments.example.com/v1" + api_path
			type :POST
			parameters:payload.toString()
			headers:header_map
			connection:"payments_gateway"
			detailed:true
		];
		status_code = response.get("responseCode");
		if(status_code == 200 || status_code == 201)
		{
			result.put("success",true);
			result.put("data",response.get("responseText").toMap());
		}
		else
		{
			result.put("error","The payment gateway answered " + status_code);
		}
	}
	catch (e)
	{
		result.put("error","The payment gateway can't be reached: " + e);
	}
	return result;
}

void Integrations.Post_Slack(string channel_name, string message_text)
{
	payload = Map();
	payload.put("channel",channel_name);
	payload.put("text",message_text);
	try 
	{
		response = invokeurl
		[
			url :"https://slack.com/api/chat.postMessage"
			type :POST
			parameters:payload
			connection:"slack_ops"
		];
		if(response.get("ok") != true)
		{
			info "Slack refused a message for " + channel_name + ": " + response.get("error");
		}
	}
	catch (e)
	{
		// A lost alert must not stop the order or invoice that raised it.
		info "Slack can't be reached: " + e;
	}
}

void Integrations.Push_Invoice_To_Books(int invoice_id)
{
	// Sends an invoice to Zoho Books once. Payments are not sent.
	invoice = Invoices[ID == invoice_id];
	if(invoice.count() == 0 || ifnull(invoice.Books_Invoice_ID,"") != "")
	{
		return;
	}
	contact_id = thisapp.Integrations.Ensure_Books_Customer(invoice.Customer);
	if(contact_id == "")
	{
		return;
	}
	line = Map();
	line.put("description","Order " + invoice.Order.Order_Number);
	line.put("rate",invoice.Amount);
	line.put("quantity",1);
	lines = List();
	lines.add(line);
	payload = Map();
	payload.put("customer_id",contact_id);
	payload.put("invoice_number",invoice.Invoice_Number);
	payload.put("date",invoice.Invoice_Date.toString("yyyy-MM-dd"));
	payload.put("due_date",invoice.Due_Date.toString("yyyy-MM-dd"));
	payload.put("line_items",lines);
	organization_id = thisapp.Helper.Get_Setting("books.organization_id","");
	response = invokeurl
	[
		url :"https://www.zohoapis.com/books/v3/invoices?organization_id=" + organization_id
		type :POST
		parameters:payload.toString()
		connection:"zoho_books"
	];
	if(response.get("code") == 0)
	{
		invoice.Books_Invoice_ID=response.get("invoice").get("invoice_id");
		thisapp.Audit.Log("Integration","Invoices",invoice_id,"Sent to Zoho Books");
	}
	else
	{
		thisapp.Audit.Log_Error("Integrations.Push_Invoice_To_Books","Invoices",invoice_id,"Zoho Books refused invoice " + invoice.Invoice_Number + ": " + response.get("message"));
	}
}

void Notifications.Order_Status_Changed(int order_id, string old_status)
{
	order_rec = Orders[ID == order_id];
	if(order_rec.count() == 0 || order_rec.Status == "On Hold")
	{
		return;
	}
	values = Map();
	values.put("order_number",order_rec.Order_Number);
	values.put("old_status",old_status);
	values.put("new_status",order_rec.Status);
	values.put("tracking_number",ifnull(order_rec.Tracking_Number,""));
	body_html = thisapp.Notifications.Render_Template("templates.order_status",values);
	thisapp.Notifications.Send_Customer_Email(order_rec.Customer,"Order " + order_rec.Order_Number + ": " + order_rec.Status,body_html);
}

string Notifications.Render_Template(string template_key, map values)
{
	// Templates are settings rows. %order_number% stands for the value of order_number.
	body_html = thisapp.Helper.Get_Setting(template_key,"");
	if(body_html == "")
	{
		thisapp.Audit.Log_Error("Notifications.Render_Template","Settings",0,"Template " + template_key + " is missing");
		return "";
	}
	for each  placeholder in values.keys()
	{
		body_html = body_html.replaceAll("%" + placeholder + "%",ifnull(values.get(placeholder),"").toString(),true);
	}
	return body_html;
}

void Notifications.Send_Customer_Email(int customer_id, string subject_line, string body_html)
{
	cust = Customers[ID == customer_id];
	if(cust.count() == 0 || body_html == "")
	{
		return;
	}
	if(cust.Tags.contains("Do Not Email"))
	{
		return;
	}
	sendmail
	[
		from :zoho.adminuserid
		to :cust.Email
		subject :subject_line
		message :body_html
	]
	thisapp.Audit.Log("Notification","Customers",customer_id,subject_line + " sent to " + thisapp.Helper.Mask_Email(cust.Email));
}

void Reports.Daily_Sales_Summary()
{
	// Gross sales of yesterday, posted every morning.
	report_day = zoho.currentdate.subDay(1);
	day_orders = Orders[Order_Date == report_day && Status != "Cancelled"];
	gross_sales = ifnull(day_orders.sum(Total),0.0);
	thisapp.Integrations.Post_Slack("#sales",report_day.toString("EEEE, dd MMM") + ": " + day_orders.count() + " orders, " + thisapp.Format_Currency(gross_sales));
}

map Reports.Dashboard_Kpis()
{
	// Everything that Ops_Dashboard shows, in one call.
	kpis = Map();
	kpis.put("open_orders",Orders[Status in {"Pending Payment","Paid","Picking","On Hold"}].count());
	kpis.put("in_transit",Orders[Status == "Shipped"].count());
	kpis.put("overdue_amount",thisapp.Format_Currency(Invoices[Status == "Overdue"].sum(Balance_Due)));
	kpis.put("open_tickets",Support_Tickets[Status in {"Open","Waiting on Customer"}].count());
	units_by_warehouse = Map();
	for each  warehouse_name in {"Austin DC","Reno DC","Columbus DC"}
	{
		units_by_warehouse.put(warehouse_name,thisapp.Inventory.Stock_For_Warehouse(warehouse_name));
	}
	kpis.put("units_by_warehouse",units_by_warehouse);
	return kpis;
}

list Reports.Top_Products(int day_count, int product_count)
{
	// Products by revenue of the last days: maps of sku, name and revenue, best first.
	window_start = zoho.currentdate.subDay(day_count);
	revenue_by_sku = Map();
	name_by_sku = Map();
	for each  item in Order_Items[Order.Order_Date >= window_start && Order.Status != "Cancelled"]
	{
		sku = item.Product.SKU;
		revenue_by_sku.put(sku,ifnull(revenue_by_sku.get(sku),0.0) + item.Quantity * ifnull(item.Unit_Price,0.0));
		name_by_sku.put(sku,item.Product.Product_Name);
	}
	revenues = List();
	for each  sku in revenue_by_sku.keys()
	{
		revenues.add(revenue_by_sku.get(sku));
	}
	revenues = revenues.distinct().sort(false);
	ranking = List();
	for each  revenue in revenues
	{
		for each  sku in revenue_by_sku.keys()
		{
			if(revenue_by_sku.get(sku) == revenue && ranking.size() < product_count)
			{
				entry = Map();
				entry.put("sku",sku);
				entry.put("name",name_by_sku.get(sku));
				entry.put("revenue",thisapp.Format_Currency(revenue));
				ranking.add(entry);
			}
		}
	}
	return ranking;
}

void Support.Escalate_Waiting_Tickets()
{
	// Tickets without a first answer after support.first_response_hours become urgent.
	limit_hours = thisapp.Helper.Get_Setting_Int("support.first_response_hours",8);
	opened_before = zoho.currenttime.subHour(limit_hours);
	escalated_count = 0;
	for each  ticket in Support_Tickets[Status == "Open" && Priority != "Urgent" && Added_Time < opened_before]
	{
		if(ticket.First_Response_At == null)
		{
			ticket.Priority="Urgent";
			escalated_count = escalated_count + 1;
		}
	}
	if(escalated_count > 0)
	{
		thisapp.Integrations.Post_Slack("#support",escalated_count + " tickets have waited more than " + limit_hours + " hours for a first answer.");
	}
}

string Test.Range_Check(int from_row, int to_row)
{
	// Run by hand: do both ends of "range from" count?
	order_numbers = List();
	for each  order_rec in Orders[Status != "Cancelled"] sort by Order_Date desc range from from_row to to_row
	{
		order_numbers.add(order_rec.Order_Number);
	}
	return order_numbers.size() + " rows: " + order_numbers.toString();
}

void Test.Scratch()
{
	// Scratch pad. Nothing depends on it.
	sample_text = "  Acme  ";
	info "[" + sample_text.trim() + "]";
	info thisapp.Format_Currency(1234.5);
}

void Test.Smoke_Notifications()
{
	// Run by hand after a change to the templates.
	cust = Customers[Company_Name == "Acme Test Customer"];
	if(cust.count() > 0)
	{
		thisapp.Notifications.Send_Customer_Email(cust.ID,"Smoke test");
	}
}

void Test.Smoke_Orders()
{
	// Run by hand: prints where each order status may go.
	for each  status_name in {"Pending Payment","Paid","On Hold","Picking","Shipped","Delivered","Cancelled"}
	{
		info status_name + " -> " + thisapp.Orders.Allowed_Transitions(status_name).toString();
	}
}
`;
