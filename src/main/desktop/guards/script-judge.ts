import { performance } from 'node:perf_hooks'
import type { RunVerdict } from '../../../shared/safety/run-verdict.ts'
import { asObject } from '../../../shared/util/json.ts'
import { untilAborted } from '../../../shared/util/until-aborted.ts'
import {
  ASKED_EFFECTS,
  type AskedEffect,
  type EffectProbabilities,
  likeliestRunEffect,
  type RunEffect,
  SCRIPT_EFFECTS,
} from './script-effects.ts'
import type { ScriptLanguage } from './script-statements.ts'

const SCRIPT_EFFECT_QUESTION = 'script_effect'

/** An effect that needs approval is asked about from this probability. */
const ASK_FROM = 0.2
/** The same threshold for the sum of all such effects. */
const DOUBT_FROM = 0.3

/** Permanent reasons for which no judge is available. */
const GATED = new Set(['calibration_gate', 'disabled', 'not_configured', 'privacy_gate'])

/** The judges' input for a script. */
export interface ScriptInput {
  observed: Record<string, never>
  ask: string
  script: { app: string; language: ScriptLanguage; source: string }
}

interface ScriptJudgement {
  probabilities: EffectProbabilities | undefined
  /** Whether the answer is binding, as opposed to a shadow run. */
  live: boolean
  /** No judge is allowed or available. */
  gated: boolean
  status: string
  ms: number
}

/** Undefined unless there is one for every effect. */
export function scriptProbabilities(answers: unknown): EffectProbabilities | undefined {
  const given = asObject(asObject(asObject(answers)?.[SCRIPT_EFFECT_QUESTION])?.probabilities)
  const isComplete = SCRIPT_EFFECTS.every((effect) => {
    const chance = given?.[effect]
    return typeof chance === 'number' && chance >= 0 && chance <= 1
  })
  if (!isComplete) return undefined
  return Object.fromEntries(SCRIPT_EFFECTS.map((effect) => [effect, given![effect]])) as EffectProbabilities
}

/** Asks the judges what a script does; rejects only when the signal aborts. */
export async function judgeScript(
  runVerdict: RunVerdict<unknown>,
  input: ScriptInput,
  signal: AbortSignal,
): Promise<ScriptJudgement> {
  const start = performance.now()
  const asked = runVerdict('script', input, { signal })
  const envelope =
    asObject(
      await untilAborted(
        asked.catch(() => null),
        signal,
      ),
    ) ?? {}
  const status = typeof envelope.status === 'string' ? envelope.status : 'error'
  const answer = asObject(asObject(envelope.answers)?.[SCRIPT_EFFECT_QUESTION])
  const abstains = status === 'ok' && answer?.band === 'abstain'
  return {
    probabilities: status === 'ok' ? scriptProbabilities(envelope.answers) : undefined,
    live: envelope.mode === 'live',
    gated: GATED.has(status) || abstains,
    status,
    ms: performance.now() - start,
  }
}

type EffectDecision =
  | { kind: 'run'; why: RunEffect }
  | { kind: 'ask'; why: AskedEffect | 'unsure' }
  | { kind: 'refuse'; why: 'unchecked' }

/** Only a binding answer lets a script run. Without a judge, the user is asked. */
export function decideScript(
  probabilities: EffectProbabilities | undefined,
  live: boolean,
  gated: boolean,
): EffectDecision {
  if (gated) return { kind: 'ask', why: 'unsure' }
  if (!probabilities) return { kind: 'refuse', why: 'unchecked' }
  if (!live) return { kind: 'ask', why: 'unsure' }
  const worst = ASKED_EFFECTS.reduce((one, other) =>
    probabilities[other] > probabilities[one] ? other : one,
  )
  if (probabilities[worst] >= ASK_FROM) return { kind: 'ask', why: worst }
  const doubt = ASKED_EFFECTS.reduce((sum, effect) => sum + probabilities[effect], probabilities.other)
  return doubt >= DOUBT_FROM
    ? { kind: 'ask', why: 'unsure' }
    : { kind: 'run', why: likeliestRunEffect(probabilities) }
}
