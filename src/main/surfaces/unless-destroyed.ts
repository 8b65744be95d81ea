/** Null in place of a window that is gone. */
export const unlessDestroyed = <Window extends { isDestroyed(): boolean }>(
  window: Window | null,
): Window | null => (window && !window.isDestroyed() ? window : null)
