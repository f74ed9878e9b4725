/*
 * Offers onboarding under `setup`, an id beside the route names.
 */
import { Onboarding } from "../../setup/onboarding.tsx";
import type { CentreView } from "../views.ts";

export const setupView: CentreView = { id: "setup", order: 10, View: Onboarding };
