/*
 * Reduces the record of one ask to counts, codes and short labels for analytics. Tools, states,
 * statuses and the model name are matched against fixed lists or a pattern before they are copied,
 * and unmatched values are dropped or replaced by a neutral word. The mode and the channels are
 * derived by joining the planned steps of the turns with the steps that were logged.
 */
import { channelOf } from '../../../../shared/loop/plan/loop-plan.ts'
import { CHANNELS, type Channel, isOneOf, LOOP_TOOL_NAMES } from '../../../../shared/loop/plan/vocabulary.ts'
import { ASK_ID_RE } from '../../../../shared/loop/request.ts'
import { SITUATION_PARTS } from '../../../../shared/loop/situation.ts'
import { isActingTool, STEP_STATES } from '../../../../shared/loop/steps.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import type { AskRecord } from './ask-record.ts'

const STATUSES = ['done', 'needs_user', 'failed', 'stopped', 'budget', 'running']
const DONE_BASES = ['verified', 'unverified', 'answer']
const REPORTED_KINDS = ['ack', 'step', 'question', 'fail', 'decline']
/**
 * No spaces are allowed and the length ends at 64, so a sentence in the model field cannot match.
 */
const MODEL_RE = /^[\w.:/-]{1,64}$/
/**
 * Limits only the list of codes. With ten refusals, `plans_refused` is still 10 while
 * `plan_refusals` holds the first eight.
 */
const REFUSAL_CODES_MAX = 8

type AskMode = 'do' | 'show_how' | 'answer' | 'clarify' | 'none'

/** One ask for product analytics. Every text is from a fixed list or pattern, so none is the user's. */
export type AskTelemetry = {
  ask_id: string
  via: string
  status: string
  done_basis: string
  turns: number
  ms: number
  tools: string[]
  step_states: Record<string, number>
  checks_passed: number
  checks_failed: number
  checks_unread: number
  reused: number
  launched: number
  inputs_ok: string[]
  inputs_missing: string[]
  spoken_kinds: string[]
  model?: string
  mode: AskMode
  step_channels: Channel[]
  first_output_ms?: number
  planner_version?: string
  planner_prompt_hash?: string
  plans_refused?: number
  plan_refusals?: string[]
} & Partial<Record<`verified_${Channel}`, number>>

/**
 * Tool names can come from a plan, so unknown ones are left out of the tools, the mode and the
 * channels.
 */
const isTool = (tool: string) => isOneOf(LOOP_TOOL_NAMES, tool)

/** The detail after a refusal's code may quote the plan. */
const refusalCode = (refusal: string): string => /^[a-z_]{1,40}(?=:|$)/.exec(refusal)?.[0] ?? 'other'

function tally(keys: readonly string[]): Record<string, number> {
  const counts: Record<string, number> = {}
  for (const key of keys) counts[key] = (counts[key] ?? 0) + 1
  return counts
}

/**
 * Looks at planned steps as well as logged ones, so an ask that was stopped before its first step
 * still gets the mode it was heading for. The order of the tests is the precedence: one acting
 * tool makes it "do" even beside a guide. The guide is excluded from the first test so that it can
 * reach "show_how". Without a known tool, only the status tells "clarify" from "none".
 */
function modeOf({ turns, steps, outcome }: AskRecord): AskMode {
  const planned = turns.flatMap((turn) => turn.steps)
  const tools = [...planned, ...steps.map(({ result }) => result)].map(({ tool }) => tool).filter(isTool)
  if (tools.some((tool) => tool !== 'guide' && isActingTool(tool))) return 'do'
  if (tools.includes('guide')) return 'show_how'
  if (tools.length > 0) return 'answer'
  return outcome.status === 'needs_user' ? 'clarify' : 'none'
}

/**
 * Gives one item for each logged step with a known tool, so a channel may repeat.
 */
function stepChannels({ turns, steps }: AskRecord): { channel: Channel; verified: boolean }[] {
  return steps.flatMap(({ turn, result: { id, tool, state } }) => {
    if (!isTool(tool)) return []
    // Step ids are looked up within the step's own turn, and the last record of that turn wins. If
    // the plan stated no valid channel, it is worked out from the tool alone, with an empty input.
    const stated = turns.findLast((each) => each.turn === turn)?.steps.find((step) => step.id === id)?.channel
    const channel = isOneOf(CHANNELS, stated) ? stated : channelOf({ tool, input: {} })
    return { channel, verified: state === 'verified' }
  })
}

export function telemetryOf(record: AskRecord): AskTelemetry {
  const { outcome, spoken, turns, refusals = [] } = record
  const results = record.steps.map(({ result }) => result)
  const passes = results.flatMap(({ checks }) => checks.map(({ pass }) => pass))
  const parts = record.inputs.filter(({ part }) => isOneOf(SITUATION_PARTS, part))
  const channels = stepChannels(record)
  // With nothing spoken, `Math.min()` gives Infinity, which is why the length is tested before
  // this value is used. A negative value, from a line stamped before the start, is left out too.
  const firstOutputMs = Math.min(...spoken.map(({ at }) => at)) - record.started_at
  const stamp = turns.findLast(({ planner }) => planner)?.planner
  return {
    ask_id: ASK_ID_RE.test(record.ask_id) ? record.ask_id : 'invalid',
    via: record.via === 'typed' ? 'typed' : 'voice',
    status: STATUSES.includes(outcome.status) ? outcome.status : 'unknown',
    done_basis: DONE_BASES.includes(outcome.done_basis) ? outcome.done_basis : 'none',
    turns: outcome.turns,
    ms: outcome.ms,
    tools: [...new Set(results.map(({ tool }) => tool).filter(isTool))],
    step_states: tally(results.map(({ state }) => state).filter((state) => STEP_STATES.includes(state))),
    checks_passed: passes.filter((pass) => pass === true).length,
    checks_failed: passes.filter((pass) => pass === false).length,
    checks_unread: passes.filter((pass) => typeof pass !== 'boolean').length,
    reused: results.filter(({ reused }) => reused === true).length,
    launched: results.filter(({ reused }) => reused === false).length,
    inputs_ok: parts.filter(({ ok }) => ok).map(({ part }) => part),
    inputs_missing: parts.filter(({ ok }) => !ok).map(({ part }) => part),
    spoken_kinds: spoken.map(({ kind }) => kind).filter((kind) => REPORTED_KINDS.includes(kind)),
    ...presentFields({ model: turns.findLast(({ model = '' }) => MODEL_RE.test(model))?.model }),
    mode: modeOf(record),
    step_channels: channels.map(({ channel }) => channel),
    ...tally(channels.filter(({ verified }) => verified).map(({ channel }) => `verified_${channel}`)),
    ...presentFields({
      first_output_ms: spoken.length > 0 && firstOutputMs >= 0 && firstOutputMs,
      planner_version: stamp?.version,
      planner_prompt_hash: stamp?.prompt_hash,
      plans_refused: refusals.length || undefined,
      plan_refusals: refusals.slice(0, REFUSAL_CODES_MAX).map(refusalCode),
    }),
  }
}
