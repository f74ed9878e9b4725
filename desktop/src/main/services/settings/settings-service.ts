/**
 * The user's settings: one record, read once and then kept in memory. A write replaces the record,
 * so readers may hold on to what they got, and must not change it.
 */
import { checkRecord, type RecordProblem } from "@torvel/contracts/check-record";
import { isJsonObject } from "@torvel/contracts/json-object";
import {
  type Settings,
  settingsSchema,
  torvelDefaults,
} from "@torvel/contracts/settings/settings-schema";
import { messageOf } from "../../core/error-shape.ts";
import type { ServiceContext } from "../../core/service-context.ts";
import { TorvelError } from "../../core/torvel-error.ts";
import { onePushView } from "./one-push-view.ts";
import { migrate, SETTINGS_VERSION } from "./settings-migrations.ts";
import { crossFieldIssues, deepMerge } from "./settings-patch.ts";
import { salvage } from "./settings-salvage.ts";

const KEY = "settings";
/**
 * Kept beside the record, not in it. A missing version counts as 0, so a record without one goes
 * through all the migrations.
 */
const VERSION_KEY = "settings.version";

export type SettingsService = ReturnType<typeof createSettingsService>;

/**
 * Nothing is read when the service is created; the first get does it, and update and a reset of
 * one section go through get as well.
 */
export function createSettingsService(ctx: ServiceContext) {
  const { db, bus, log } = ctx;
  // A set, so a function added twice is called once and is gone after one removal.
  const listeners = new Set<(settings: Settings) => void>();
  let current: Settings | null = null;

  function get(): Settings {
    if (current) return current;
    const { settings, changed } = read();
    current = settings;
    // While the database is recovering, the settings can be read and not be written back.
    if (changed && db.health.state === "ok") store(settings);
    return settings;
  }

  /** `changed` tells that the record differs from the stored one. */
  function read(): { settings: Settings; changed: boolean } {
    const stored = db.kvGet(KEY);
    const version = Number(db.kvGet(VERSION_KEY) ?? 0);
    // An empty store counts as outdated too, which is how the defaults come to be written at the
    // first start.
    const outdated = stored === undefined || version < SETTINGS_VERSION;
    let record = stored;
    // A stored value that is no object skips the migrations, and salvage then treats it as empty.
    if (isJsonObject(stored) && outdated) {
      const migrated = migrate(stored, version);
      record = migrated.record;
      if (migrated.changes.length > 0) {
        log.info("settings migrated", {
          from: version,
          to: SETTINGS_VERSION,
          changes: migrated.changes,
        });
      }
    }
    const { settings, resetSections } = salvage(record);
    if (resetSections.length > 0) {
      log.warn("stored settings had invalid sections; defaults restored for them", {
        sections: resetSections,
      });
    }
    // An outdated record is written back even if no step changed it, or its version would stay
    // behind and the steps would run at each start.
    return { settings, changed: outdated || resetSections.length > 0 };
  }

  function store(settings: Settings): void {
    // Together: a crash in between would migrate the new record once more.
    const write = () => {
      db.kvSet(KEY, settings);
      db.kvSet(VERSION_KEY, SETTINGS_VERSION);
    };
    // A caller's open transaction is joined, so the settings are kept or rolled back with the rest
    // of its work.
    if (db.raw.inTransaction) write();
    else db.tx(write);
  }

  // The one way to a new record. Schema, rules between keys and database come first, and each may
  // throw; until all three have passed, `current` and the listeners know nothing of the candidate.
  function commit(candidate: unknown): Settings {
    const checked = checkRecord(settingsSchema, candidate);
    if (!checked.ok) {
      throw new TorvelError(
        "invalid_params",
        `Invalid settings: ${describeIssues(checked.problems)}`,
        checked.problems,
      );
    }
    const settings = checked.value;
    const issues = crossFieldIssues(settings);
    if (issues.length > 0) {
      const message = issues.map((issue) => issue.message).join("; ");
      throw new TorvelError("invalid_params", message, issues);
    }
    store(settings);
    current = settings;
    // Listeners run after the write, so a failing one can't undo it or keep the others from
    // hearing. They get the full record, the bus gets the window's view.
    for (const listener of listeners) {
      try {
        listener(settings);
      } catch (error) {
        log.warn("settings listener failed", { message: messageOf(error) });
      }
    }
    bus.emit("settings.changed", onePushView(ctx, settings));
    return settings;
  }

  /** Merges a patch into the settings. Checks their rules, not who asks. */
  function update(patch: Record<string, unknown>): Settings {
    // The patch goes onto a merged copy, so records handed out earlier stay as they were. `{
    // appearance: { theme: null } }` drops that key, and the check in commit fills it in again.
    return commit(deepMerge(get(), patch));
  }

  function reset(section?: string): Settings {
    const defaults: Record<string, unknown> = torvelDefaults();
    if (section === undefined) return commit(defaults);
    // Own keys only: a name that objects inherit is no section.
    if (!Object.hasOwn(defaults, section)) {
      throw new TorvelError("invalid_params", `Unknown settings section ${section}`);
    }
    return commit({ ...get(), [section]: defaults[section] });
  }

  // The listener hears of later commits, not of the present settings. The returned function
  // removes it.
  function onChange(listener: (settings: Settings) => void): () => void {
    listeners.add(listener);
    return () => void listeners.delete(listener);
  }

  return { get, update, reset, onChange };
}

function describeIssues(issues: RecordProblem[]): string {
  return issues.map(({ path, message }) => `${path}: ${message}`).join("; ");
}
