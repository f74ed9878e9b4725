/*
 * Builds the window's floating layers on Base UI: a dialog, a popover, two menus and two tooltips.
 * Dialog and popover leave their open state to the caller, `Menu` keeps its own, and `PointMenu`
 * is open as long as it has a point. Both menus draw their entries through `MenuPopup`, and both
 * tooltips leave their timing to `TimedTooltip`. Dialog, popover and menus also pass their open
 * state to `useOverlay`; tooltips don't.
 */
import { Dialog as DialogPrimitive } from "@base-ui/react/dialog";
import { Menu as MenuPrimitive } from "@base-ui/react/menu";
import { Popover as PopoverPrimitive } from "@base-ui/react/popover";
import { Tooltip as TooltipPrimitive } from "@base-ui/react/tooltip";
import { X } from "lucide-react";
import { useEffect, useRef, useState, type ReactElement, type ReactNode } from "react";
import { Button, Kbd } from "./button.tsx";
import { useOverlay } from "./hooks.ts";
import "./overlays.css";

/** At the window's edge an overlay keeps to its side of the trigger, and moves only as far as it must. */
const BY_THE_EDGE = { align: "shift" } as const;

type Side = "top" | "bottom" | "left" | "right";
type Align = "start" | "center" | "end";

export interface DialogProps {
  open: boolean;
  /**
   * Only asks: the dialog closes once the caller passes `open` as false.
   */
  onOpenChange: (open: boolean) => void;
  title: string;
  children: ReactNode;
  testId?: string;
  /** Called when the focus would go back to where it came from; an element takes it instead. */
  onCloseAutoFocus?: () => HTMLElement | null | void;
}

/**
 * `finalFocus` is set only with `onCloseAutoFocus`. An element it returns takes the focus; null or
 * nothing becomes `true`, which tells Base UI to put the focus where it would by default. Without
 * that `?? true`, a callback that returns nothing would leave the focus unplaced. The title is
 * given twice, once seen and once as the description that screen readers announce.
 */
export function Dialog({
  open,
  onOpenChange,
  title,
  children,
  testId,
  onCloseAutoFocus,
}: DialogProps) {
  useOverlay(open);
  return (
    <DialogPrimitive.Root open={open} onOpenChange={(next) => onOpenChange(next)}>
      <DialogPrimitive.Portal>
        <DialogPrimitive.Backdrop className="kit-scrim" />
        <DialogPrimitive.Popup
          className="kit-dialog"
          data-testid={testId}
          finalFocus={onCloseAutoFocus && (() => onCloseAutoFocus() ?? true)}
        >
          <header className="kit-dialog-header">
            <DialogPrimitive.Title className="kit-dialog-title cut">{title}</DialogPrimitive.Title>
            <DialogPrimitive.Close
              render={<Button variant="ghost" size="sm" className="kit-icon-button" />}
              aria-label="Close"
            >
              <X size={15} aria-hidden />
            </DialogPrimitive.Close>
          </header>
          <DialogPrimitive.Description className="unseen">{title}</DialogPrimitive.Description>
          <div className="kit-dialog-body">{children}</div>
        </DialogPrimitive.Popup>
      </DialogPrimitive.Portal>
    </DialogPrimitive.Root>
  );
}

/** The row of buttons that ends a dialog. */
export function DialogActions({ children }: { children: ReactNode }) {
  return <div className="kit-dialog-actions">{children}</div>;
}

export interface PopoverProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  /**
   * Base UI merges its handlers and ref into this element, so a component given here must pass
   * props and ref on to its DOM node.
   */
  trigger: ReactElement;
  children: ReactNode;
  side?: Side;
  align?: Align;
  testId?: string;
  /**
   * In pixels; undefined leaves the width to the stylesheet.
   */
  width?: number;
  className?: string;
  sideOffset?: number;
  /** The focus stays where it is, and shortcuts go on working: for panels opened by pointing. */
  keepFocus?: boolean;
  /**
   * Told of the closing only. Unlike the dialog's callback it can't name an element: `keepFocus`
   * decides where the focus goes.
   */
  onCloseAutoFocus?: () => void;
}

/**
 * With `keepFocus` the popup takes no focus on opening and gives none back on closing. Otherwise
 * `initialFocus` is left out altogether, so that Base UI's default holds.
 */
