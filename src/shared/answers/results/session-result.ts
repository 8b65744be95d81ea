// The result of a coding-agent session: light Markdown whose links are taken out of the text.
import { ellipsize } from '../../util/cut-text.ts'
import { oneLine } from '../../util/one-line.ts'
import { credentialFreeUrl, markedLine, uniqueArtifacts } from './lines.ts'
import type { InlinePart, ParsedResult, ResultArtifact, ResultBlock } from './records.ts'

/**
 * Its two groups make `split` return prose, language and code in turn. Without a closing fence the
 * code runs to the end of the input.
 */
const FENCE = /```([^\n]*)\n?([\s\S]*?)(?:```|$)/
/**
 * A target in angle brackets may hold spaces; a bare one ends at the first space or closing
 * bracket.
 */
const LINK = /\[([^\]\n]{0,500})\]\((<[^>\n]{0,2000}>|[^\s)]{1,2000})(?:\s+"[^"\n]*")?\)/g
/**
 * Asks for a mark before the dash and a capital after it, so that a dash within a sentence starts
 * no bullet.
 */
const INLINE_BULLET = /([:.!?])\s+-\s+(?=[A-Z])/g

export function resultInline(text: string): InlinePart[] {
  return text.split(/(\*\*[^*]+\*\*|`[^`]+`)/).flatMap((piece, index): InlinePart[] => {
    // The pattern's group keeps the marked pieces in the result of `split`, so they stand at the
    // odd places.
    if (index % 2 === 0) return piece ? [{ kind: 'text', text: piece }] : []
    return [
      piece.startsWith('`')
        ? { kind: 'code', text: piece.slice(1, -1) }
        : { kind: 'strong', text: piece.slice(2, -2) },
    ]
  })
}

export const withoutMarks = (text: string): string =>
  resultInline(text)
    .map((part) => part.text)
    .join('')

function artifactOf(title: string, written: string): ResultArtifact | undefined {
  const target = written.replace(/^<|>$/g, '')
  // Two slashes in front would name a host, not a path on this disk.
  if (/^\/(?!\/)/.test(target)) return { title, target, kind: 'file' }
  return credentialFreeUrl(target) && { title, target, kind: 'web' }
}

function blocksOf(prose: string): ResultBlock[] {
  const blocks: ResultBlock[] = []
  let paragraph: ResultBlock | undefined
  // Bullets written within a line get lines of their own before the text is split.
  for (const written of prose.replace(INLINE_BULLET, '$1\n- ').split('\n')) {
    const line = written
      .trim()
      .replace(/^[·|]|[·|]$/g, '')
      .trim()
    const marked = markedLine(line)
    if (marked || !line) {
      paragraph = undefined
      if (marked) blocks.push({ kind: marked.kind === 'heading' ? 'heading' : 'bullet', text: marked.text })
    } else if (paragraph) {
      // The paragraph is already in `blocks`; it grows in place until a blank or marked line ends
      // it.
      paragraph.text += ` ${line}`
    } else {
      paragraph = { kind: 'paragraph', text: line }
      blocks.push(paragraph)
    }
  }
  return blocks
}

export function parseSessionResult(input: string): ParsedResult {
  const blocks: ResultBlock[] = []
  const artifacts: ResultArtifact[] = []
  // An accepted link leaves nothing in the text; a refused one leaves its title.
  function takeLink(_link: string, title: string, target: string): string {
    const artifact = artifactOf(title, target)
    if (artifact) artifacts.push(artifact)
    return artifact ? '' : title
  }
  const pieces = input.split(FENCE)
  for (let at = 0; at < pieces.length; at += 3) {
    const [prose = '', language, code = ''] = pieces.slice(at, at + 3)
    // Links are taken from the prose alone, so code keeps what looks like one. A line that held
    // just an accepted link turns blank and makes no block.
    blocks.push(...blocksOf(prose.replace(LINK, takeLink)))
    // The last piece is prose with no code after it, and its language is undefined.
    if (language !== undefined) blocks.push({ kind: 'code', language: language.trim(), text: code.trimEnd() })
  }
  return { blocks, artifacts: uniqueArtifacts(artifacts) }
}

/** Blocks without a closing mark would run into each other on one line. */
function punctuationBetween(kind: ResultBlock['kind'], text: string, next?: ResultBlock['kind']): string {
  // The last block and text that already ends in a mark get nothing added.
  if (!next || !/[\p{L}\p{N})\]"”’]$/u.test(text)) return ''
  if (kind === 'heading') return ':'
  return kind === 'bullet' && next === 'bullet' ? ',' : '.'
}

/** Makes one plain line of a result. Code blocks are dropped. */
export function plainSummary(text: string, limit = 140): string {
  const { blocks, artifacts } = parseSessionResult(text)
  const prose = blocks
    .filter(({ kind }) => kind !== 'code')
    .map(({ kind, text }) => ({ kind, text: withoutMarks(text).trim() }))
  const line = oneLine(
    prose.map(({ kind, text }, at) => text + punctuationBetween(kind, text, prose[at + 1]?.kind)).join(' '),
  )
  // An answer made only of links or code has no line left, so the artifacts are counted instead.
  if (line) return ellipsize(line, limit)
  if (artifacts.length === 0) return 'Result ready'
  return `${artifacts.length} ${artifacts.length === 1 ? 'artifact' : 'artifacts'} ready`
}
