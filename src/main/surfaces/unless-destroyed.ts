/** Returns null for a destroyed window. */
export const unlessDestroyed = <Window extends { isDestroyed(): boolean }>(
  window: Window | null,
): Window | null => (window && !window.isDestroyed() ? window : null)