export function Popover({
  open,
  onOpenChange,
  trigger,
  children,
  side = "top",
  align = "start",
  testId,
  width,
  className = "",
  sideOffset = 6,
  keepFocus = false,
  onCloseAutoFocus,
}: PopoverProps) {
  // A popover that keeps the focus elsewhere counts as no overlay: open with `keepFocus` passes
  // false here.
  useOverlay(open && !keepFocus);
  return (
    <PopoverPrimitive.Root open={open} onOpenChange={(next) => onOpenChange(next)}>
      <PopoverPrimitive.Trigger render={trigger} />
      <PopoverPrimitive.Portal>
        <PopoverPrimitive.Positioner
          className="kit-layer"
          side={side}
          align={align}
          sideOffset={sideOffset}
          collisionPadding={8}
          collisionAvoidance={BY_THE_EDGE}
        >
          <PopoverPrimitive.Popup
            className={`kit-popover ${className}`}
            data-testid={testId}
            style={{ width }}
            {...(keepFocus && { initialFocus: false })}
            finalFocus={() => {
              // Runs before the answer below: `true` lets Base UI return the focus, `false` leaves
              // it where it is.
              onCloseAutoFocus?.();
              return !keepFocus;
            }}
          >
            {children}
          </PopoverPrimitive.Popup>
        </PopoverPrimitive.Positioner>
      </PopoverPrimitive.Portal>
    </PopoverPrimitive.Root>
  );
}

export interface MenuItem {
  /**
   * The React key of the entry, so it must be unique within one menu.
   */
  id: string;
  label: ReactNode;
  icon?: ReactNode;
  /**
   * Runs for a click and for a choice by keyboard alike; the menu then closes by itself.
   */
  onSelect: () => void;
  disabled?: boolean;
  /**
   * Written as `data-danger`, and left out when false: React would print "false" as the value, and
   * a selector for the bare attribute would still match.
   */
  danger?: boolean;
  /**
   * Only shown beside the label; nothing here listens for the keys.
   */
  shortcut?: string | undefined;
  testId?: string;
}

export type MenuEntry = MenuItem | "separator";

export interface MenuProps {
  trigger: ReactElement;
  items: readonly MenuEntry[];
  align?: Align;
  testId?: string;
}

/**
 * Not modal, so the rest of the window still scrolls and takes the pointer while the menu is open.
 */
export function Menu({ trigger, items, align = "end", testId }: MenuProps) {
  const [open, setOpen] = useState(false);
  useOverlay(open);
  return (
    <MenuPrimitive.Root open={open} onOpenChange={(next) => setOpen(next)} modal={false}>
      <MenuPrimitive.Trigger render={trigger} />
      <MenuPopup items={items} align={align} testId={testId} />
    </MenuPrimitive.Root>
  );
}

export interface PointMenuProps {
  /** Where the pointer was, in the window; null while the menu is closed. */
  at: { x: number; y: number } | null;
  /**
   * Has to set `at` to null, since the menu's open state is read from `at` alone.
   */
  onClose: () => void;
  items: readonly MenuEntry[];
  testId?: string;
}

/** The menu of a row, opened by a secondary click. One serves a whole list. */
export function PointMenu({ at, onClose, items, testId }: PointMenuProps) {
  useOverlay(at !== null);
  // The menu fades out where it stood.
  const [last, setLast] = useState(at);
  // Set during rendering, so React renders again at once, before anything is painted. The second
  // pass has the same `at` and stops, even if the caller makes a new object each time. When `at`
  // turns null `last` stays: a menu opened at 120, 80 keeps that anchor while it fades.
  if (at && at !== last) setLast(at);
  // A box without size stands for the point. Before the first opening the missing coordinates
  // become 0, which nobody sees as the menu is closed.
  const anchor = { getBoundingClientRect: () => new DOMRect(last?.x, last?.y, 0, 0) };
  return (
    <MenuPrimitive.Root
      open={at !== null}
      onOpenChange={(next) => !next && onClose()}
      modal={false}
    >
      <MenuPopup items={items} align="start" testId={testId} anchor={anchor} />
    </MenuPrimitive.Root>
  );
}

interface MenuPopupProps {
  items: readonly MenuEntry[];
  align: Align;
  testId: string | undefined;
  /**
   * Without an anchor the popup stands by the menu's trigger.
   */
  anchor?: { getBoundingClientRect: () => DOMRect };
}

/**
 * Must be rendered inside a `MenuPrimitive.Root`, whose context reaches through the portal.
 * Separators take their key from their place, so inserting an entry before one remounts it, which
 * costs nothing as it holds no state.
 */
