/**
 * Answers no to each question about background tasks and desk displays.
 */
export const tasks = {
  isDeskDisplayId: () => false,
  backgroundMutationEnabled: () => false,
  taskRunning: () => false,
  backgroundBusy: () => false,
}
