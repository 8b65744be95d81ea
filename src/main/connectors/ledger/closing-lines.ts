import { escapeRegExp } from '../../../shared/util/phrase-pattern.ts'
import { listWords } from '../../../shared/util/words.ts'

/** What the user must hear when an answer leaves it out. The names are spoken names of services. */
export interface Unsaid {
  reconnect: readonly string[]
  /** Those of them that need a new pasted key. */
  pastedKey: ReadonlySet<string>
  /** Changed, and not read back. */
  unread: readonly string[]
  /** A read left pages that the ask needed. */
  morePages: readonly string[]
}

const SAME_SENTENCE = '[^.]{0,80}'

/** Whether a sentence of the text already tells the user to sign in or to paste a key. */
function tellsToReconnect(text: string, name: string, needsKey: boolean): boolean {
  const words = needsKey ? '(?:new key|paste)' : '(?:sign in|reconnect)'
  const service = escapeRegExp(name)
  return new RegExp(`${service}${SAME_SENTENCE}${words}|${words}${SAME_SENTENCE}${service}`, 'i').test(text)
}

export const firstPageLine = (names: string): string =>
  `That covers only the first page of results from ${names}.`

/** The lines to add to the answer. */
export function closingLines(text: string, { reconnect, pastedKey, unread, morePages }: Unsaid): string[] {
  const lines = reconnect
    .filter((name) => !tellsToReconnect(text, name, pastedKey.has(name)))
    .map((name) =>
      pastedKey.has(name)
        ? `${name} needs a new key. Paste a new key in Connections, then ask me again.`
        : `${name} needs you to sign in again. Reconnect it in Connections, then ask me again.`,
    )
  if (unread.length > 0) {
    const place = unread.length === 1 ? unread[0] : 'there'
    lines.push(
      `I couldn't read the change back from ${unread.join(' or ')}, so I can't confirm it landed. Check ${place} before trying again.`,
    )
  } else if (morePages.length > 0 && !/\bat least\b/i.test(text))
    lines.push(firstPageLine(morePages.join(' and ')))
  return lines
}

/** Said when a task pauses because services are signed out. */
export function signInPauseLine(services: readonly string[]): string {
  const [verb, them] = services.length === 1 ? ['needs', 'it'] : ['need', 'them']
  return `${listWords(services)} ${verb} you to sign in again before I can do this. Reconnect ${them} in Connections, and I'll pick this task up from there when you resume it.`
}
