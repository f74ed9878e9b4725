/** In the order in which a feature is shipped. */
export const SHIP_PHASES = ["schema", "functions", "automation", "ui", "gates", "verify"] as const;
export type ShipPhase = (typeof SHIP_PHASES)[number];
