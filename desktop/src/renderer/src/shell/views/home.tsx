/*
 * Offers the Home screen as the centre view with id `home`.
 */
import { Home } from "../../home/home.tsx";
import type { CentreView } from "../views.ts";

export const homeView: CentreView = { id: "home", order: 20, View: Home };
