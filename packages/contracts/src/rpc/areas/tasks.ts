import type { BackgroundTask } from "../../background-task.ts";
import { unsettledParams } from "../shared/building-blocks.ts";

export const tasksParams = {
  "tasks.list": unsettledParams,
  "tasks.cancel": unsettledParams,
};

/** What each method answers; one that is not named here answers `unknown`. */
export interface TasksResults {
  "tasks.list": BackgroundTask[];
}
