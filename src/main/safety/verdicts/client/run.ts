/*
 * Asks one battery in one or two stages and records the results on the run. Each stage first looks
 * for a kept answer to the same request, then calls the judge, and falls back to an older answer
 * only under a rate limit. A second stage follows when the first had to choose a container, and it
 * asks about that container's rows. Both stages share one deadline and write into the same
 * answers.
 */
import type { JudgeRequest } from '../../../../shared/backend/protocol/judge.ts'
import type {
  Battery,
  Verdict,
  VerdictBand,
  VerdictMode,
  VerdictOptions,
  VerdictStatus,
} from '../../../../shared/safety/run-verdict.ts'
import type { VerdictInput } from '../input.ts'
import { narrowBatteryInput } from '../narrowing/narrow.ts'
import { buildVerdictQuestions } from '../questions/batteries.ts'
import { type VerdictQuestion, wireQuestions } from '../questions/question.ts'
import { JUDGE_MODEL_PIN, type QuestionTuning } from '../questions/registry.ts'
import { buildAxStepRequest, type Stage } from '../states/ax-step-request.ts'
import { buildVerdictState } from '../states/battery-states.ts'
import { validVerdictImage } from '../states/image.ts'
import type { JudgeTransport } from '../transports/transport.ts'
import { callJudge } from './call-judge.ts'
import { type KeptAnswers, keyOf } from './kept-answers.ts'
import { normalizeVerdict } from './normalize.ts'

/**
 * Within this age an identical request is answered without a call.
 */
const MEMO_MAX_AGE_MS = 5000
/**
 * Reached only after the judge has refused for its rate limit, hence the longer allowance: a
 * 10-second-old answer is served then, but not otherwise.
 */
const RATE_LIMIT_CARRY_MAX_AGE_MS = 30_000
/** For all stages together. */
const RUN_TIMEOUT_MS = 6000
/** The loop gate stops waiting for a control's verdict after three seconds. */
const CONTROL_TIMEOUT_MS = 2800

/**
 * The order is what makes the lookup below pick the weaker of two bands: for `act` and `confirm`
 * it meets `confirm` first.
 */
const BANDS_WEAKEST_FIRST: readonly VerdictBand[] = ['abstain', 'confirm', 'act']

/** One run of a battery. The stages fill in what they asked and learnt. */
export interface Run {
  battery: Battery
  input: VerdictInput
  options: VerdictOptions
  mode: VerdictMode
  questions: VerdictQuestion[]
  answers: Record<string, Verdict>
  stages: number
  memoStages: number
  wireStages: number
  degraded?: string[]
  inputTokens?: number
  transportDetail?: string
}

export interface RunDeps {
  transport: JudgeTransport
  kept: KeptAnswers
  tuning: QuestionTuning
  narrowK: number | null
  imageBatteries: readonly Battery[]
  isDisabled(question: VerdictQuestion): boolean
  now(): number
  log(line: string): void
}

function isFresh({ input, options }: Run): boolean {
  const seq = input.observed.observationSeq
  // Without a number on the input, or without a way to ask for the current one, the screen counts
  // as unchanged.
  return seq === undefined || !options.currentObservationSeq || options.currentObservationSeq() === seq
}

