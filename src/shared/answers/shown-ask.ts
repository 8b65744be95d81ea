import { rootsOf } from '../memory/keywords.ts'

/**
 * Returns what a button may send as the user's own ask. A model wrote both, and a page may have told it to hide an order
 * behind a harmless label, so an ask that says more than its button gives way to `plain`.
 */
export function shownAsk(ask: string, button: string, plain: string): string {
  const shown = rootsOf(button)
  return [...rootsOf(ask)].every((word) => shown.has(word)) ? ask : plain
}
