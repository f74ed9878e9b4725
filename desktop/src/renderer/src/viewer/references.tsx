/**
 * Who calls a function and what it calls: beside the code, or in two popovers where room is short. Both
 * are drawn, and the style shows one.
 */
import { ArrowDownLeft, ArrowUpRight } from "lucide-react";
import { useState, type ReactNode } from "react";
import { displayNameOf, parseQname } from "../creator/kinds.ts";
import { Button } from "../kit/button.tsx";
import { TreeKindIcon } from "../kit/kind-icon.tsx";
import { ScrollArea } from "../kit/layout.tsx";
import { Popover } from "../kit/overlays.tsx";
import { useNavigation } from "../navigation/navigation.ts";

/**
 * Both lists hold qualified names, which RefList parses into component refs.
 */
export interface References {
  calledBy: readonly string[];
  calls: readonly string[];
}

/**
 * Passes no onOpen, since the rail stays where it is when a reference is opened.
 */
export function RefRail({ calledBy, calls }: References) {
  return (
    <aside className="ref-rail" aria-label="References" data-testid="ref-rail">
      <ScrollArea className="ref-rail-body">
        <RefList title="Called by" qnames={calledBy} />
        <RefList title="Calls" qnames={calls} />
      </ScrollArea>
    </aside>
  );
}

export interface RefListProps {
  title: string;
  /** Qualified names. */
  qnames: readonly string[];
  /**
   * Called after the navigation was asked to open the component, so that a popover can close
   * itself.
   */
  onOpen?: () => void;
}

/**
 * Draws one list of references for the rail and the popovers alike. The qualified name is also the
 * key of its row, so a list should not hold the same name twice.
 */
export function RefList({ title, qnames, onOpen }: RefListProps) {
  return (
    <section className="ref-list">
      <h3>
        {title}
        <span className="numbers">{qnames.length}</span>
      </h3>
      {qnames.length === 0 && <p>None in the mirror</p>}
      {qnames.map((qname) => {
        const ref = parseQname(qname);
        // A name that can't be parsed gets no row, as there would be nothing to open.
        if (!ref) return null;
        const name = displayNameOf(ref);
        return (
          <button
            key={qname}
            type="button"
            className="ref-row"
            title={name}
            onClick={() => {
              // Reads the store at the click, so the list needs no subscription to the navigation.
              useNavigation.getState().openFile(ref);
              onOpen?.();
            }}
          >
            <TreeKindIcon kind={ref.kind} size={13} />
            <span className="cut code">{name}</span>
          </button>
        );
      })}
    </section>
  );
}

interface RefPopoverProps {
  title: string;
  icon: ReactNode;
  qnames: readonly string[];
}

/**
 * Controls the popover with state of its own, because a click on a row inside must close it too,
 * not only the trigger. The button's aria-label carries title and count, so it keeps its name
 * where the style hides the text.
 */
function RefPopover({ title, icon, qnames }: RefPopoverProps) {
  const [open, setOpen] = useState(false);
  return (
    <Popover
      open={open}
      onOpenChange={setOpen}
      side="bottom"
      align="end"
      width={280}
      className="ref-popover"
      trigger={
        <Button variant="ghost" size="sm" aria-label={`${title}, ${qnames.length}`} title={title}>
          {icon}
          <span className="ref-popover-title">{title}</span>
          <span className="numbers">{qnames.length}</span>
        </Button>
      }
    >
      <RefList title={title} qnames={qnames} onOpen={() => setOpen(false)} />
    </Popover>
  );
}

/**
 * Gives each list its own popover, so one can be open without regard to the other's state.
 */
export function RefPopovers({ calledBy, calls }: References) {
  return (
    <div className="ref-popovers">
      <RefPopover
        title="Called by"
        icon={<ArrowDownLeft size={13} aria-hidden />}
        qnames={calledBy}
      />
      <RefPopover title="Calls" icon={<ArrowUpRight size={13} aria-hidden />} qnames={calls} />
    </div>
  );
}
