export const tasks = {
  killTaskProcesses() {},
  isDeskDisplayId: () => false,
  /** What the user develops at the moment. */
  getActiveWorkContext: async () => ({ terminals: [] }),
  backgroundMutationEnabled: () => false,
  taskRunning: () => false,
  backgroundBusy: () => false,
}