async function askStage(run: Run, stage: Stage, signal: AbortSignal, deps: RunDeps): Promise<VerdictStatus> {
  const { battery, input, mode } = run
  const { kept, now } = deps
  const startedAt = now()
  run.degraded = stage.degraded
  const active = stage.questions.filter((question) => !deps.isDisabled(question))
  if (active.length === 0) return 'disabled'
  // An invalid image is dropped and the question is asked without it. A valid one becomes part of
  // the request, and so of the key for kept answers.
  const image = deps.imageBatteries.includes(battery) && validVerdictImage(input.image)
  const request: JudgeRequest = {
    model: JUDGE_MODEL_PIN,
    state: stage.state,
    questions: wireQuestions(active),
    ...(image && { assets: [image] }),
  }
  const key = keyOf(battery, request)

  function take(answers: Record<string, unknown>, from: 'memoStages' | 'wireStages'): VerdictStatus {
    // Raw answers are normalized on each use, so a kept one gets the time and the observation
    // number of the present run. They are stored even when the result is `stale`.
    run[from]++
    for (const question of active)
      run.answers[question.id] = normalizeVerdict(question, answers[question.id], now() - startedAt, input)
    return isFresh(run) ? 'ok' : 'stale'
  }

  const memo = kept.find(key, MEMO_MAX_AGE_MS)
  if (memo) return take(memo.answers, 'memoStages')

  // Flattens the thresholds into names such as `target.act` and `target.confirm`, one for each
  // band of each question asked.
  const thresholds = Object.fromEntries(
    active.flatMap(({ id, bands }) => Object.entries(bands).map(([band, from]) => [`${id}.${band}`, from])),
  )
  const meta = { battery, askId: run.options.askId, mode, thresholds }
  const result = await callJudge(deps.transport, request, signal, meta)
  if (result.status === 'ok') {
    kept.keep(key, result.answers)
    // Adds up over the stages. The sum stays undefined, not zero, while no response has reported
    // its usage.
    if (result.usage) run.inputTokens = (run.inputTokens ?? 0) + result.usage.input_tokens
    return take(result.answers, 'wireStages')
  }
  const carried = result.status === 'rate_limited' && kept.find(key, RATE_LIMIT_CARRY_MAX_AGE_MS)
  if (carried) {
    deps.log(
      `[jarn-verdict-rt] battery=${battery} rate_limited → served the last answer for this screen (${Math.round(carried.ageMs)}ms old)`,
    )
    return take(carried.answers, 'memoStages')
  }
  // A failed call counts as a wire stage too, so a run whose first stage came from memory is not
  // reported as a memory hit.
  run.wireStages++
  run.transportDetail = result.detail
  return result.status
}

function firstStage({ battery, input, mode }: Run, { tuning, narrowK }: RunDeps): Stage {
  if (battery === 'ax-step')
    return buildAxStepRequest(narrowK === null ? input : narrowBatteryInput(input, narrowK), mode, tuning)
  return {
    state: buildVerdictState(battery, input, mode),
    questions: buildVerdictQuestions(battery, input, tuning),
  }
}

/** Asks the battery's one or two stages. Throws when a state cannot be built. */
export async function invokeBattery(run: Run, deps: RunDeps): Promise<VerdictStatus> {
  // Created once, before the first stage: if that takes 4000 ms, the second has 2000 ms left. The
  // control limit stays below the gate's three seconds, so the timeout can still be returned in
  // time.
  const timeout = AbortSignal.timeout(run.battery === 'control' ? CONTROL_TIMEOUT_MS : RUN_TIMEOUT_MS)
  const signal = run.options.signal ? AbortSignal.any([run.options.signal, timeout]) : timeout
  const first = firstStage(run, deps)
  // Set before the call, so that a failed stage still yields an abstaining verdict for each of its
  // questions.
  run.questions = first.questions
  const status = await askStage(run, first, signal, deps)
  if (status !== 'ok' || !first.narrow) return status

  const { choice = 'none', band = 'abstain' } = run.answers.container ?? {}
  // An uncertain container or `none` ends the run with `ok`: the judge did answer, and there are
  // no rows worth asking about.
  if (band === 'abstain' || choice === 'none') return 'ok'
  const narrowed = first.narrow(choice)
  if (!narrowed) return 'invalid_response'
  const second = buildAxStepRequest(narrowed, run.mode, deps.tuning)
  // A container that would itself need narrowing is given up, which limits a run to two stages.
  if (second.narrow) return 'state_budget'
  run.stages = 2
  run.questions = [...first.questions, ...second.questions]
  // Merged here because each stage overwrites `run.degraded`, and the first stage's entries would
  // be lost.
  const degraded = [...(first.degraded ?? []), ...(second.degraded ?? [])]
  const rowStatus = await askStage(run, { ...second, degraded }, signal, deps)
  // A row is no more certain than the container that it was chosen from.
  for (const verdict of Object.values(run.answers))
    verdict.band = BANDS_WEAKEST_FIRST.find((each) => each === band || each === verdict.band)!
  // When the rows could not be asked, this status makes the container's verdict abstain as well.
  return rowStatus
}
