import { wrapUntrusted } from '../safety/untrusted.ts'

const BEFORE = 'Summarize what is open in my '
const AFTER = ') and pull out the key points.'

/** The ask of the chip that offers to sum up an open tab. */
export const tabAsk = (app: string, title: string): string => `${BEFORE}${app} tab (${title}${AFTER}`

/**
 * Fences the tab's title in such an ask. A web page chose the title, and the user has not written it, so a model must
 * not take it for the user's words.
 */
export function fenceTabTitle(ask: string): string {
  const open = ask.indexOf(' tab (')
  if (open < 0 || !ask.startsWith(BEFORE) || !ask.endsWith(AFTER)) return ask
  const start = open + ' tab ('.length
  const title = ask.slice(start, -AFTER.length)
  return ask.slice(0, start) + wrapUntrusted('tab title', title) + AFTER
}
