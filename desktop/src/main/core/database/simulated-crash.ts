/** What tests throw from `onStep` to end the work there, as a crash would. */
export class SimulatedCrash extends Error {
  override readonly name = "SimulatedCrash";

  constructor(step: string) {
    super(`simulated crash after ${step}`);
  }
}

export interface RestoreHooks {
  /** Called after each step that a crash can't undo. */
  onStep?: (label: string) => void;
}
