import { parseJson, textOr } from '../util/json.ts'

// An ask that Jarn passes to itself may wrap the user's words in an envelope, which is recognised by its
// prefix.

/** Followed by a line for each thing that the user said: "Original: ", "Correction: " or "Latest: ", and a JSON string. */
export const VOICE_ENVELOPE_HEAD = 'Resolve the request from these user messages in order.'
/** Followed by an ask, which may end with "(follow-up to: …)". */
export const WEB_FALLBACK_HEAD = 'Find the answer on the web: '
/** Followed by the user's question in double quotes, " Page: " and what the page says. */
export const PERSONAL_PAGE_HEAD = 'Answer from the page that the user has open: '

export interface LabelledTurn {
  label: 'Original' | 'Correction' | 'Latest'
  text: string
}

/** Reads the turn lines of a voice envelope. Context lines and malformed lines are skipped. */
export function envelopeTurns(envelope: string): LabelledTurn[] {
  return envelope.split('\n').flatMap((line) => {
    const [, label, quoted = ''] = /^(Original|Correction|Latest):(.+)$/s.exec(line.trim()) ?? []
    const text = label ? textOr(parseJson(quoted), '').trim() : ''
    return text ? [{ label: label as LabelledTurn['label'], text }] : []
  })
}

/** What the user said in an ask, the oldest first. */
export function userTurnsOfAsk(ask: string): string[] {
  let text = ask.trim()
  if (text.startsWith(PERSONAL_PAGE_HEAD)) return []
  if (text.startsWith(WEB_FALLBACK_HEAD)) {
    text = text
      .slice(WEB_FALLBACK_HEAD.length)
      .replace(/\(follow-up to: .*\)$/s, '')
      .trim()
  }
  if (!text.startsWith(VOICE_ENVELOPE_HEAD)) return text ? [text] : []
  return envelopeTurns(text).map((turn) => turn.text)
}

/** The turns of a voice envelope on separate lines. Any other ask is returned as it is. */
export const userLinesOf = (ask: string): string =>
  (ask.startsWith(VOICE_ENVELOPE_HEAD) && userTurnsOfAsk(ask).join('\n')) || ask

/** The "Latest" turn of a voice envelope. Any other ask is returned as it is. */
export const latestUserLine = (ask: string): string =>
  (ask.startsWith(VOICE_ENVELOPE_HEAD) &&
    envelopeTurns(ask).findLast(({ label }) => label === 'Latest')?.text) ||
  ask
