/*
 * Shows a form as sections of rows: its fields, then its workflows, reports, schedules and
 * actions. FormView turns the lists of the detail into section items, with fieldItems flattening
 * nested fields into one list with depths. FormSection draws the items as buttons that open their
 * component through the navigation, and draws nothing for an empty list.
 */
import type { FormDetail, FormField } from "@torvel/contracts/mirror/component-detail";
import { fieldTypeDisplayLabel, titleCaseWords } from "../creator/field-types.ts";
import { displayNameOf, type ComponentRef } from "../creator/kinds.ts";
import { TreeKindIcon } from "../kit/kind-icon.tsx";
import { ScrollArea } from "../kit/layout.tsx";
import { fileKey, useNavigation } from "../navigation/navigation.ts";
import type { DetailViewProps } from "./function-view.tsx";
import { ViewerHeader } from "./viewer-header.tsx";

export function FormView({ detail }: DetailViewProps<FormDetail>) {
  const { linkName, displayName, fields, workflows, reports, schedules, actions } = detail;
  // Makes a mapper for one kind, so that a list of bare names becomes items with only a ref; the
  // row then falls back to the display name.
  const named = (kind: ComponentRef["kind"]) => (name: string) => ({ ref: { kind, name } });
  return (
    <div className="viewer-detail">
      <ViewerHeader
        title={linkName}
        kind="form"
        facts={[displayName !== linkName && displayName]}
      />
      <ScrollArea className="viewer-scroll">
        <div className="form-view">
          <FormSection
            title="Fields"
            items={fields.flatMap((field) => fieldItems(linkName, field))}
          />
          <FormSection
            title="Workflows"
            items={workflows.map(({ name, event, recordEvent }) => ({
              ref: { kind: "workflow", name, parent: linkName },
              meta: [recordEvent, event].filter(Boolean).join(" · "),
            }))}
          />
          <FormSection title="Reports" items={reports.map(named("report"))} />
          <FormSection title="Schedules" items={schedules.map(named("schedule"))} />
          <FormSection title="Actions" items={actions.map(named("action"))} />
        </div>
      </ScrollArea>
    </div>
  );
}

/**
 * Gives the field first and its inner fields right after it, depth first, because a row shows what
 * it belongs to only by its place and indent. With the path "Address." and the link name "City",
 * the ref is named "Address.City" while the row says "City".
 */
function fieldItems(form: string, field: FormField, path = "", depth = 0): FormSectionItem[] {
  const { linkName, displayName, mandatory, unique, lookup, subfields = [], subform } = field;
  const name = `${path}${linkName}`;
  // The form that the field points to; a lookup goes before a subform if both are there.
  const target = lookup?.form ?? subform?.form;
  const type = fieldTypeDisplayLabel(field);
  // Most display names only write the link name or the type in other letters.
  const known = [titleCaseWords(linkName), titleCaseWords(type)];
  // False or empty when the display name adds nothing; the filter below then drops it from the
  // meta text.
  const shownAs = displayName && !known.includes(titleCaseWords(displayName)) && displayName;
  const told = [
    target ? `${type} → ${target}` : type,
    mandatory && "required",
    unique && "unique",
    shownAs && `“${shownAs}”`,
  ];
  return [
    {
      ref: { kind: "field", name, parent: form },
      label: linkName,
      meta: told.filter(Boolean).join(" · "),
      depth,
    },
    ...[...subfields, ...(subform?.fields ?? [])].flatMap((inner) =>
      fieldItems(form, inner, `${name}.`, depth + 1),
    ),
  ];
}

export interface FormSectionItem {
  ref: ComponentRef;
  /** In place of the component's display name. */
  label?: string;
  meta?: string;
  /** Above 0 for a part of the item before it; the heading doesn't count those. */
  depth?: number;
}

export interface FormSectionProps {
  title: string;
  /** Says what the order means; the items are then numbered. */
  hint?: string;
  items: readonly FormSectionItem[];
}

/**
 * The heading counts only items at depth 0, so a field with three inner fields counts as one. The
 * place numbers, drawn only with a hint, count every row.
 */
export function FormSection({ title, hint, items }: FormSectionProps) {
  if (items.length === 0) return null;
  return (
    <section className="form-section" data-testid={`form-section-${title.toLowerCase()}`}>
      <h3>
        {title} ({items.filter(({ depth = 0 }) => depth === 0).length}){hint && <span>{hint}</span>}
      </h3>
      {items.map(({ ref, label, meta, depth = 0 }, place) => (
        <button
          // A workflow stands here once for each of its events.
          key={`${fileKey(ref)} ${meta}`}
          type="button"
          className="form-row"
          onClick={() => useNavigation.getState().openFile(ref)}
        >
          {hint && <span className="form-row-place numbers">{place + 1}</span>}
          <span className="form-row-name" style={{ paddingLeft: depth * 22 }}>
            <TreeKindIcon kind={ref.kind} />
            <span className="cut code">{label ?? displayNameOf(ref)}</span>
          </span>
          {meta && <span className="form-row-meta cut">{meta}</span>}
        </button>
      ))}
    </section>
  );
}
