/*
 * Turns one raw answer of the judge into a verdict with a band. The answer must match the type and
 * the keys of its question before its numbers are compared with the thresholds. An answer that
 * fails a check contributes no fields at all, so the abstaining defaults stand.
 */
import type { Verdict, VerdictBand } from '../../../../shared/safety/run-verdict.ts'
import { asObject, type JsonObject, textOr } from '../../../../shared/util/json.ts'
import type { VerdictInput } from '../input.ts'
import type { VerdictQuestion } from '../questions/question.ts'
import { type Bands, isProbability } from '../questions/registry.ts'

/**
 * Leaves room for rounding: three options at 0.33 add up to 0.99 and are accepted.
 */
const SUM_TOLERANCE = 0.02
const TIE_TOLERANCE = 0.001

function bandForConfidence(confidence: number, { act, confirm }: Bands): VerdictBand {
  if (confidence >= act) return 'act'
  return confidence >= confirm ? 'confirm' : 'abstain'
}

/** Undefined unless there is exactly one probability for each key, and they add up to 1. */
function readProbabilities(value: unknown, keys: string[]): Record<string, number> | undefined {
  const entries = Object.entries(asObject(value) ?? {})
  // Equal counts and known names together mean that no key is missing, since an object cannot hold
  // a key twice.
  if (entries.length !== keys.length || !entries.every(([key, p]) => keys.includes(key) && isProbability(p)))
    return undefined
  const probabilities = Object.fromEntries(entries) as Record<string, number>
  const sum = Object.values(probabilities).reduce((total, p) => total + p, 0)
  return Math.abs(sum - 1) <= SUM_TOLERANCE ? probabilities : undefined
}

function readAnswer({ primitive, criteria, bands }: VerdictQuestion, raw: JsonObject): Partial<Verdict> {
  const { type, noul, confidence, choice, score } = raw
  // An empty result is how every refusal here is expressed. The caller spreads it over its
  // defaults and changes nothing.
  if (type !== primitive) return {}
  // A clear no is as certain as a clear yes.
  if (primitive === 'noul')
    return isProbability(noul) ? { noul, band: bandForConfidence(Math.max(noul, 1 - noul), bands) } : {}

  const keys = Object.keys(criteria)
  const probabilities = readProbabilities(raw.probabilities, keys)
  if (!probabilities || !isProbability(confidence)) return {}
  const rated = { confidence, probabilities, band: bandForConfidence(confidence, bands) }
  // A score may lie between two levels: with three criteria the range is 0 to 2, and 1.4 is valid.
  if (primitive === 'score')
    return typeof score === 'number' && score >= 0 && score <= keys.length - 1 ? { score, ...rated } : {}
  // Checks the list of keys and not the object, where an inherited name would be found. It also
  // ensures that the lookup below has a value.
  if (typeof choice !== 'string' || !keys.includes(choice)) return {}
  const isLikeliest = probabilities[choice]! + TIE_TOLERANCE >= Math.max(...Object.values(probabilities))
  return isLikeliest ? { choice, ...rated } : {}
}

/** An answer that is missing, malformed or inconsistent gives an abstaining verdict. */
export function normalizeVerdict(
  question: VerdictQuestion,
  raw: unknown,
  ms: number,
  { observed }: VerdictInput,
): Verdict {
  // The answer is spread last, so its band replaces `abstain` only when it passed the checks.
  return {
    id: question.id,
    version: question.version,
    band: 'abstain',
    tier: 'judge',
    ms,
    observationId: textOr(observed.observationId, undefined),
    observationSeq: observed.observationSeq,
    ...readAnswer(question, asObject(raw) ?? {}),
  }
}
