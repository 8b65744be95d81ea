export const tasks = {
  isDeskDisplayId: () => false,
  /** What the user develops at the moment. */
  getActiveWorkContext: async () => ({ terminals: [] }),
  backgroundMutationEnabled: () => false,
  taskRunning: () => false,
  backgroundBusy: () => false,
}
