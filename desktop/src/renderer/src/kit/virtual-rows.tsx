import { useVirtualizer } from "@tanstack/react-virtual";
import {
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  type Key,
  type ReactNode,
  type Ref,
} from "react";
import { ScrollArea, type ScrollAreaProps } from "./layout.tsx";

export interface VirtualRowsHandle {
  /** Scrolls only as far as it takes to show the row. */
  reveal: (index: number) => void;
  /** The height of the list's window in pixels; 0 until it is laid out. */
  height: () => number;
  focus: () => void;
}

export interface VirtualRowsProps extends Omit<ScrollAreaProps, "children" | "ref"> {
  count: number;
  /** In pixels. A row's height may depend on its kind, never on its content. */
  heightOf: (index: number) => number;
  /** A row keeps its key for as long as it shows the same thing at the same height. */
  keyOf: (index: number) => Key;
  children: (index: number) => ReactNode;
  ref?: Ref<VirtualRowsHandle>;
}

const ROWS_BEYOND_VIEW = 12;

/** A list of any length that draws only the rows in view. */
export function VirtualRows({ count, heightOf, keyOf, children, ref, ...area }: VirtualRowsProps) {
  const viewport = useRef<HTMLDivElement>(null);
  // oxlint-disable-next-line react/incompatible-library -- this component isn't compiled
  const list = useVirtualizer({
    count,
    getScrollElement: () => viewport.current,
    estimateSize: heightOf,
    getItemKey: keyOf,
    overscan: ROWS_BEYOND_VIEW,
  });
  useImperativeHandle(ref, () => ({
    reveal: (index) => list.scrollToIndex(index, { align: "auto" }),
    height: () => viewport.current?.clientHeight ?? 0,
    focus: () => viewport.current?.focus({ preventScroll: true }),
  }));
  const firstHeight = count > 0 ? heightOf(0) : 0;
  // Another density changes every height at once.
  useLayoutEffect(() => list.measure(), [list, firstHeight]);
  return (
    <ScrollArea ref={viewport} {...area}>
      <div role="presentation" style={{ position: "relative", height: list.getTotalSize() }}>
        {list.getVirtualItems().map(({ key, index, start, size }) => (
          <div
            key={key}
            role="presentation"
            style={{
              position: "absolute",
              top: 0,
              right: 0,
              left: 0,
              height: size,
              transform: `translateY(${start}px)`,
            }}
          >
            {children(index)}
          </div>
        ))}
      </div>
    </ScrollArea>
  );
}
