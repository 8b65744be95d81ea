import { cleanInline } from '../../../../shared/page-text/markup.ts'
import { isFence } from '../../../../shared/page-text/normalize-text.ts'
import { stripMd } from '../../../../shared/page-text/strip-markdown.ts'
import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'
import { isSuspect } from '../../suspect-text.ts'
import { CAPS } from './caps.ts'

export interface ExtractionStats {
  /** Texts left out because they give orders to a model. */
  droppedSuspect: number
}

/** Whether the text may be kept. Counts it when not. */
export function isKept(text: string, stats?: ExtractionStats): boolean {
  if (!isSuspect(text)) return true
  if (stats) stats.droppedSuspect += 1
  return false
}

const SENTENCE_REACH = 300
const PARAGRAPH_MIN = 20
const ENOUGH_SUMMARY = 160
const NOT_PROSE = /^(?:\||[-*]\s|\d+\.\s|> ?(?:\[!|#)|import |<|#|\**(?:Figure|Table)\s\d)/
const ONLY_LINKS = /^(?:\[[^[\]]*\]\([^()]*\)\s*)+$/
/** Pages break their lines within a sentence, but a list item or a table row stands for itself. */
const BLOCK_BREAK = /\n(?=\s*(?:\n|[-*|#`]|\d+[.)]\s))/
const SENTENCE_BREAK = /(?<=[.!?])\s+(?=[A-Z\d"“(])/

/** The sentence of a section's body that holds the position, within some hundred characters of it. */
export function sentenceAround(body: string, position: number): string {
  const before = body.slice(Math.max(0, position - SENTENCE_REACH), position)
  const after = body.slice(position, position + SENTENCE_REACH)
  const line = before.split(BLOCK_BREAK).at(-1)!
  const [rest = ''] = after.split(BLOCK_BREAK)
  const sentence = cleanInline(line.split(/(?<=[.!?])\s/).at(-1)! + rest.split(/(?<=[.!?])\s/)[0]!)
  return sentence.replace(/^(?:[-*]|\d+[.)]) /, '')
}

/** The first paragraph that is prose, as plain text. Empty when there is none. */
export function firstParagraph(body: string): string {
  let inCode = false
  for (const paragraph of body.split(/\n[^\S\n]*\n/)) {
    const text = paragraph.trim()
    const wasInCode = inCode
    if (text.split('\n').filter(isFence).length % 2 === 1) inCode = !inCode
    if (wasInCode || inCode || isFence(text) || !text || NOT_PROSE.test(text) || ONLY_LINKS.test(text))
      continue
    const plain = stripMd(text)
    if (plain.length >= PARAGRAPH_MIN) return plain
  }
  return ''
}

/** One or two sentences that say what a section is about. */
export function extractSummary(body: string, stats?: ExtractionStats): string {
  let summary = ''
  let taken = 0
  for (const sentence of firstParagraph(body).split(SENTENCE_BREAK)) {
    if (!sentence || !isKept(sentence, stats)) continue
    summary += `${summary && ' '}${sentence}`
    taken += 1
    if (taken === 2 || summary.length > ENOUGH_SUMMARY) break
  }
  return cutCharsSafe(summary, CAPS.summary)
}
