/**
 * The functions of the example feature as a developer drafts them. The first four edit functions of
 * the sample application; the others are new.
 */
export const GOLDEN_FUNCTION_DRAFTS = String.raw`
list Orders.Allowed_Transitions(string current_status)
{
    // The order lifecycle. Orders on terms are picked before they are paid.
    transitions = Map();
    transitions.put("Pending Payment", {"Paid", "Picking", "On Hold", "Cancelled"});
    transitions.put("Paid", {"Picking", "On Hold", "Cancelled"});
    transitions.put("On Hold", {"Pending Payment", "Paid", "Picking", "Cancelled"});
    transitions.put("Picking", {"Shipped", "Cancelled"});
    transitions.put("Shipped", {"Delivered"});
    // A refund request holds the order until it is paid out, or puts it back.
    transitions.put("Delivered", {"Refund Pending"});
    transitions.put("Refund Pending", {"Delivered", "Partially Refunded", "Refunded"});
    transitions.put("Partially Refunded", {"Refund Pending", "Refunded"});
    // Refunded and Cancelled are terminal.
    if (transitions.containKey(current_status))
    {
        return transitions.get(current_status);
    }
    return List();
}

void Customers.Refresh_Metrics(int customer_id)
{
    cust = Customers[ID == customer_id];
    if (cust.count() == 0)
    {
        return;
    }
    // A cancelled or unpaid order is no revenue; everything from Paid on is billed, refunds included.
    billed_statuses = {"Paid", "Picking", "Shipped", "Delivered", "Refund Pending", "Partially Refunded", "Refunded"};
    billed_orders = Orders[Customer == customer_id && Status in billed_statuses];
    refunded_value = ifnull(billed_orders.sum(Refunded_Amount), 0.0);
    lifetime_value = ifnull(billed_orders.sum(Total), 0.0) - refunded_value;
    open_invoices = Invoices[Customer == customer_id && Status in {"Sent", "Partially Paid", "Overdue"}];
    open_amount = ifnull(open_invoices.sum(Amount), 0.0) - ifnull(open_invoices.sum(Amount_Paid), 0.0);
    cust.Lifetime_Value = thisapp.Helper.Round_Money(lifetime_value);
    cust.Balance_Due = thisapp.Helper.Round_Money(open_amount);
    cust.Orders_Count = billed_orders.count();
    if (billed_orders.count() > 0)
    {
        cust.Last_Order_Date = billed_orders.maximum(Order_Date);
    }
}

void Customers.Recalculate_Tiers()
{
    // Tier by revenue of the last twelve months, net of refunds. Runs on the first of each month.
    window_start = zoho.currentdate.subMonth(12);
    platinum_from = thisapp.Helper.Get_Setting_Int("customers.platinum_from", 100000);
    gold_from = thisapp.Helper.Get_Setting_Int("customers.gold_from", 40000);
    silver_from = thisapp.Helper.Get_Setting_Int("customers.silver_from", 10000);
    billed_statuses = {"Paid", "Picking", "Shipped", "Delivered", "Refund Pending", "Partially Refunded", "Refunded"};
    revenue_by_customer = Map();
    for each order_rec in Orders[Order_Date >= window_start && Status in billed_statuses]
    {
        customer_key = order_rec.Customer.toString();
        net_total = ifnull(order_rec.Total, 0.0) - ifnull(order_rec.Refunded_Amount, 0.0);
        revenue_by_customer.put(customer_key, ifnull(revenue_by_customer.get(customer_key), 0.0) + net_total);
    }
    changed_count = 0;
    for each cust in Customers[Status != "Inactive"]
    {
        revenue = ifnull(revenue_by_customer.get(cust.ID.toString()), 0.0);
        new_tier = "Standard";
        if (revenue >= platinum_from)
        {
            new_tier = "Platinum";
        }
        else if (revenue >= gold_from)
        {
            new_tier = "Gold";
        }
        else if (revenue >= silver_from)
        {
            new_tier = "Silver";
        }
        if (cust.Tier != new_tier)
        {
            cust.Tier = new_tier;
            changed_count = changed_count + 1;
        }
    }
    thisapp.Audit.Log("Update", "Customers", 0, "Tiers recalculated, " + changed_count + " changed");
}

void Orders.Update_Status(int order_id, string new_status, string status_note)
{
    // The single road of every order-status change.
    order_rec = Orders[ID == order_id];
    if (order_rec.count() == 0)
    {
        thisapp.Audit.Log_Error("Orders.Update_Status", "Orders", order_id, "Unknown order");
        return;
    }
    old_status = order_rec.Status;
    if (old_status == new_status)
    {
        return;
    }
    allowed = thisapp.Orders.Allowed_Transitions(old_status);
    if (!allowed.contains(new_status))
    {
        thisapp.Audit.Log_Error("Orders.Update_Status", "Orders", order_id, "Order " + order_rec.Order_Number + " can't go from " + old_status + " to " + new_status);
        return;
    }
    order_rec.Status = new_status;
    if (new_status == "Shipped")
    {
        order_rec.Shipped_Date = zoho.currenttime;
    }
    // The refund window counts from the first delivery, so a rejected request must not move it.
    if (new_status == "Delivered" && order_rec.Delivered_Date == null)
    {
        order_rec.Delivered_Date = zoho.currenttime;
    }
    if (new_status == "Refunded")
    {
        order_rec.Refunded_Date = zoho.currenttime;
    }
    thisapp.Audit.Log("Status Change", "Orders", order_id, old_status + " to " + new_status + ": " + ifnull(status_note, ""));
    // Refunds.Notify tells the customer about a refund request.
    if (old_status != "Refund Pending" && new_status != "Refund Pending")
    {
        thisapp.Notifications.Order_Status_Changed(order_id, old_status);
    }
    thisapp.Customers.Refresh_Metrics(order_rec.Customer);
}

string Refunds.Next_Request_Number()
{
    next_number = thisapp.Helper.Get_Setting_Int("refunds.next_number", 1);
    thisapp.Helper.Set_Setting("refunds.next_number", (next_number + 1).toString());
    return "RR-" + thisapp.Helper.Pad_Number(next_number, 6);
}

decimal Refunds.Refundable_Balance(int order_id, int exclude_request_id)
{
    // What was paid, less what was refunded and what other open requests may still take.
    order_rec = Orders[ID == order_id];
    if (order_rec.count() == 0)
    {
        return 0.0;
    }
    claimed = 0.0;
    for each other in Refund_Requests[Order == order_id && ID != exclude_request_id && Status in {"Submitted", "Pending Approval", "Approved", "Failed"}]
    {
        claimed = claimed + ifnull(other.Approved_Amount, other.Requested_Amount);
    }
    balance = ifnull(order_rec.Amount_Paid, 0.0) - ifnull(order_rec.Refunded_Amount, 0.0) - claimed;
    if (balance < 0)
    {
        balance = 0.0;
    }
    return thisapp.Helper.Round_Money(balance);
}

map Refunds.Check_Eligibility(int order_id, decimal requested_amount, int exclude_request_id)
{
    // The refund policy. The form asks here for a quick answer, the server again before it acts.
    result = Map();
    result.put("eligible", false);
    result.put("max_amount", 0.0);
    order_rec = Orders[ID == order_id];
    if (order_rec.count() == 0)
    {
        result.put("reason", "Choose an order first.");
        return result;
    }
    if (order_rec.Status != "Delivered" && order_rec.Status != "Partially Refunded")
    {
        result.put("reason", "Order " + order_rec.Order_Number + " is " + order_rec.Status + ". Only delivered orders can be refunded.");
        return result;
    }
    open_requests = Refund_Requests[Order == order_id && ID != exclude_request_id && Status in {"Submitted", "Pending Approval", "Approved", "Failed"}];
    if (open_requests.count() > 0)
    {
        result.put("reason", "Request " + open_requests.Request_Number + " for this order is still open.");
        return result;
    }
    window_days = thisapp.Helper.Get_Setting_Int("refunds.window_days", 30);
    if (thisapp.Orders.Days_Since_Delivery(order_id) > window_days)
    {
        result.put("reason", "Refunds are possible within " + window_days + " days of delivery.");
        return result;
    }
    max_amount = thisapp.Refunds.Refundable_Balance(order_id, exclude_request_id);
    result.put("max_amount", max_amount);
    if (requested_amount == null || requested_amount <= 0 || requested_amount > max_amount)
    {
        result.put("reason", "The amount must be between $0.01 and " + thisapp.Format_Currency(max_amount) + ".");
        return result;
    }
    result.put("eligible", true);
    result.put("reason", "");
    return result;
}

bool Refunds.Is_Approver()
{
    if (thisapp.permissions.isUserInProfile("Administrator") || thisapp.permissions.isUserInProfile("Ops Manager"))
    {
        return true;
    }
    for each approver in thisapp.Helper.Get_Setting("refunds.approvers", "").toList(",")
    {
        if (approver.trim().equalsIgnoreCase(zoho.loginuserid))
        {
            return true;
        }
    }
    return false;
}

void Refunds.Notify(int refund_request_id, string event_key)
{
    // Customer events have a template each; needs_approval, reminder and failed go to the approvers.
    refund_rec = Refund_Requests[ID == refund_request_id];
    if (refund_rec.count() == 0)
    {
        return;
    }
    amount = thisapp.Format_Currency(ifnull(refund_rec.Approved_Amount, refund_rec.Requested_Amount));
    if (event_key == "needs_approval" || event_key == "reminder" || event_key == "failed")
    {
        alert_text = "Refund request " + refund_rec.Request_Number + " over " + amount + " needs a decision.";
        if (event_key == "failed")
        {
            alert_text = "The payout of refund request " + refund_rec.Request_Number + " failed: " + refund_rec.Failure_Reason;
        }
        thisapp.Integrations.Post_Slack(thisapp.Helper.Get_Setting("refunds.slack_channel", "#refunds"), alert_text);
        approvers = thisapp.Helper.Get_Setting("refunds.approvers", "");
        if (approvers != "")
        {
            sendmail
            [
                from: zoho.adminuserid
                to: approvers
                subject: "Refund request " + refund_rec.Request_Number
                message: alert_text
            ]
        }
        return;
    }
    values = Map();
    values.put("request_number", refund_rec.Request_Number);
    values.put("order_number", refund_rec.Order.Order_Number);
    values.put("amount", amount);
    values.put("notes", ifnull(refund_rec.Decision_Notes, ""));
    body_html = thisapp.Notifications.Render_Template("templates.refund_" + event_key, values);
    thisapp.Notifications.Send_Customer_Email(refund_rec.Customer, "Your refund request " + refund_rec.Request_Number, body_html);
}

void Refunds.Complete(int refund_request_id, string refund_reference)
{
    refund_rec = Refund_Requests[ID == refund_request_id];
    if (refund_rec.count() == 0 || refund_rec.Status == "Refunded")
    {
        return;
    }
    refund_rec.Status = "Refunded";
    refund_rec.Payment_Refund_ID = refund_reference;
    refund_rec.Refunded_At = zoho.currenttime;
    refund_rec.Failure_Reason = "";
    order_rec = Orders[ID == refund_rec.Order];
    refunded_total = thisapp.Helper.Round_Money(ifnull(order_rec.Refunded_Amount, 0.0) + refund_rec.Approved_Amount);
    order_rec.Refunded_Amount = refunded_total;
    next_status = "Partially Refunded";
    if (refunded_total >= ifnull(order_rec.Amount_Paid, 0.0))
    {
        next_status = "Refunded";
    }
    thisapp.Orders.Update_Status(order_rec.ID, next_status, "Refund " + refund_rec.Request_Number + " paid out");
    thisapp.Customers.Refresh_Metrics(refund_rec.Customer);
    thisapp.Audit.Log("Update", "Refund_Requests", refund_request_id, thisapp.Format_Currency(refund_rec.Approved_Amount) + " refunded, reference " + refund_reference);
    thisapp.Refunds.Notify(refund_request_id, "refunded");
}

map Refunds.Process_Payment(int refund_request_id)
{
    // Pays an approved request out, or leaves it to Finance when the order wasn't paid by card.
    result = Map();
    result.put("success", false);
    refund_rec = Refund_Requests[ID == refund_request_id];
    if (refund_rec.count() == 0)
    {
        result.put("error", "Unknown refund request.");
        return result;
    }
    if (refund_rec.Status != "Approved" && refund_rec.Status != "Failed")
    {
        result.put("error", "Request " + refund_rec.Request_Number + " is " + refund_rec.Status + " and can't be paid out.");
        return result;
    }
    order_rec = Orders[ID == refund_rec.Order];
    if (order_rec.Payment_Method != "Card")
    {
        thisapp.Refunds.Notify(refund_request_id, "approved");
        result.put("success", true);
        return result;
    }
    payload = Map();
    payload.put("payment", order_rec.Payment_Reference);
    payload.put("amount_cents", (refund_rec.Approved_Amount * 100).round(0));
    // The same key on every retry: the gateway never refunds a request twice.
    idempotency_key = refund_rec.Request_Number;
    response = thisapp.Integrations.Payments_Api_Request("/refunds", payload, idempotency_key);
    if (!response.get("success"))
    {
        refund_rec.Status = "Failed";
        refund_rec.Failure_Reason = response.get("error").toString().left(300);
        thisapp.Audit.Log_Error("Refunds.Process_Payment", "Refund_Requests", refund_request_id, refund_rec.Failure_Reason);
        thisapp.Refunds.Notify(refund_request_id, "failed");
        result.put("error", refund_rec.Failure_Reason);
        return result;
    }
    thisapp.Refunds.Complete(refund_request_id, response.get("data").get("id").toString());
    result.put("success", true);
    return result;
}

map Refunds.Approve(int refund_request_id, decimal approved_amount, string decision_notes)
{
    result = Map();
    result.put("success", false);
    refund_rec = Refund_Requests[ID == refund_request_id];
    if (refund_rec.count() == 0)
    {
        result.put("error", "Unknown refund request.");
        return result;
    }
    if (refund_rec.Requires_Approval && !thisapp.Refunds.Is_Approver())
    {
        result.put("error", "Only approvers may decide on this request.");
        return result;
    }
    if (refund_rec.Status != "Submitted" && refund_rec.Status != "Pending Approval")
    {
        result.put("error", "Request " + refund_rec.Request_Number + " is already " + refund_rec.Status + ".");
        return result;
    }
    max_amount = thisapp.Refunds.Refundable_Balance(refund_rec.Order, refund_request_id);
    if (approved_amount == null || approved_amount <= 0 || approved_amount > max_amount)
    {
        result.put("error", "The approved amount must be between $0.01 and " + thisapp.Format_Currency(max_amount) + ".");
        return result;
    }
    refund_rec.Status = "Approved";
    refund_rec.Approved_Amount = approved_amount;
    refund_rec.Decided_By = zoho.loginuser;
    refund_rec.Decided_At = zoho.currenttime;
    refund_rec.Decision_Notes = decision_notes;
    thisapp.Audit.Log("Status Change", "Refund_Requests", refund_request_id, "Approved " + thisapp.Format_Currency(approved_amount) + ": " + ifnull(decision_notes, ""));
    return thisapp.Refunds.Process_Payment(refund_request_id);
}

map Refunds.Reject(int refund_request_id, string decision_notes)
{
    result = Map();
    result.put("success", false);
    if (!thisapp.Refunds.Is_Approver())
    {
        result.put("error", "Only approvers may decide on refund requests.");
        return result;
    }
    refund_rec = Refund_Requests[ID == refund_request_id];
    if (refund_rec.count() == 0)
    {
        result.put("error", "Unknown refund request.");
        return result;
    }
    if (refund_rec.Status != "Submitted" && refund_rec.Status != "Pending Approval")
    {
        result.put("error", "Request " + refund_rec.Request_Number + " is already " + refund_rec.Status + ".");
        return result;
    }
    refund_rec.Status = "Rejected";
    refund_rec.Decided_By = zoho.loginuser;
    refund_rec.Decided_At = zoho.currenttime;
    refund_rec.Decision_Notes = decision_notes;
    // The order goes back to where it stood before the request.
    previous_status = "Delivered";
    if (ifnull(refund_rec.Order.Refunded_Amount, 0.0) > 0)
    {
        previous_status = "Partially Refunded";
    }
    thisapp.Orders.Update_Status(refund_rec.Order, previous_status, "Refund " + refund_rec.Request_Number + " rejected");
    thisapp.Audit.Log("Status Change", "Refund_Requests", refund_request_id, "Rejected: " + ifnull(decision_notes, ""));
    thisapp.Refunds.Notify(refund_request_id, "rejected");
    result.put("success", true);
    return result;
}

map Refunds.Request(int refund_request_id)
{
    // Routes a new request: rejected by the policy, paid out at once, or left to an approver.
    result = Map();
    result.put("success", false);
    refund_rec = Refund_Requests[ID == refund_request_id];
    if (refund_rec.count() == 0)
    {
        result.put("error", "Unknown refund request.");
        return result;
    }
    if (refund_rec.Status != "Submitted")
    {
        result.put("error", "Request " + refund_rec.Request_Number + " is already " + refund_rec.Status + ".");
        return result;
    }
    // The form numbers a request; one that comes in through the API has no number yet.
    if (ifnull(refund_rec.Request_Number, "") == "")
    {
        refund_rec.Request_Number = thisapp.Refunds.Next_Request_Number();
    }
    policy = thisapp.Refunds.Check_Eligibility(refund_rec.Order, refund_rec.Requested_Amount, refund_request_id);
    if (policy.get("eligible") != true)
    {
        refund_rec.Status = "Rejected";
        refund_rec.Decided_At = zoho.currenttime;
        refund_rec.Decision_Notes = policy.get("reason");
        thisapp.Audit.Log("Status Change", "Refund_Requests", refund_request_id, "Rejected by the policy: " + policy.get("reason"));
        thisapp.Refunds.Notify(refund_request_id, "rejected");
        result.put("error", policy.get("reason"));
        return result;
    }
    thisapp.Orders.Update_Status(refund_rec.Order, "Refund Pending", "Refund request " + refund_rec.Request_Number);
    thisapp.Refunds.Notify(refund_request_id, "submitted");
    threshold = thisapp.Helper.Get_Setting_Int("refunds.approval_threshold", 200);
    if (refund_rec.Requested_Amount > threshold)
    {
        refund_rec.Requires_Approval = true;
        refund_rec.Status = "Pending Approval";
        thisapp.Refunds.Notify(refund_request_id, "needs_approval");
        result.put("success", true);
        return result;
    }
    return thisapp.Refunds.Approve(refund_request_id, refund_rec.Requested_Amount, "Approved automatically up to " + thisapp.Format_Currency(threshold));
}

void Refunds.Send_Approval_Reminders()
{
    // Once a day for each request that has waited too long since its last reminder.
    wait_hours = thisapp.Helper.Get_Setting_Int("refunds.reminder_after_hours", 24);
    waiting_since = zoho.currenttime.subHour(wait_hours);
    for each refund_rec in Refund_Requests[Status == "Pending Approval" && Requested_At < waiting_since]
    {
        if (refund_rec.Last_Reminder_At == null || refund_rec.Last_Reminder_At < waiting_since)
        {
            thisapp.Refunds.Notify(refund_rec.ID, "reminder");
            refund_rec.Reminder_Count = ifnull(refund_rec.Reminder_Count, 0) + 1;
            refund_rec.Last_Reminder_At = zoho.currenttime;
        }
    }
}
`;
