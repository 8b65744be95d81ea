/*
 * Takes a battery and its input through the gates, the judge and the reports, and returns one
 * envelope. Each run has its own mutable record: the stages write questions, answers and counters
 * into it, and the finishing step reads them to build the envelope. The kept answers are the state
 * that runs of one client share. Failures become statuses on the way, and a status other than `ok`
 * makes each verdict abstain.
 */
import {
  type Battery,
  isBattery,
  type RunVerdict,
  type VerdictEnvelope,
  type VerdictStatus,
} from '../../../../shared/safety/run-verdict.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'
import type { RunContext } from '../dataset/diagnostic.ts'
import { validateVerdictInput } from '../input.ts'
import { buildVerdictQuestions } from '../questions/batteries.ts'
import type { VerdictQuestion } from '../questions/question.ts'
import { headOf, JUDGE_MODEL_PIN } from '../questions/registry.ts'
import type { VerdictReadiness } from '../readiness/readiness.ts'
import { DEFAULT_CALIBRATION_PLATFORM } from '../release/calibration.ts'
import { STATE_BUDGET } from '../states/budget.ts'
import type { JudgeTransport } from '../transports/transport.ts'
import { createKeptAnswers } from './kept-answers.ts'
import { normalizeVerdict } from './normalize.ts'
import { type ReportHooks, reportRun } from './report.ts'
import { invokeBattery, type Run, type RunDeps } from './run.ts'

export interface VerdictsClientConfig
  extends ReportHooks,
    Pick<RunDeps, 'tuning' | 'narrowK' | 'imageBatteries'> {
  readiness: VerdictReadiness
  hosted?: JudgeTransport
  /** Ids or heads of questions that are not asked. */
  disabledQuestions: readonly string[]
  now?(): number
}

export type VerdictsClient = ReturnType<typeof createVerdictsClient>

/** Puts batteries of questions to the hosted judge. A run never rejects: every failure abstains. */
export function createVerdictsClient(config: VerdictsClientConfig) {
  const { readiness, hosted, disabledQuestions, now = () => performance.now() } = config
  const { platform = DEFAULT_CALIBRATION_PLATFORM, liveBatteries } = readiness
  const kept = createKeptAnswers(now)
  const isDisabled = ({ id }: VerdictQuestion) =>
    [id, headOf(id)].some((name) => disabledQuestions.includes(name))

  /** Why nothing of this battery may be sent, if so. */
  function gateOf(battery: Battery): VerdictStatus | undefined {
    // The order decides which reason is reported when several apply: a client that is turned off
    // says `disabled` even if it also has no transport.
    if (!readiness.enabled) return 'disabled'
    if (!hosted) return 'not_configured'
    if (!readiness.termsRecorded) return 'privacy_gate'
    return readiness.calibratedBatteries.includes(battery) ? undefined : 'calibration_gate'
  }

  async function statusOf(run: Run, isValid: boolean): Promise<VerdictStatus> {
    const gate = gateOf(run.battery)
    // A closed gate outranks bad input, so the caller learns that the battery could not have been
    // asked anyway.
    if (!isValid) return gate ?? 'invalid_input'
    try {
      // Built even when a gate is closed, so that the envelope can hold an abstaining verdict for
      // each question instead of an empty list.
      run.questions = buildVerdictQuestions(run.battery, run.input, config.tuning)
      // The `await` has to stay inside the `try`: returning the bare promise would let a rejection
      // pass the `catch` and reach the caller.
      return gate ?? (await invokeBattery(run, { ...config, transport: hosted!, kept, isDisabled, now }))
    } catch (error) {
      return messageOf(error) === STATE_BUDGET ? 'state_budget' : 'invalid_input'
    }
  }

  function finish(run: Run, status: VerdictStatus, ms: number): VerdictEnvelope {
    const { battery, mode, input, inputTokens, transportDetail } = run
    const verdicts = run.questions.map((question) => {
      // A question that was disabled, or not reached before a failure, has no answer here.
      // Normalizing `undefined` gives it an abstaining verdict.
      const verdict = run.answers[question.id] ?? normalizeVerdict(question, undefined, ms, input)
      // Only the band is lowered. A stale or half-finished run keeps its choices and probabilities
      // for the reports.
      return status === 'ok' ? verdict : { ...verdict, band: 'abstain' as const }
    })
    // `memoHit` needs at least one stage from memory and none on the wire: one of each gives
    // false. An answer carried over a rate limit counts as memory, although the judge was called.
    const envelope: VerdictEnvelope = {
      battery,
      mode,
      status,
      ms,
      memoHit: run.memoStages > 0 && run.wireStages === 0,
      answers: Object.fromEntries(verdicts.map((verdict) => [verdict.id, verdict])),
      modelPin: JUDGE_MODEL_PIN,
      inputTokens,
      observationSeq: input.observed.observationSeq,
      ...(transportDetail && { transportDetail }),
    }
    const gate: RunContext['gate'] = readiness.calibratedElsewhere?.includes(battery)
      ? 'platform'
      : 'uncalibrated'
    try {
      reportRun(envelope, run, { platform, gate }, config)
    } catch {
      // A failing report must not change a verdict.
    }
    return envelope
  }

  const run: RunVerdict = async (battery, input, options = {}) => {
    // A page chose the name, so it is not logged.
    if (!isBattery(battery)) {
      const refused = { status: 'invalid_input', mode: 'shadow', ms: 0, memoHit: false } as const
      return { battery: 'unknown', ...refused, answers: {}, modelPin: JUDGE_MODEL_PIN }
    }
    const startedAt = now()
    const isValid = validateVerdictInput(battery, input)
    // Input that failed validation is replaced by an empty observation, so nothing later reads its
    // fields. For the mode, the caller's option comes first. A battery missing from an existing
    // live list is then `shadow`, and without such a list the general mode applies.
    const started: Run = {
      battery,
      input: isValid ? input : { observed: {} },
      options,
      mode: options.mode ?? (liveBatteries?.includes(battery) === false ? 'shadow' : readiness.mode),
      questions: [],
      answers: {},
      stages: 1,
      memoStages: 0,
      wireStages: 0,
    }
    const status = await statusOf(started, isValid)
    return finish(started, status, now() - startedAt)
  }

  // `canAsk` looks at the gates only. A run may still fail on its input, its state or the call.
  return { run, canAsk: (battery: Battery) => gateOf(battery) === undefined }
}
