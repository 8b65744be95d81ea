/**
 * Makes functions that do nothing once the target is destroyed. Timers and late answers still work a window
 * that has gone, and Electron would throw.
 */
export const whileAlive =
  (target: { isDestroyed(): boolean }) =>
  <Args extends unknown[]>(work: (...args: Args) => void) =>
  (...args: Args): void => {
    if (!target.isDestroyed()) work(...args)
  }
