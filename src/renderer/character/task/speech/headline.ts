import { toPlainText } from '../../../../shared/speech/plain-text.ts'
import { listIndexMarkers, splitSpokenSentences } from '../../../../shared/speech/sentences.ts'
import { shortenSpokenList } from '../../../../shared/speech/spoken-line.ts'
import { wordCount, wordsOf } from '../../../../shared/speech/word-count.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { capitalised } from '../../../../shared/util/words.ts'

const SPOKEN_WORDS_MIN = 8
const SPOKEN_WORDS_TARGET = 24
const SPOKEN_WORDS_MAX = 32
const CLAUSE_MIN_CHARS = 20
const CLAUSE_BREAKS = [' - ', ' – ', '; ', ': ', ', ']

const AUDIT_LEAD_RE =
  /^(?:i (?:checked|looked (?:at|through|into)|went through|reviewed|searched)|after (?:checking|looking at|reviewing)|based on)\b[^.,:]{0,80}[.,:] (?:and )?/i
const BULLET_RE = /(?<=^|[\s:])[-•]\s/
/** The first cell of a table, whose second row is "|---|". */
const TABLE_RE = /\|(?=.*\|\s*:?-{3})/
const LIST_LINE_RE = /\n\s*(?:[-*•]|\d+[.)])\s/

function textBeforeList(answer: string): string {
  // Making the text plain removes the markers of a list that has a line for each item.
  const [lead = ''] = answer.trim().split(LIST_LINE_RE)
  const text = oneLine(toPlainText(lead))
  const starts = [
    listIndexMarkers(text)[0]?.start ?? -1,
    text.search(BULLET_RE),
    text.search(TABLE_RE),
  ].filter((at) => at >= 0)
  const listStart = Math.min(...starts)
  return listStart > 0 ? text.slice(0, listStart).trim() : text
}

function withinTarget(line: string): string {
  const words = wordsOf(line)
  if (words.length <= SPOKEN_WORDS_TARGET) return line
  const cut = words.slice(0, SPOKEN_WORDS_TARGET).join(' ')
  const lastBreak = Math.max(...CLAUSE_BREAKS.map((mark) => cut.lastIndexOf(mark)))
  return lastBreak > CLAUSE_MIN_CHARS ? cut.slice(0, lastBreak) : words.slice(0, SPOKEN_WORDS_MAX).join(' ')
}

/** The start of a long answer, as it is said aloud. It never reaches into a list. */
export function spokenHeadline(answer: string): string {
  let line = ''
  for (const sentence of splitSpokenSentences(textBeforeList(answer))) {
    const longer = `${line} ${shortenSpokenList(sentence)}`.trim()
    if (line && wordCount(longer) > SPOKEN_WORDS_TARGET) break
    line = longer
    if (wordCount(line) >= SPOKEN_WORDS_MIN) break
  }
  const headline = withinTarget(line.replace(/[\s:;,—–-]+$/, ''))
  return !headline || /[.!?…]$/.test(headline) ? headline : `${headline}.`
}

/** Drops a lead-in that only tells what was checked. */
export function answerFirst(answer: string): string {
  const text = oneLine(answer)
  const rest = text.replace(AUDIT_LEAD_RE, '')
  return rest !== text && wordCount(rest) >= 4 ? capitalised(rest) : text
}
