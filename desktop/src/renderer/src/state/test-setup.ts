import { afterEach } from "vitest";
import { useAppState } from "./app-state.ts";

/** Test files share their modules, so none may leave its application to the next. */
afterEach(() => useAppState.setState(useAppState.getInitialState(), true));