function MenuPopup({ items, align, testId, anchor }: MenuPopupProps) {
  return (
    <MenuPrimitive.Portal>
      <MenuPrimitive.Positioner
        className="kit-layer"
        anchor={anchor}
        align={align}
        sideOffset={4}
        collisionPadding={8}
        collisionAvoidance={BY_THE_EDGE}
      >
        <MenuPrimitive.Popup className="kit-menu" data-testid={testId}>
          {items.map((item, place) =>
            item === "separator" ? (
              // oxlint-disable-next-line react/no-array-index-key -- rules have no other name
              <MenuPrimitive.Separator key={`rule-${place}`} className="kit-menu-rule" />
            ) : (
              <MenuPrimitive.Item
                key={item.id}
                className="kit-menu-item"
                disabled={item.disabled}
                data-danger={item.danger || undefined}
                data-testid={item.testId}
                onClick={item.onSelect}
              >
                {item.icon}
                <span className="kit-menu-label">{item.label}</span>
                {item.shortcut && <Kbd>{item.shortcut}</Kbd>}
              </MenuPrimitive.Item>
            ),
          )}
        </MenuPrimitive.Popup>
      </MenuPrimitive.Positioner>
    </MenuPrimitive.Portal>
  );
}

const TOOLTIP_DELAY_MS = 450;
/**
 * How long after a closing the next opening skips the delay.
 */
const TOOLTIP_GRACE_MS = 250;

export interface TooltipProps {
  content: ReactNode;
  shortcut?: string | undefined;
  side?: Side;
  children: ReactElement;
}

export function Tooltip({ content, shortcut, side = "bottom", children }: TooltipProps) {
  return (
    <TimedTooltip side={side} trigger={children}>
      {content}
      {shortcut && <Kbd>{shortcut}</Kbd>}
    </TimedTooltip>
  );
}

interface TimedTooltipProps {
  trigger: ReactElement;
  side: Side;
  children: ReactNode;
  className?: string;
  /**
   * Asked at the moment of opening, not on each render; without it the tooltip may open.
   */
  mayOpen?: () => boolean;
}

/** Opens after a rest of the pointer, and at once when it comes back right after. */
function TimedTooltip({ trigger, side, children, className = "", mayOpen }: TimedTooltipProps) {
  const [open, setOpen] = useState(false);
  const [justClosed, setJustClosed] = useState(false);
  useEffect(() => {
    // The cleanup stops the timer if the trigger goes away within the grace time.
    if (!justClosed) return undefined;
    const timer = setTimeout(() => setJustClosed(false), TOOLTIP_GRACE_MS);
    return () => clearTimeout(timer);
  }, [justClosed]);
  return (
    <TooltipPrimitive.Root
      disableHoverablePopup
      open={open}
      onOpenChange={(next) => {
        // Only a tooltip that was really open starts the grace time. A pointer that returns 200 ms
        // after the closing finds a delay of 0; after 300 ms it waits the full 450 again.
        if (open && !next) setJustClosed(true);
        // A refused opening stays false, and `mayOpen` isn't asked when closing.
        setOpen(next && (mayOpen?.() ?? true));
      }}
    >
      <TooltipPrimitive.Trigger render={trigger} delay={justClosed ? 0 : TOOLTIP_DELAY_MS} />
      <TooltipPrimitive.Portal>
        <TooltipPrimitive.Positioner
          className="kit-layer kit-tooltip-layer"
          side={side}
          sideOffset={6}
          collisionPadding={8}
        >
          <TooltipPrimitive.Popup className={`kit-tooltip ${className}`}>
            {children}
          </TooltipPrimitive.Popup>
        </TooltipPrimitive.Positioner>
      </TooltipPrimitive.Portal>
    </TooltipPrimitive.Root>
  );
}

export interface TruncatedTextProps {
  /**
   * The tooltip shows this text even where `children` take its place in the line.
   */
  text: string;
  children?: ReactNode;
  className?: string;
  side?: Side;
  as?: "span" | "div" | "p" | "h2" | "h3";
  testId?: string;
}

/** One line; its tooltip opens only while the text is really cut. */
export function TruncatedText({
  text,
  children,
  className = "",
  side = "bottom",
  as: Element = "span",
  testId,
}: TruncatedTextProps) {
  const line = useRef<HTMLElement | null>(null);
  // A ref callback must return nothing, as React may take a returned value for a cleanup; `void`
  // drops the value of the assignment.
  const keep = (element: HTMLElement | null) => void (line.current = element);
  return (
    <TimedTooltip
      side={side}
      className="kit-tooltip-cut"
      mayOpen={() => {
        const element = line.current;
        // Both widths are rounded to whole pixels, so a difference of 1 may be rounding alone: 121
        // against 120 stays closed, 140 against 120 opens.
        return element !== null && element.scrollWidth - element.clientWidth > 1;
      }}
      trigger={
        <Element ref={keep} className={`cut ${className}`} data-truncated-text data-testid={testId}>
          {children ?? text}
        </Element>
      }
    >
      {text}
    </TimedTooltip>
  );
}
