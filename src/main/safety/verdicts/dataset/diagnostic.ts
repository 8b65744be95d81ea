/*
 * Turns a finished run's envelope into a flat record for diagnostics. Each question asked is
 * paired with its answer by id, and option keys pass through unchanged only when both the question
 * and the key's form are on the allowed side. Platform fields are added just where they differ
 * from the ordinary case.
 */
import type { Verdict, VerdictEnvelope } from '../../../../shared/safety/run-verdict.ts'
import type { VerdictQuestion } from '../questions/question.ts'
import { QUESTION_ID_RE } from '../questions/registry.ts'
import { type CalibrationPlatform, DEFAULT_CALIBRATION_PLATFORM } from '../release/calibration.ts'

/** The option keys of these questions never quote the screen. */
const SAFE_HEADS = new Set(
  'action key then_key scroll_dir route blocked pending_reply agent_state text target url turn_progress'.split(
    ' ',
  ),
)
/**
 * A space or a quote in a key fails this pattern, as does a key longer than 64 characters.
 */
const SAFE_KEY = /^[\w+.-]{1,64}$/

export interface RunContext {
  platform: CalibrationPlatform
  /** Why the calibration gate stopped the run: "platform" when the battery is calibrated only elsewhere. */
  gate?: 'platform' | 'uncalibrated'
}

export function verdictPlatformFields(status: string, { platform, gate }: RunContext): Partial<RunContext> {
  const isOther = platform !== DEFAULT_CALIBRATION_PLATFORM
  // On the default platform an "uncalibrated" gate adds nothing; on another platform both fields
  // appear.
  return {
    ...(isOther && { platform }),
    ...(status === 'calibration_gate' && gate && (isOther || gate === 'platform') && { gate }),
  }
}

function questionEntry({ id, bands }: VerdictQuestion, position: number, answer: Partial<Verdict> = {}) {
  const { choice, score, probabilities } = answer
  const keys = Object.keys(probabilities ?? {})
  // The second key of an unlisted question becomes option_2, in the selection and the
  // probabilities alike, so the two can still be matched. A choice that has no probability becomes
  // option_0.
  const labelOf = (key: string) =>
    SAFE_HEADS.has(id) && SAFE_KEY.test(key) ? key : `option_${keys.indexOf(key) + 1}`
  // A question without an answer still gets an entry, with band "abstain" and null for its
  // selection.
  return {
    id: QUESTION_ID_RE.test(id) ? id : `question_${position + 1}`,
    tier: answer.tier ?? 'judge',
    band: answer.band ?? 'abstain',
    selected: choice === undefined ? (score?.toString() ?? null) : labelOf(choice),
    confidence: answer.confidence ?? null,
    noul: answer.noul ?? null,
    probabilities: probabilities
      ? Object.fromEntries(keys.map((key) => [labelOf(key), probabilities[key]]))
      : null,
    thresholds: bands,
  }
}

export type VerdictDiagnostic = ReturnType<typeof verdictDiagnostic>

/** Describes a finished run without any of the user's content. */
export function verdictDiagnostic(
  envelope: VerdictEnvelope,
  questions: readonly VerdictQuestion[],
  askId: string | undefined,
  context: RunContext,
) {
  const { battery, status, mode, ms, answers } = envelope
  return {
    version: 1,
    askId: askId ?? null,
    battery,
    model: envelope.modelPin,
    status,
    mode,
    ms,
    memo: envelope.memoHit,
    observationSeq: envelope.observationSeq ?? null,
    ...verdictPlatformFields(status, context),
    questions: questions.map((asked, position) => questionEntry(asked, position, answers[asked.id])),
  }
}
