import {
  useImperativeHandle,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
  type Key,
  type ReactNode,
  type Ref,
} from "react";
import { ScrollArea, type ScrollAreaProps } from "./layout.tsx";

export interface VirtualRowsHandle {
  /**
   * Scrolls as far as it takes to show the row; a row that somebody was sent to, from outside the list,
   * comes to the middle.
   */
  reveal: (index: number) => void;
  /** The height of the list's window in pixels; 0 until it is laid out. */
  height: () => number;
  focus: () => void;
}

export interface VirtualRowsProps extends Omit<ScrollAreaProps, "children" | "ref" | "onScroll"> {
  count: number;
  /** In pixels. A row's height is told by its kind, never by its content: no row is ever measured. */
  heightOf: (index: number) => number;
  keyOf: (index: number) => Key;
  children: (index: number) => ReactNode;
  ref?: Ref<VirtualRowsHandle>;
}

/** How far beyond the window rows are drawn, so that scrolling shows no gaps. */
const MARGIN = 400;
/** Scrolling within one step draws nothing anew. */
const STEP = 100;

/** A list of any length that draws only the rows in view. */
export function VirtualRows({ count, heightOf, keyOf, children, ref, ...area }: VirtualRowsProps) {
  const viewport = useRef<HTMLDivElement>(null);
  const [top, setTop] = useState(0);
  const [height, setHeight] = useState(0);
  const tops = useMemo(() => topsOf(count, heightOf), [count, heightOf]);
  // Scrolling alone changes no row: React passes over elements that it has seen.
  const drawn = useMemo(
    () => ({ rows: new Map<number, ReactNode>(), tops, keyOf, children }),
    [tops, keyOf, children],
  );
  const end = tops[count] ?? 0;

  useLayoutEffect(() => {
    const element = viewport.current;
    if (!element) return undefined;
    setHeight(element.clientHeight);
    const observer = new ResizeObserver(() => setHeight(element.clientHeight));
    observer.observe(element);
    return () => observer.disconnect();
  }, []);

  useImperativeHandle(ref, () => ({
    reveal(index) {
      const element = viewport.current;
      const rowTop = tops[index];
      const rowEnd = tops[index + 1];
      if (!element || rowTop === undefined || rowEnd === undefined) return;
      const { scrollTop, clientHeight } = element;
      const above = rowTop < scrollTop;
      if (!above && rowEnd <= scrollTop + clientHeight) return;
      if (!element.contains(document.activeElement)) {
        element.scrollTop = (rowTop + rowEnd - clientHeight) / 2;
      } else element.scrollTop = above ? rowTop : rowEnd - clientHeight;
    },
    height: () => viewport.current?.clientHeight ?? 0,
    focus: () => viewport.current?.focus({ preventScroll: true }),
  }));

  // A list that got shorter is scrolled back by the browser a moment later.
  const shownTop = Math.min(top, Math.max(end - height, 0));
  const first = rowAt(tops, shownTop - MARGIN);
  const last = rowAt(tops, shownTop + STEP + height + MARGIN);
  const rows: ReactNode[] = [];
  for (let index = first; index < Math.min(last + 1, count); index++) {
    rows.push(rowOf(drawn, index));
  }
  return (
    <ScrollArea
      ref={viewport}
      {...area}
      onScroll={({ currentTarget }) => setTop(Math.floor(currentTarget.scrollTop / STEP) * STEP)}
    >
      <div role="presentation" style={{ position: "relative", height: end }}>
        {rows}
      </div>
    </ScrollArea>
  );
}

interface DrawnRows {
  rows: Map<number, ReactNode>;
  tops: Float64Array;
  keyOf: (index: number) => Key;
  children: (index: number) => ReactNode;
}

function rowOf({ rows, tops, keyOf, children }: DrawnRows, index: number): ReactNode {
  const known = rows.get(index);
  if (known) return known;
  const top = tops[index] ?? 0;
  const row = (
    <div
      key={keyOf(index)}
      role="presentation"
      className="kit-virtual-row"
      style={{ top, height: (tops[index + 1] ?? top) - top }}
    >
      {children(index)}
    </div>
  );
  rows.set(index, row);
  return row;
}

/** Where each row begins, and behind the last one where the list ends. */
function topsOf(count: number, heightOf: (index: number) => number): Float64Array {
  const tops = new Float64Array(count + 1);
  let top = 0;
  for (let index = 0; index < count; index++) {
    tops[index] = top;
    top += heightOf(index);
  }
  tops[count] = top;
  return tops;
}

/** The row at a height; the first or last one beyond the ends. */
function rowAt(tops: Float64Array, top: number): number {
  let low = 0;
  let high = Math.max(tops.length - 2, 0);
  while (low < high) {
    const middle = (low + high + 1) >> 1;
    if ((tops[middle] ?? 0) <= top) low = middle;
    else high = middle - 1;
  }
  return low;
}
