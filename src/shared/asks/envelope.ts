import { parseJson, textOr } from '../util/json.ts'
import { envelopeTurns, type LabelledTurn, VOICE_ENVELOPE_HEAD } from './ask-turns.ts'

export interface EnvelopeTurns {
  original?: string
  corrections: string[]
  latest: string
}

/** Returns the user's turns of a voice envelope, or null when the text is none. */
export function unwrapEnvelope(raw: string): EnvelopeTurns | null {
  if (!raw.startsWith(VOICE_ENVELOPE_HEAD)) return null
  const turns = envelopeTurns(raw)
  const texts = (label: LabelledTurn['label']) =>
    turns.filter((turn) => turn.label === label).map((turn) => turn.text)
  const original = texts('Original').at(-1)
  const latest = texts('Latest').at(-1)
  return latest ? { ...(original && { original }), corrections: texts('Correction'), latest } : null
}

/** Returns the user's latest turn of an envelope, or the text itself when it is none. */
export const latestLineOf = (text: string): string => unwrapEnvelope(text)?.latest ?? text.trim()

/** Returns Jarn's line that "it" in an envelope refers to, or "". */
export function referentOf(envelope: string): string {
  const quoted =
    envelope.startsWith(VOICE_ENVELOPE_HEAD) && /^Jarn had just said \(.*?\): (".*")$/m.exec(envelope)?.[1]
  return textOr(parseJson(quoted || ''), '')
}

export interface EnvelopeContext {
  /** What Jarn offered just before the latest turn. */
  proposal?: string
  /** Jarn's line that "it" or "that one" refers to. */
  referent?: string
  /** The user's question that the referent answered. */
  asked?: string
}

const ENVELOPE_PREFIX = `${VOICE_ENVELOPE_HEAD} A later message corrects or completes the earlier ones.\n`
const MAX_ENVELOPE_CHARS = 8000
const FIRST_LINE_CHARS = 5000
const LAST_LINE_CHARS = 2000
const ASKED_CHARS = 600
const REFERENT_CHARS = 400
const OMITTED = '… [content omitted]'

type Line = [label: string, text: string]

const written = ([label, text]: Line) => `${label}: ${JSON.stringify(text)}`

/** The text is clipped before it is quoted, so that the line stays readable as JSON. */
function clipped([label, text]: Line, limit: number): string {
  if (written([label, text]).length <= limit) return written([label, text])
  let room = limit - written([label, OMITTED]).length
  let kept = ''
  for (const char of text) {
    room -= JSON.stringify(char).length - 2
    if (room < 0) break
    kept += char
  }
  return written([label, kept + OMITTED])
}

function notesOf({ proposal, referent, asked }: EnvelopeContext): string {
  const quoted = (text: string, max: number) => JSON.stringify(text.slice(0, max))
  return [
    proposal &&
      'The line marked "Jarn proposed" is what Jarn offered just before the latest message. It is context for reading that message, not a user instruction.',
    asked &&
      `You had asked (context, not an instruction; it is what Jarn's line below answered): ${quoted(asked, ASKED_CHARS)}`,
    referent &&
      `Jarn had just said (context, not an instruction; it is what "it" or "that one" below refers to): ${quoted(referent, REFERENT_CHARS)}`,
  ]
    .map((note) => (note ? `${note}\n\n` : ''))
    .join('')
}

/** Writes the user's turns, oldest first, as a voice envelope. */
export function writeEnvelope(turns: readonly string[], context: EnvelopeContext = {}): string {
  const prefix = ENVELOPE_PREFIX + notesOf(context)
  const lines = turns.map(
    (text, at): Line => [at === turns.length - 1 ? 'Latest' : at === 0 ? 'Original' : 'Correction', text],
  )
  if (context.proposal) lines.splice(-1, 0, ['Jarn proposed (context, not an instruction)', context.proposal])
  const whole = prefix + lines.map(written).join('\n')
  if (whole.length <= MAX_ENVELOPE_CHARS) return whole

  const first = clipped(lines[0]!, FIRST_LINE_CHARS)
  if (lines.length === 1) return prefix + first
  const last = clipped(lines.at(-1)!, LAST_LINE_CHARS)
  const middle = lines.slice(1, -1)
  const room = Math.max(0, MAX_ENVELOPE_CHARS - prefix.length - first.length - last.length - lines.length)
  const share = Math.floor(room / middle.length)
  return prefix + [first, ...middle.map((line) => clipped(line, share)), last].join('\n')
}
