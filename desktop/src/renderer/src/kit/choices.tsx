/*
 * Provides the controls for choosing: a checkbox, a row of segments, a select and a large tile.
 * None of them keeps the choice: the value comes in as a prop, a pick goes out through a callback,
 * and the picture changes only when the parent passes the new value. The select alone holds state,
 * namely whether its list is open.
 */
import { Select as SelectPrimitive } from "@base-ui/react/select";
import { Check, ChevronDown } from "lucide-react";
import { useId, useState, type ReactNode } from "react";
import { useOverlay } from "./hooks.ts";
import "./choices.css";

export interface CheckboxProps {
  checked: boolean;
  onChange: (checked: boolean) => void;
  /** Its accessible name. */
  label: string;
  testId?: string;
  disabled?: boolean;
  id?: string;
}

export function Checkbox({ checked, onChange, label, testId, disabled, id }: CheckboxProps) {
  // A button with the checkbox role has no checked state of its own, so `aria-checked` has to say
  // it. The callback gets the opposite of the current prop: from true it gets false.
  return (
    <button
      type="button"
      role="checkbox"
      id={id}
      className="kit-checkbox"
      aria-checked={checked}
      aria-label={label}
      data-testid={testId}
      disabled={disabled}
      onClick={() => onChange(!checked)}
    >
      {checked && <Check size={11} strokeWidth={2.4} aria-hidden />}
    </button>
  );
}

/**
 * The value also serves as the React key and as part of an element id, so it must be unique among
 * the options of one control.
 */
export interface SegmentedOption<T extends string> {
  value: T;
  label: ReactNode;
  icon?: ReactNode;
  /** The tooltip; of a disabled option, the reason. */
  title?: string;
  ariaLabel?: string;
  disabled?: boolean;
  testId?: string;
}

export interface SegmentedControlProps<T extends string> {
  value: T;
  onChange: (value: T) => void;
  options: readonly SegmentedOption<T>[];
  ariaLabel: string;
  size?: "sm" | "md";
  /** How the chosen option is marked: raised, or by a dot before its label. */
  indicator?: "ring" | "dot";
  /** Lets the options break onto further lines. */
  wrap?: boolean;
  testId?: string;
}

export function SegmentedControl<T extends string>({
  value,
  onChange,
  options,
  ariaLabel,
  size = "md",
  indicator = "ring",
  wrap = false,
  testId,
}: SegmentedControlProps<T>) {
  // Sets this control's ids apart from those of another on the page that has the same option
  // values.
  const id = useId();
  return (
    <div
      className="kit-segments"
      role="group"
      aria-label={ariaLabel}
      data-value={value}
      data-size={size}
      data-indicator={indicator}
      data-wrap={wrap || undefined}
      data-testid={testId}
    >
      {options.map((option) => {
        // A value that no option has leaves every segment unpressed.
        const chosen = option.value === value;
        // With a reason the option stays reachable, so that the reason can be read.
        const explained = option.disabled && option.title ? `${id}${option.value}-why` : undefined;
        // An option disabled with a reason gets `aria-disabled` in place of `disabled`, since a
        // disabled button takes no focus. It can therefore still be clicked, and the click handler
        // has to check `option.disabled` itself. Without a reason the option is really disabled.
        // Clicking the chosen segment calls `onChange` again with the same value.
        return (
          <button
            key={option.value}
            type="button"
            className="kit-segment"
            aria-pressed={chosen}
            aria-label={option.ariaLabel}
            aria-disabled={explained ? true : undefined}
            aria-describedby={explained}
            disabled={option.disabled && !explained}
            title={option.title}
            data-state={chosen ? "on" : "off"}
            data-testid={option.testId}
            onClick={() => !option.disabled && onChange(option.value)}
          >
            {chosen && indicator === "dot" && <i data-testid="segment-dot" />}
            {option.icon}
            {option.label}
            {explained && (
              <span id={explained} className="unseen">
                {option.title}
              </span>
            )}
          </button>
        );
      })}
    </div>
  );
}

