import type { RealtimeTurn } from '../../../shared/island/records.ts'

const PREVIEW_CHARS = 76
const QUESTION_CHARS = 160
const TITLE_CHARS = 140
const OFFER = /^(?:want|do you want|would you like|shall I|can I)\b/i

function compactRealtimeText(text: string, limit = PREVIEW_CHARS): string {
  const line = text
    .trim()
    .replace(/^["“]|["”]$/g, '')
    .replace(/\s+/g, ' ')
  if (line.length <= limit) return line
  const kept = line.slice(0, limit - 1)
  const lastSpace = kept.lastIndexOf(' ')
  return `${(lastSpace > limit / 2 ? kept.slice(0, lastSpace) : kept).trimEnd()}…`
}

/** An assistant's turn that ends in a real question shows that question; a mere offer does not count. */
export function realtimeTurnPreview({ role, text }: RealtimeTurn): string {
  if (role === 'user') return text.trim()
  const said = text.trim().replace(/["”]$/, '')
  const last = said.split(/[.!;]\s+/).at(-1) ?? ''
  const asks = last.endsWith('?') && (!OFFER.test(last) || /\bor\b/i.test(last))
  return asks ? compactRealtimeText(last, QUESTION_CHARS) : compactRealtimeText(said)
}

export function realtimeActivityTitle(
  taskActive: boolean,
  spokenLine: string,
  intent = '',
  quiet?: { asked: string; labelShown: boolean },
): string {
  if (!taskActive) return spokenLine.trim() ? 'Speaking…' : ''
  const asked = quiet && !quiet.labelShown ? quiet.asked.trim() : ''
  return (asked || intent.trim()).slice(0, TITLE_CHARS) || 'Working on your request'
}

/** Picks the turns to show. A caption, or an activity line with the same words, stands in for the assistant's turn. */
export function transcriptTurns(
  turns: RealtimeTurn[],
  captionLine: string,
  activityLine = '',
): RealtimeTurn[] {
  const last = turns.at(-1)
  if (!last) return []
  if (last.role === 'user') return [last]
  const before = turns.at(-2)
  const ask = before?.role === 'user' ? [before] : []
  const caption = captionLine.trim()
  if (caption) return last.text.includes(caption) ? ask : []
  return activityLine && last.text.includes(activityLine) ? ask : [...ask, last]
}
