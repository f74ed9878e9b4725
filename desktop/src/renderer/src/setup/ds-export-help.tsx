/*
 * Shows the export steps in a popover, above one button for each data centre in `DC_HOSTS`. A
 * click asks the bridge to open that centre's builder address outside the app and ignores the
 * answer.
 */
import { DC_HOSTS } from "@torvel/contracts/creator/addresses";
import { CircleQuestionMark } from "lucide-react";
import { useState } from "react";
import { ActionButton, Button } from "../kit/button.tsx";
import { Popover } from "../kit/overlays.tsx";
import { rpcInvokeOrNull } from "../rpc/client.ts";

/**
 * Worked out once on load, in the order of `DC_HOSTS` and without the "demo" entry. `dc` is both
 * key and label of a button, so it must differ between entries.
 */
const DATA_CENTERS = Object.values(DC_HOSTS).filter(({ dc }) => dc !== "demo");

/** Says where Creator hides its export, and opens Creator in the right data centre. */
export function DsExportHelp() {
  // Changes only when the popover asks for it; the data centre buttons do not touch it themselves.
  const [open, setOpen] = useState(false);
  return (
    <Popover
      open={open}
      onOpenChange={setOpen}
      side="bottom"
      align="start"
      width={360}
      testId="ds-export-help"
      trigger={
        <ActionButton variant="ghost" icon={<CircleQuestionMark size={14} aria-hidden />}>
          How do I export a .ds?
        </ActionButton>
      }
    >
      <h3 className="setup-help-title">Export a .ds from Creator</h3>
      <ol className="setup-help-steps">
        <li>Open your app in Creator’s builder.</li>
        <li>Go to Settings → Application IDE.</li>
        <li>Choose Export and save the .ds file.</li>
      </ol>
      <p className="setup-help-centers-label">Open Creator in your data center</p>
      <div className="setup-help-centers">
        {DATA_CENTERS.map(({ dc, builder }) => (
          <Button
            key={dc}
            size="sm"
            title={builder}
            onClick={() => void rpcInvokeOrNull("app.openExternal", { url: builder })}
          >
            {dc.toUpperCase()}
          </Button>
        ))}
      </div>
    </Popover>
  );
}
