/*
 * Shows a link as a button and opens its address through the main process. linkDisposition sorts
 * the address into three cases: one opens on click, one first goes through a ConfirmDialog whose
 * confirmation calls the same open function, and one leaves the button disabled.
 */
import { useState, type ReactNode } from "react";
import { rpcInvokeOrNull } from "../rpc/client.ts";
import { isZohoUrl } from "@torvel/contracts/creator/addresses";
import { LinkButton } from "./button.tsx";
import { ConfirmDialog } from "./confirm-dialog.tsx";

/** Links to Zoho open at once, others ask first; what isn't https can't be opened at all. */
export function linkDisposition(href: string | undefined): "open" | "ask" | "blocked" {
  if (!href || !/^https:\/\//i.test(href) || !URL.canParse(href)) return "blocked";
  return isZohoUrl(href) ? "open" : "ask";
}

export interface ExternalLinkProps {
  href: string | undefined;
  children: ReactNode;
}

export function ExternalLink({ href, children }: ExternalLinkProps) {
  const [asking, setAsking] = useState(false);
  const disposition = linkDisposition(href);
  const open = async () => {
    // The main process takes the scheme in lower case only.
    if (href) await rpcInvokeOrNull("app.openExternal", { url: href.replace(/^https/i, "https") });
  };
  return (
    <>
      <LinkButton
        title={href}
        disabled={disposition === "blocked"}
        onClick={() => (disposition === "open" ? void open() : setAsking(true))}
      >
        {children}
      </LinkButton>
      <ConfirmDialog
        open={asking}
        onOpenChange={setAsking}
        title="Open this link in your browser?"
        confirmLabel="Open link"
        onConfirm={open}
      >
        <span className="code">{href}</span>
      </ConfirmDialog>
    </>
  );
}
