/** Every control of the kit on one page, to be looked at in both themes. */
import { Plus, Search } from "lucide-react";
import { useState, type ReactNode } from "react";
import { KIND_META } from "../src/creator/kinds.ts";
import { ActionButton, Kbd, LinkButton } from "../src/kit/button.tsx";
import { Checkbox, ChoiceTile, OptionRow, SegmentedControl, Select } from "../src/kit/choices.tsx";
import { ConfirmDialog } from "../src/kit/confirm-dialog.tsx";
import { IconButton } from "../src/kit/icon-button.tsx";
import { KindBadge, KindTile, TreeKindIcon } from "../src/kit/kind-icon.tsx";
import { DetailRow, FormField, SearchInput, SkeletonRows, TextInput } from "../src/kit/layout.tsx";
import { Logomark } from "../src/kit/logomark.tsx";
import { Callout, NoticeBanner, StatusChip, type Tone } from "../src/kit/messages.tsx";
import { Menu, Popover, TruncatedText } from "../src/kit/overlays.tsx";
import { ContextRing, DiffStat, ProgressBar, Spinner } from "../src/kit/progress.tsx";
import { PromptDialog } from "../src/kit/prompt-dialog.tsx";
import { StatusGlyph, type GlyphStatus } from "../src/kit/status-glyph.tsx";
import { Toaster } from "../src/kit/toaster.tsx";
import { toast } from "../src/kit/toasts.ts";

/**
 * The chips appear in this order, and each value serves as React key and as label, so none may
 * occur twice. The type rejects an unknown tone but doesn't demand a complete list: a tone added
 * to `Tone` shows up here only once it is entered by hand.
 */
const TONES: Tone[] = ["success", "warning", "danger", "info", "running", "neutral", "muted"];
/**
 * Drawn one glyph each, in this order, with the status as key. As with the tones, the compiler
 * catches a misspelt status but not one left out, so a new `GlyphStatus` has to be added here to
 * be seen.
 */
const STATUSES: GlyphStatus[] = [
  "draft",
  "queued",
  "running",
  "ready",
  "shipping",
  "shipped",
  "drifted",
  "partial",
  "needs_fix",
  "failed",
  "skipped",
];

/**
 * Groups related controls in a row. Wrapping matters because each row has only one of the page's
 * two equal columns to itself: controls that don't fit move to the next row, and those of
 * different heights stay centred on one another.
 */
function Line({ children }: { children: ReactNode }) {
  return (
    <div style={{ display: "flex", flexWrap: "wrap", alignItems: "center", gap: 12 }}>
      {children}
    </div>
  );
}

