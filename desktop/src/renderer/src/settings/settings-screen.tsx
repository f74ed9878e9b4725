/*
 * Draws the settings screen: the list of sections on the left and the chosen section with its
 * header and body on the right. The route decides which section is open; a click in the list
 * navigates, and the new route comes back in as a property. While the screen is mounted, the right
 * pane is kept closed if it was open before.
 */
import { useEffect } from "react";
import { ScrollArea } from "../kit/layout.tsx";
import { useNavigation } from "../navigation/navigation.ts";
import type { Route } from "../navigation/routes.ts";
import { ResetToDefaults } from "./reset.tsx";
import { SettingsNavRow } from "./rows.tsx";
import { SETTINGS_GROUPS, SETTINGS_SECTIONS, settingsSection } from "./section.ts";
import "./settings-screen.css";

export function SettingsScreen({ route }: { route: Route }) {
  const section = settingsSection(route.name === "settings" ? route.section : undefined);
  // Has to stand before the early return, because hooks must run in the same order on every
  // render.
  useRightPaneAside();
  // Happens only when there are no sections at all, as an unknown id falls back to the first.
  if (!section) return null;
  const { id, label, description, resets, Body } = section;
  // The `key` mounts the panel anew for each section, so its scroll position and the state within
  // the body, such as a filter, don't carry over.
  return (
    <div className="settings" data-section={id} data-testid="settings">
      <SettingsNav current={id} />
      <ScrollArea key={id} className="settings-panel">
        <div className="settings-column">
          <header className="settings-header">
            <div>
              <h2 className="settings-title">{label}</h2>
              <p className="settings-description">{description}</p>
            </div>
            {resets.length > 0 && <ResetToDefaults section={section} />}
          </header>
          <Body />
        </div>
      </ScrollArea>
    </div>
  );
}

export function SettingsNav({ current }: { current: string }) {
  // Read once without subscribing: the list needs only the action, not the navigation state.
  const { navigate } = useNavigation.getState();
  return (
    <nav className="settings-nav" aria-label="Settings sections">
      {SETTINGS_GROUPS.map((group) => {
        const sections = SETTINGS_SECTIONS.filter((section) => section.group === group);
        if (sections.length === 0) return null;
        return (
          <section key={group}>
            <h3 className="settings-group">{group}</h3>
            {sections.map(({ id, label, icon: Icon }) => (
              <SettingsNavRow
                key={id}
                icon={<Icon size={15} aria-hidden />}
                label={label}
                current={id === current}
                testId={`settings-nav-${id}`}
                onClick={() => navigate({ name: "settings", section: id })}
              />
            ))}
          </section>
        );
      })}
    </nav>
  );
}

/** Settings take the whole width; the pane beside them comes back when they are left. */
function useRightPaneAside(): void {
  // The empty dependency list ties this to the screen's life, so moving between sections doesn't
  // touch the pane.
  useEffect(() => {
    const { right, setRightOpen } = useNavigation.getState();
    // A pane that was already closed gets no cleanup, and so isn't opened on leaving.
    if (!right.open) return undefined;
    setRightOpen(false);
    return () => setRightOpen(true);
  }, []);
}
