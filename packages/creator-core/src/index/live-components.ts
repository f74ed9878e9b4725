/** The application's live components as the index holds them, read once for all that is derived from them. */
import type { ComponentKind } from "@torvel/contracts/creator/component-ref";
import type { DsField, DsFunctionParam } from "../model/app-model.ts";
import type { IndexDatabase } from "./schema.ts";

export interface LiveComponent {
  qname: string;
  kind: ComponentKind;
  /** For a field its own name, without the fields around it. */
  name: string;
  namespace: string | null;
  parentQname: string | null;
  displayName: string | null;
  dataType: string | null;
  returnType: string | null;
  params: DsFunctionParam[];
  contentHash: string | null;
  hidden: boolean;
  /** Of fields, workflows and schedules. */
  attrs: LiveAttributes;
}

/** What is read of `attrs_json`. */
export interface LiveAttributes extends Partial<
  Pick<
    DsField,
    | "type"
    | "mandatory"
    | "unique"
    | "choices"
    | "lookup"
    | "formula"
    | "initialValue"
    | "description"
    | "flags"
  >
> {
  path?: string;
  subform?: object;
  form?: string;
  status?: string;
  events?: { actions: string[] }[];
  actions?: string[];
}

/** In the order of the application. */
export function readLiveComponents(db: IndexDatabase): LiveComponent[] {
  const rows = db
    .prepare(
      `SELECT qname, kind, name, namespace, parent_qname, display_name, data_type, return_type,
         params_json, content_hash, hidden,
         CASE WHEN kind IN ('field', 'workflow', 'schedule') THEN attrs_json END
       FROM components WHERE deleted_at IS NULL ORDER BY ord, qname`,
    )
    .raw()
    .all() as StoredColumns[];
  return rows.map((row) => {
    const [qname, kind, name, namespace, parentQname, displayName, dataType, returnType] = row;
    const [, , , , , , , , params, contentHash, hidden, attrs] = row;
    return {
      qname,
      kind,
      name,
      namespace,
      parentQname,
      displayName,
      dataType,
      returnType,
      params: params === null ? [] : JSON.parse(params),
      contentHash,
      hidden: hidden === 1,
      attrs: attrs === null ? {} : JSON.parse(attrs),
    };
  });
}

type StoredColumns = [
  qname: string,
  kind: ComponentKind,
  name: string,
  namespace: string | null,
  parentQname: string | null,
  displayName: string | null,
  dataType: string | null,
  returnType: string | null,
  params: string | null,
  contentHash: string | null,
  hidden: number,
  attrs: string | null,
];
