/*
 * Provides the building blocks of forms and panels: labelled fields, text and search inputs,
 * term-and-value rows, a scrolling area and loading placeholders. None of them holds state: values
 * come in as props, and an edit in the search field goes out through a callback. SearchInput wraps
 * TextInput and SkeletonRows is made of SkeletonBlock, so a change to the inner one shows in both.
 */
import { ScrollArea as ScrollPrimitive } from "@base-ui/react/scroll-area";
import { CircleAlert, Search, X } from "lucide-react";
import {
  useRef,
  type CSSProperties,
  type HTMLAttributes,
  type InputHTMLAttributes,
  type ReactNode,
  type Ref,
} from "react";
import "./layout.css";

export interface FormFieldProps {
  label: ReactNode;
  hint?: ReactNode;
  error?: ReactNode;
  /** The control. */
  children: ReactNode;
  /**
   * Has to equal the id of the control, which the caller sets; otherwise a click on the label
   * doesn't focus a control beside it.
   */
  htmlFor?: string;
  optional?: boolean;
  className?: string;
  /** The id of the line under the control, for the control to refer to. */
  messageId?: string;
}

/**
 * An error takes the place of the hint. Both carry the same messageId, so a control's
 * aria-describedby still holds when one replaces the other; with neither, no element has that id.
 */
export function FormField({
  label,
  hint,
  error,
  children,
  htmlFor,
  optional = false,
  className = "",
  messageId,
}: FormFieldProps) {
  return (
    <div className={`kit-field ${className}`}>
      <label className="kit-field-label" htmlFor={htmlFor}>
        {label}
        {optional && <span className="kit-field-optional">optional</span>}
      </label>
      {children}
      {error ? (
        <p id={messageId} className="kit-field-error" role="alert">
          <CircleAlert size={12} aria-hidden />
          {error}
        </p>
      ) : (
        hint && (
          <p id={messageId} className="kit-field-hint">
            {hint}
          </p>
        )
      )}
    </div>
  );
}

export interface TextInputProps extends Omit<InputHTMLAttributes<HTMLInputElement>, "size"> {
  /** For names of code. */
  mono?: boolean;
  testId?: string;
  ref?: Ref<HTMLInputElement>;
}

/**
 * The rest is spread after the defaults, so a caller can turn spellCheck or autoComplete back on.
 * The ref isn't picked out and reaches the input with the rest.
 */
export function TextInput({ mono = false, testId, className = "", ...others }: TextInputProps) {
  return (
    <input
      className={`kit-input ${mono ? "code" : ""} ${className}`}
      data-testid={testId}
      spellCheck={false}
      autoComplete="off"
      {...others}
    />
  );
}

/**
 * The native value and onChange give way to a plain string and a callback that gets the new text,
 * so the caller holds the text and must pass it back for typing to show.
 */
export interface SearchInputProps extends Omit<TextInputProps, "value" | "onChange"> {
  value: string;
  onValueChange: (value: string) => void;
  /** Stands at the right end, after the button that clears the text. */
  trailing?: ReactNode;
}

export function SearchInput({
  value,
  onValueChange,
  trailing,
  className = "",
  ref,
  ...others
}: SearchInputProps) {
  // A hold of its own on the element, needed for the focus after clearing whether or not the
  // caller passes a ref.
  const input = useRef<HTMLInputElement | null>(null);
  return (
    <div className={`kit-search ${className}`}>
      <Search size={14} aria-hidden />
      <TextInput
        {...others}
        ref={(element) => {
          // An element takes a single ref, so this one serves both the inner hold and the
          // caller's, which may be a function or an object. React passes null when the input goes
          // away, and that clears both.
          input.current = element;
          if (typeof ref === "function") ref(element);
          else if (ref) ref.current = element;
        }}
        value={value}
        onChange={(event) => onValueChange(event.target.value)}
      />
      {value !== "" && (
        <button
          type="button"
          className="kit-search-clear"
          aria-label="Clear"
          onClick={() => {
            onValueChange("");
            // The clear button disappears once the text is empty and would take the focus with it,
            // so the focus goes back to the input.
            input.current?.focus();
          }}
        >
          <X size={13} aria-hidden />
        </button>
      )}
      {trailing}
    </div>
  );
}

export interface DetailRowProps {
  label: ReactNode;
  children: ReactNode;
  /** The value is a name of code. */
  mono?: boolean;
}

/** A term and its value, inside a `dl`. */
export function DetailRow({ label, children, mono = false }: DetailRowProps) {
  return (
    <div className="kit-detail">
      <dt>{label}</dt>
      <dd className={mono ? "cut code" : "cut"}>{children}</dd>
    </div>
  );
}

/** What isn't named here goes to the viewport, such as a role or a key handler. */
export interface ScrollAreaProps extends HTMLAttributes<HTMLDivElement> {
  viewportClassName?: string;
  testId?: string;
  /** The scrolling viewport. */
  ref?: Ref<HTMLDivElement>;
}

/**
 * className and testId land on the root, while ref and the other props land on the viewport. That
 * is the element that scrolls, so scroll positions and scroll events are found there. A className
 * for it has to come as viewportClassName.
 */
export function ScrollArea({
  children,
  className = "",
  viewportClassName = "",
  testId,
  ref,
  ...viewport
}: ScrollAreaProps) {
  return (
    <ScrollPrimitive.Root className={`kit-scroll ${className}`} data-testid={testId}>
      <ScrollPrimitive.Viewport
        ref={ref}
        className={`kit-scroll-viewport ${viewportClassName}`}
        {...viewport}
      >
        {children}
      </ScrollPrimitive.Viewport>
      {(["vertical", "horizontal"] as const).map((orientation) => (
        <ScrollPrimitive.Scrollbar
          key={orientation}
          className="kit-scrollbar"
          orientation={orientation}
        >
          <ScrollPrimitive.Thumb className="kit-scrollbar-thumb" />
        </ScrollPrimitive.Scrollbar>
      ))}
    </ScrollPrimitive.Root>
  );
}

export function SkeletonBlock({
  className = "",
  style,
}: {
  className?: string;
  style?: CSSProperties;
}) {
  return <span className={`kit-skeleton ${className}`} style={style} />;
}

export interface SkeletonRowsProps {
  shape?: "circle" | "square";
  /** One row for each width, in pixels. */
  widths: readonly number[];
  testId?: string;
}

/**
 * The widths set both the number and the length of the rows: [120, 80] draws two, each with a 14
 * px mark and a bar 8 px high, 120 and 80 px long. The block is hidden from screen readers, so
 * loading has to be announced elsewhere.
 */
export function SkeletonRows({ shape = "square", widths, testId }: SkeletonRowsProps) {
  return (
    <div aria-hidden data-testid={testId}>
      {widths.map((width, place) => (
        // oxlint-disable-next-line react/no-array-index-key -- placeholders have no other name
        <div key={place} className="kit-skeleton-row">
          <SkeletonBlock
            style={{ width: 14, height: 14, borderRadius: shape === "circle" ? "50%" : 3 }}
          />
          <SkeletonBlock style={{ width, height: 8 }} />
        </div>
      ))}
    </div>
  );
}