/** `open` shows one overlay at once: `menu`, `popover`, `select`, `prompt`, `confirm` or `toast`. */
export function KitGallery({ open }: { open: string | null }) {
  // Both checkboxes share this one value, the second showing its opposite. At the start "Check" is
  // ticked and "Other" isn't; ticking "Other" passes true, which stores false and so clears
  // "Check". Exactly one is ticked at any time, which keeps both looks in view.
  const [checked, setChecked] = useState(true);
  // Holds the `value` of the selected segment, not its label, so the initial "all" has to match
  // one of the options given below. "write" is in the list as a disabled option.
  const [segment, setSegment] = useState("all");
  // Null is part of the type because `setChosen` goes to the select directly as its change
  // handler, and the state has to accept whatever that handler may be given. The start value is
  // one of the three options, so the select opens with a choice made.
  const [chosen, setChosen] = useState<string | null>("list");
  // Feeds the search field alone: typing changes what the field shows but filters nothing on the
  // page. It starts with text so that the filled state of the field is the one seen first.
  const [query, setQuery] = useState("orders");
  // One name stands for whichever overlay is open, so opening one closes another, and null means
  // none. The popover and the two dialogs each compare it with their own name. The `open` prop
  // only provides the first value: `useState` ignores it on later renders, so a changed prop would
  // need a fresh mount to take effect.
  const [shown, setShown] = useState(open);
  // Given to both dialogs as `onOpenChange`; it ignores the reported value, so any change they
  // report closes them. That suffices because they are opened by buttons that set the name
  // themselves. The popover has its own trigger and therefore needs a handler that also deals with
  // opening: true stores "popover", false stores null.
  const close = () => setShown(null);
  // Both columns sit in one scrolling container whose background comes from a CSS variable, so it
  // follows the theme set on the document. The dialogs are rendered all the time and shown through
  // `open`. The gallery carries its own `Toaster` because `main.ts` renders it in place of
  // starting the normal window, and the link and the toast button above rely on one being mounted.
  return (
    <div
      style={{
        display: "grid",
        gridTemplateColumns: "1fr 1fr",
        gap: 32,
        height: "100%",
        padding: 32,
        overflow: "auto",
        background: "var(--panel)",
      }}
    >
      <div style={{ display: "grid", gap: 20, alignContent: "start" }}>
        <Line>
          <ActionButton variant="primary" kbd="Mod+N" icon={<Plus size={14} />}>
            New feature
          </ActionButton>
          <ActionButton>Cancel</ActionButton>
          <ActionButton variant="ghost">Reset</ActionButton>
          <ActionButton variant="danger">Remove</ActionButton>
          <ActionButton loading>Saving</ActionButton>
          <ActionButton variant="primary" loading>
            Pushing
          </ActionButton>
          <ActionButton disabled>Disabled</ActionButton>
        </Line>
        <Line>
          <ActionButton size="sm">Small</ActionButton>
          <ActionButton size="xs">Tiny</ActionButton>
          <IconButton label="Search" icon={<Search size={15} />} />
          <LinkButton onClick={() => toast.info("Opened")}>A link</LinkButton>
          <Kbd>Mod+Shift+P</Kbd>
          <Kbd>Mod+K Mod+S</Kbd>
        </Line>
        <Line>
          <Checkbox checked={checked} onChange={setChecked} label="Check" />
          <Checkbox checked={!checked} onChange={(next) => setChecked(!next)} label="Other" />
          <SegmentedControl
            ariaLabel="Filter"
            value={segment}
            onChange={setSegment}
            options={[
              { value: "all", label: "All" },
              { value: "read", label: "Reads" },
              { value: "write", label: "Writes", disabled: true, title: "Nothing writes here" },
            ]}
          />
          <Select
            ariaLabel="Type"
            value={chosen}
            onValueChange={setChosen}
            options={["string", "list", "map"].map((value) => ({ value, label: value }))}
          />
        </Line>
        <Line>
          {TONES.map((tone) => (
            <StatusChip key={tone} tone={tone}>
              {tone}
            </StatusChip>
          ))}
        </Line>
        <Callout
          tone="warning"
          title="Two functions changed in Creator"
          actions={<ActionButton size="sm">Sync</ActionButton>}
        >
          Your edits are safe. Nothing was changed.
        </Callout>
        <Callout tone="danger" title="The mirror could not be read">
          Try again, or sync the application anew.
        </Callout>
        <NoticeBanner>Torvel reloaded this window.</NoticeBanner>
        <FormField label="Title" htmlFor="title" optional hint="Shown in the feature list.">
          <TextInput id="title" placeholder="What should change?" />
        </FormField>
        <FormField label="Function" htmlFor="name" error="A function of this name exists.">
          <TextInput id="name" mono defaultValue="Orders.Create" aria-invalid />
        </FormField>
        <SearchInput value={query} onValueChange={setQuery} aria-label="Filter" />
        <Line>
          <ActionButton onClick={() => setShown("prompt")}>Prompt</ActionButton>
          <ActionButton onClick={() => setShown("confirm")}>Confirm</ActionButton>
          <Menu
            trigger={<ActionButton>Menu</ActionButton>}
            items={[
              { id: "open", label: "Open", shortcut: "Enter", onSelect: () => {} },
              { id: "find", label: "Find references", onSelect: () => {} },
              "separator",
              { id: "remove", label: "Remove", danger: true, onSelect: () => {} },
            ]}
          />
          <Popover
            open={shown === "popover"}
            onOpenChange={(next) => setShown(next ? "popover" : null)}
            side="bottom"
            width={280}
            trigger={<ActionButton>Popover</ActionButton>}
          >
            Reset Appearance to defaults?
          </Popover>
          <ActionButton
            onClick={() =>
              toast.error("Sync could not start", { description: "The file is gone." })
            }
          >
            Toast
          </ActionButton>
        </Line>
      </div>
      <div style={{ display: "grid", gap: 20, alignContent: "start" }}>
        <Line>
          {Object.keys(KIND_META).map((kind) => (
            <KindBadge key={kind} kind={kind} />
          ))}
        </Line>
        <Line>
          {[...Object.keys(KIND_META), "group"].map((kind) => (
            <TreeKindIcon key={kind} kind={kind} />
          ))}
          <KindTile kind="function" size={26} />
          <KindTile kind="function" size={26} selected />
        </Line>
        <Line>
          {STATUSES.map((status) => (
            <StatusGlyph key={status} status={status} />
          ))}
        </Line>
        <Line>
          {[12, 16, 20, 28, 40].map((size) => (
            <Logomark key={size} size={size} />
          ))}
          <Spinner />
          <Spinner tone="neutral" />
          <ContextRing value={0.4} />
          <ContextRing value={0.92} />
          <DiffStat added={3} removed={1} blocks />
          <ProgressBar value={0.4} width={120} />
          <ProgressBar value={null} width={120} />
        </Line>
        <div style={{ display: "grid", gridTemplateColumns: "1fr 1fr", gap: 12 }}>
          <ChoiceTile
            title="Try the demo app"
            description="Everything works offline, and nothing reaches Zoho."
            icon={<Logomark size={20} />}
            selected
            badge={<StatusChip tone="muted">Offline</StatusChip>}
            onSelect={() => {}}
          />
          <ChoiceTile
            title="Import a .ds file"
            description="From Creator’s export."
            onSelect={() => {}}
          />
        </div>
        <div>
          <OptionRow
            leading={<KindBadge kind="function" size="sm" />}
            title="Orders.Create"
            meta="Creates an order and its lines"
            active
            trailing={<Kbd>Enter</Kbd>}
          />
          <OptionRow
            leading={<KindBadge kind="form" size="sm" />}
            title="Orders"
            meta="18 fields"
          />
        </div>
        <dl>
          <DetailRow label="Returns" mono>
            map
          </DetailRow>
          <DetailRow label="Changed">4m ago</DetailRow>
        </dl>
        <div style={{ width: 160 }}>
          <TruncatedText text="A very long name that can’t be shown in this column" />
        </div>
        <SkeletonRows widths={[150, 120, 168]} shape="circle" />
      </div>
      <PromptDialog
        open={shown === "prompt"}
        onOpenChange={close}
        title="Rename FT-12"
        label="Title"
        initial="Faster orders"
        onConfirm={async () => {
          // Confirming here always ends in a rejected promise, which exercises the dialog's
          // handling of a failed action. The function is async so that the error arrives as a
          // rejection and not as an exception thrown during the click. The confirm dialog below
          // takes the other path, with a handler that does nothing and succeeds.
          throw new Error("The feature is gone");
        }}
      />
      <ConfirmDialog
        open={shown === "confirm"}
        onOpenChange={close}
        title="Remove from the plan?"
        confirmLabel="Remove component"
        danger
        onConfirm={() => {}}
      >
        The component stays in Creator.
      </ConfirmDialog>
      <Toaster />
    </div>
  );
}
