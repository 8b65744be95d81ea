// The result of a background task: light Markdown whose links stay in place.
import { markedLine, uniqueArtifacts } from '../lines.ts'
import type { ParsedResult, ResultArtifact, ResultBlock } from '../records.ts'
import { taskResultInline, taskTokens } from './inline.ts'

const WHOLE_PARAGRAPH_CHARS = 650
const MIN_PIECE_CHARS = 320
/**
 * A capital or a digit must follow, so "e.g. this" is not taken for a sentence end.
 */
const SENTENCE_END = /[.!?]["'”’)\]]?\s+(?=[A-Z\d])/g
const OPENING_FENCE = /^\s{0,3}(`{3,}|~{3,})(.*)$/

/** Cuts a long paragraph at sentence ends that lie outside its marks and links. */
export function taskParagraphs(text: string): string[] {
  if (text.length <= WHOLE_PARAGRAPH_CHARS) return [text]
  const tokens = taskTokens(text)
  // A cut inside a mark or link would leave half of it in each piece.
  const inToken = (at: number) =>
    tokens.some(({ 0: token, index }) => at >= index && at < index + token.length)
  const pieces: string[] = []
  let start = 0
  for (const { 0: mark, index } of text.matchAll(SENTENCE_END)) {
    const end = index + mark.length
    // A sentence end that comes too early is passed over and its text joins the next piece. The
    // last piece may be shorter than the minimum.
    if (end - start < MIN_PIECE_CHARS || inToken(index)) continue
    pieces.push(text.slice(start, end).trim())
    start = end
  }
  return [...pieces, text.slice(start).trim()]
}

/**
 * The closing fence may be longer than the opening one but must consist of the same character.
 */
const closes = (fence: string, line: string) => line.startsWith(fence) && /^(?:`+|~+)$/.test(line)

function blocksOf(input: string): ResultBlock[] {
  const lines = input.split(/\r?\n/)
  const blocks: ResultBlock[] = []
  let paragraph: string[] = []
  function closeParagraph(): void {
    if (paragraph.length > 0)
      for (const text of taskParagraphs(paragraph.join(' '))) blocks.push({ kind: 'paragraph', text })
    paragraph = []
  }

  for (let at = 0; at < lines.length; at++) {
    const line = lines[at]!.trim()
    // The fence is looked for in the untrimmed line, because it may be indented by three spaces at
    // most.
    const [, fence, language = ''] = OPENING_FENCE.exec(lines[at]!) ?? []
    const marked = markedLine(line)
    // The open paragraph is stored first, which keeps the blocks in the order of the text.
    if (fence || marked || !line) closeParagraph()
    if (fence) {
      const start = ++at
      // Stops at the closing fence, which the outer loop then steps over, or at the end of the
      // input when there is none.
      while (at < lines.length && !closes(fence, lines[at]!.trim())) at++
      blocks.push({ kind: 'code', language: language.trim(), text: lines.slice(start, at).join('\n') })
    } else if (marked) blocks.push(marked)
    else if (line) paragraph.push(line)
  }
  closeParagraph()
  return blocks
}

function artifactsIn(text: string, artifactRoot?: string): ResultArtifact[] {
  return taskResultInline(text, artifactRoot).flatMap((part) => {
    if (part.kind === 'link') return part.artifact
    // Bold and emphasized text is read again for links within it. Each round drops the outer
    // marks, so the recursion ends. Code spans are not searched.
    return part.kind === 'strong' || part.kind === 'em' ? artifactsIn(part.text, artifactRoot) : []
  })
}

export function parseTaskResult(input: string, artifactRoot?: string): ParsedResult {
  const blocks = blocksOf(input)
  // Reads the links only to list them; the blocks keep their text as written.
  const artifacts = blocks.flatMap(({ kind, text }) =>
    kind === 'code' ? [] : artifactsIn(text, artifactRoot),
  )
  return { blocks, artifacts: uniqueArtifacts(artifacts) }
}
