/*
 * Turns the raw note of a backend answer into a CtoNote that may be shown, or null. Each text is
 * put on one line, screened, softened and linted again by cleanOptionalText. A bad optional field
 * is left out, while a bad kind or insight costs the whole note.
 */
import type { CtoNote } from '../../../shared/island/records.ts'
import { asObject, textOr } from '../../../shared/util/json.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { isMundaneOrDirectAsk } from './relevance.ts'
import { lintCtoTone, META_OR_INJECTION_RE, softenAuthoritativeTone } from './tone.ts'

/**
 * Also serves as the list of valid kinds, through isValidKind.
 */
const CTO_NOTE_BADGES: Record<CtoNote['kind'], string> = {
  'optimal-setup': 'Optimal setup',
  'best-practice': 'Best practice',
  'open-question': 'Open question',
  decision: 'Worth deciding',
}

const MAX_RAW_CHARS = 600
const MIN_INSIGHT_CHARS = 12
const MAX_INSIGHT_CHARS = 280
const MAX_BADGE_CHARS = 24
const MIN_QUESTION_CHARS = 8
const MAX_QUESTION_CHARS = 160
const MAX_TRY_ASK_CHARS = 200
const MAX_TRY_LABEL_CHARS = 36

/**
 * Looks at own keys only, so an inherited name such as 'toString' is no kind.
 */
const isValidKind = (kind: unknown): kind is CtoNote['kind'] =>
  typeof kind === 'string' && Object.hasOwn(CTO_NOTE_BADGES, kind)

/** Returns a field of a note softened, or nothing when it is absent, too long or still fails the tone lint. */
function cleanOptionalText(raw: unknown, maxChars: number): string | undefined {
  const text = oneLine(textOr(raw, ''))
  if (text.length > MAX_RAW_CHARS || /^(?:null|none|n\/?a)$/i.test(text) || META_OR_INJECTION_RE.test(text))
    return undefined
  const softened = softenAuthoritativeTone(text)
  // Softening can change the length, so the field's limit is applied afterwards. Text over the
  // limit is dropped, not cut.
  return softened.length <= maxChars && lintCtoTone(softened).ok ? softened : undefined
}

function cleanQuestion(raw: unknown): string | undefined {
  const question = cleanOptionalText(raw, MAX_QUESTION_CHARS)
  // 'Why?' is dropped for its 4 characters, and 'Think about it' for its missing question mark.
  return question?.endsWith('?') && question.length >= MIN_QUESTION_CHARS ? question : undefined
}

/** Reads the advisor note of a backend answer. Returns null when there is none that may be shown. */
export function parseCtoNote(raw: unknown, { ask }: { ask?: string } = {}): CtoNote | null {
  const note = asObject(raw)
  // Without an ask, only the note itself is judged.
  if (!note || !isValidKind(note.kind) || (ask !== undefined && isMundaneOrDirectAsk(ask))) return null
  const insight = cleanOptionalText(note.insight, MAX_INSIGHT_CHARS)
  const question = cleanQuestion(note.question)
  if (!insight || insight.length < MIN_INSIGHT_CHARS || (note.kind === 'open-question' && !question))
    return null
  const tryAsk = cleanOptionalText(note.tryAsk, MAX_TRY_ASK_CHARS)
  // A label without an ask to run would have nothing to do, so it needs tryAsk.
  const tryLabel = tryAsk && cleanOptionalText(note.tryLabel, MAX_TRY_LABEL_CHARS)
  return {
    kind: note.kind,
    badge: cleanOptionalText(note.badge, MAX_BADGE_CHARS) ?? CTO_NOTE_BADGES[note.kind],
    insight,
    ...(question && { question }),
    ...(tryAsk && { tryAsk }),
    ...(tryLabel && { tryLabel }),
  }
}
