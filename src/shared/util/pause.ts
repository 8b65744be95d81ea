/** Waits without keeping the process alive. */
export const pause = (ms: number): Promise<void> =>
  // A page's timers are plain numbers.
  new Promise((done) => setTimeout(done, ms).unref?.())
