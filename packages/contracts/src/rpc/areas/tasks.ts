import * as v from "valibot";
import type { BackgroundTask } from "../../background-task.ts";
import { id, noParams } from "../shared/building-blocks.ts";

export const tasksParams = {
  "tasks.list": noParams,
  "tasks.cancel": v.object({ taskId: id }),
};

/** What each method answers; one that is not named here answers `unknown`. */
export interface TasksResults {
  "tasks.list": BackgroundTask[];
  "tasks.cancel": void;
}
