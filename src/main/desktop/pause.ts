/** Waits without keeping the process alive. */
export const pause = (ms: number): Promise<void> => new Promise((done) => setTimeout(done, ms).unref())
