/**
 * Wraps functions so that they do nothing once the target is destroyed. Timers and late replies can still
 * call a destroyed window, and Electron would throw.
 */
export const whileAlive =
  (target: { isDestroyed(): boolean }) =>
  <Args extends unknown[]>(work: (...args: Args) => void) =>
  (...args: Args): void => {
    if (!target.isDestroyed()) work(...args)
  }
