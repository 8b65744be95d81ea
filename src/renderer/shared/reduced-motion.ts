/**
 * Asks for the setting at each call, and answers false where matchMedia does not exist.
 */
export const prefersReducedMotion = () =>
  globalThis.matchMedia?.('(prefers-reduced-motion: reduce)').matches ?? false