export interface SelectOption<T extends string> {
  value: T;
  label: string;
  disabled?: boolean;
}

export interface SelectProps<T extends string> {
  /**
   * Null stands for no choice yet, and the placeholder shows.
   */
  value: T | null;
  onValueChange: (value: T) => void;
  options: readonly SelectOption<T>[];
  placeholder?: string;
  testId?: string;
  ariaLabel?: string;
  disabled?: boolean;
  id?: string;
}

export function Select<T extends string>({
  value,
  onValueChange,
  options,
  placeholder,
  testId,
  ariaLabel,
  disabled = false,
  id,
}: SelectProps<T>) {
  // The primitive could keep this by itself; it is held here because `useOverlay` must know it
  // too.
  const [open, setOpen] = useState(false);
  useOverlay(open);
  // The primitive can report null for an emptied choice; that is dropped, so callers are only
  // handed a real value. `items` lets the closed trigger show an option's label instead of its raw
  // value. Not being modal, the open list leaves the rest of the page usable.
  return (
    <SelectPrimitive.Root
      value={value}
      onValueChange={(next) => next !== null && onValueChange(next)}
      items={options}
      open={open}
      onOpenChange={setOpen}
      disabled={disabled}
      modal={false}
    >
      <SelectPrimitive.Trigger
        id={id}
        className="kit-select"
        aria-label={ariaLabel}
        data-testid={testId}
      >
        <SelectPrimitive.Value className="cut" placeholder={placeholder} />
        <ChevronDown size={14} aria-hidden />
      </SelectPrimitive.Trigger>
      <SelectPrimitive.Portal>
        <SelectPrimitive.Positioner
          className="kit-layer"
          sideOffset={4}
          collisionPadding={8}
          alignItemWithTrigger={false}
        >
          <SelectPrimitive.Popup className="kit-menu" data-select>
            {options.map((option) => (
              <SelectPrimitive.Item
                key={option.value}
                className="kit-menu-item"
                value={option.value}
                disabled={option.disabled}
              >
                <SelectPrimitive.ItemText className="kit-menu-label">
                  {option.label}
                </SelectPrimitive.ItemText>
                <SelectPrimitive.ItemIndicator className="kit-menu-check">
                  <Check size={14} aria-hidden />
                </SelectPrimitive.ItemIndicator>
              </SelectPrimitive.Item>
            ))}
          </SelectPrimitive.Popup>
        </SelectPrimitive.Positioner>
      </SelectPrimitive.Portal>
    </SelectPrimitive.Root>
  );
}

export interface ChoiceTileProps {
  title: ReactNode;
  description?: ReactNode;
  icon?: ReactNode;
  selected?: boolean;
  onSelect: () => void;
  testId?: string;
  badge?: ReactNode;
  footer?: ReactNode;
  disabled?: boolean;
  /**
   * Decides where the badge goes: in a row it follows the title on the same line, in a tile it
   * comes after the whole text block.
   */
  layout?: "tile" | "row";
}

export function ChoiceTile({
  title,
  description,
  icon,
  selected = false,
  onSelect,
  testId,
  badge,
  footer,
  disabled = false,
  layout = "tile",
}: ChoiceTileProps) {
  // The whole tile is one button, so title, description and footer should hold no buttons or links
  // of their own: HTML doesn't allow them inside a button. Clicking a selected tile calls
  // `onSelect` again; whether that clears the choice is up to the parent.
  return (
    <button
      type="button"
      className="kit-tile"
      aria-pressed={selected}
      data-selected={selected ? "true" : undefined}
      data-layout={layout}
      data-testid={testId}
      disabled={disabled}
      onClick={onSelect}
    >
      {icon && <span className="kit-tile-icon">{icon}</span>}
      <span className="kit-tile-text">
        <span className="kit-tile-title">
          {title}
          {layout === "row" && badge}
        </span>
        {description && <span className="kit-tile-description">{description}</span>}
        {footer}
      </span>
      {layout === "tile" && badge && <span className="kit-tile-badge">{badge}</span>}
    </button>
  );
}
