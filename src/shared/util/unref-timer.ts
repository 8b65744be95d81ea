/** Keeps the timer from holding the process open. Does nothing in a page, where timers are numbers. */
export function unrefTimer(timer: number | { unref(): unknown }): void {
  if (typeof timer === 'object') timer.unref()
}
