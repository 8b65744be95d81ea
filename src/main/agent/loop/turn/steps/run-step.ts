/*
 * Takes one planned step to a record of what became of it. Its references are filled in first,
 * because the later stages have to judge the real text and effect; then come the waits, the tool's
 * precheck, the safety gate, the private text check and the tool itself. Each stage can end the
 * run with a record of its own. Receipts and outputs go into the ask's state, where the checks and
 * the references of later steps find them.
 */
import { contentTextOf, withContentText } from '../../../../../shared/loop/plan/content-text.ts'
import type { PlanInterpretation } from '../../../../../shared/loop/plan/interpretation.ts'
import type { LoopStep } from '../../../../../shared/loop/plan/loop-plan.ts'
import { referenceTo, resolveRefs, resolveRefsDeep } from '../../../../../shared/loop/plan/references.ts'
import type { CheckSpec } from '../../../../../shared/loop/plan/wire-plan.ts'
import type { StepResult } from '../../../../../shared/loop/steps.ts'
import { HIDDEN_SECRET } from '../../../../../shared/redaction/scrub/screen.ts'
import { asObject, textOr } from '../../../../../shared/util/json.ts'
import { reportError } from '../../../../logging/error-reports.ts'
import { withoutOrder } from '../../plan/ordered-by-user.ts'
import { relayEffect } from '../../plan/relay-effect.ts'
import { stepRecord } from '../../plan/step-record.ts'
import { readByStep, writtenByStep } from '../../private-text/step-texts.ts'
import type { LoopTool, ToolReceipt, ToolRunContext } from '../../tool-contract.ts'
import type { Ask } from '../ask.ts'
import { ABORTED, unlessAborted } from '../stops.ts'
import {
  createStepQuestions,
  holdStep,
  isClarifyingStep,
  markModifying,
  NEEDS_CONFIRM,
  NO_ANSWER,
  type StepQuestions,
} from './approval.ts'
import { awaitConditions, checkStep } from './checks.ts'
import { holdPrivateText } from './private-text.ts'
import { cancelled, MISSING_REF, notRun, type Ran } from './ran.ts'
import { holdUnordered } from './unordered-acts.ts'

/** How long a tool may take to return its own receipt after the hard stop. */
const STOP_GRACE_MS = 500
/** The errors with which a tool refuses a step, as opposed to failing at it. */
const REFUSALS = ['needs_user', NEEDS_CONFIRM, 'not_allowed', 'blocked', 'gate_denied', 'awaiting_choice']

/**
 * The output of a step wins over a saved artifact with the same id. The first reference without a
 * text ends the work, and the caller then fails the step before its tool is called.
 */
function resolveNow({ state, artifacts }: Ask, step: LoopStep): { step: LoopStep } | { missing: string } {
  const lookUp = (id: string) => state.outs.get(id) ?? artifacts.texts.get(id)
  const texts = resolveRefsDeep({ text: step.text, target: step.target }, lookUp)
  if (!texts.ok) return texts
  const input = resolveRefsDeep(step.input, lookUp)
  if (!input.ok) return input
  const content = resolveRefs(contentTextOf(step, state.interp), lookUp)
  if (!content.ok) return content
  // The content text is kept in the interpretation and not in the step, so it is written back
  // there. This waits until everything has resolved, and a missing output therefore leaves the
  // interpretation unchanged.
  if (state.interp) state.interp = withContentText(state.interp, step, content.text)
  // A check that quotes an unknown output, such as the step's own, keeps its reference and counts as unread.
  const filled = (check: CheckSpec): CheckSpec => {
    const known = resolveRefsDeep(check, lookUp)
    // An output may end in a line break, which would become part of the target: `notes.txt\n` is
    // checked as `notes.txt`.
    return known.ok ? { ...known.value, target: known.value.target.trim() } : check
  }
  return {
    step: {
      ...step,
      ...texts.value,
      input: input.value,
      wait_for: step.wait_for.map(filled),
      done_when: step.done_when.map(filled),
    },
  }
}

/** Why the step can't have an output that it quotes: the text ends before its document does. */
function quotedPart({ state }: Ask, step: LoopStep): string | undefined {
  if (step.effect === 'read') return undefined
  // Searches the planned step for the reference itself, because a filled text no longer shows
  // which output it came from.
  const quotes = JSON.stringify([step.text, step.input, contentTextOf(step, state.interp)])
  for (const [id, { data }] of state.receipts)
    if (data?.part?.next && quotes.includes(referenceTo(id)))
      return `nothing was done: the output of ${id} ends before ${data.part.unit} ${data.part.next} of a longer document, so it would be written without its rest`
  return undefined
}

const HIDDEN_TEXT = `nothing was done: ${HIDDEN_SECRET} stands for words that you may not read, and a step that contains it would write it over them. Change only what stands around them, or leave the text as it is and say why. Leave a gap, and say so, only in a text that replaces nothing`

/** Whether the step would write the mark of a hidden secret, which the ask does not itself contain. */
function writesHiddenSecret({ input, state }: Ask, step: LoopStep): boolean {
  if (step.tool === 'answer' || step.tool === 'guide' || input.said.includes(HIDDEN_SECRET)) return false
  return [writtenByStep(step), contentTextOf(step, state.interp)].some((text) => text.includes(HIDDEN_SECRET))
}

/**
 * Gives a receipt for every outcome: a tool that throws or returns no object counts as
 * `tool_error`, so `execute` needs no error handling of its own.
 */
async function callTool({ deps, stops }: Ask, tool: LoopTool, context: ToolRunContext): Promise<ToolReceipt> {
  const call = async (): Promise<ToolReceipt> => {
    try {
      const receipt = await tool.run(context)
      return asObject(receipt) ? receipt : { ok: false, error: 'tool_error' }
    } catch (error) {
      // An exception after the soft stop is taken for the tool's way of stopping, so it is not
      // reported as an error.
      if (context.signal.aborted) return { ok: false, error: 'cancelled' }
      reportError(error, { where: 'loop.tool', data: { tool: context.step.tool } })
      return { ok: false, error: 'tool_error' }
    }
  }
  const running = call()
  const receipt = await unlessAborted(running, stops.hard)
  if (receipt !== ABORTED) return receipt
  // A tool that finishes within the grace time still has its own receipt recorded, which tells
  // what it did. When the sleep wins, the race yields no value and the step counts as cancelled.
  return (await Promise.race([running, deps.sleep(STOP_GRACE_MS)])) ?? { ok: false, error: 'cancelled' }
}

/**
 * The order decides which reason counts. A stop outranks the user's answers, and an answer
 * outranks the tool's error: after a no, a receipt with `blocked` becomes `declined`. Without
 * either, `not_allowed` gives `blocked`, and an error outside the list gives `failed`.
 */
function failureOf(
  { error = 'tool_error' }: ToolReceipt,
  { answers }: StepQuestions,
  stopped: boolean,
): Pick<StepResult, 'state' | 'error'> {
  if (stopped) return { state: 'cancelled', error }
  if (answers.has('no')) return { state: 'declined', error: 'declined' }
  if (answers.has('no_answer')) return { state: 'cancelled', error: NO_ANSWER }
  return { state: REFUSALS.includes(error) ? 'blocked' : 'failed', error }
}

/** The user's order of a send approves one, so the first step that sends takes it from the rest of the ask. */
function takeOrder({ state }: Ask, { effect }: LoopStep): PlanInterpretation | undefined {
  // With an order to send, a read gets the interpretation without the order, and the state keeps
  // it. The first send then gets the order and leaves the state without it, so a second send has
  // none.
  const given = state.interp
  if (!given?.constraints.ordered) return given
  const rest = withoutOrder(given)
  if (given.constraints.ordered !== effect) return rest
  state.interp = rest
  state.hasUsedOrder = true
  return given
}

/** Returns the step's record when it may not run, and otherwise whether the user approved it. */
async function passGate(
  ask: Ask,
  tool: LoopTool,
  step: LoopStep,
  interpretation?: PlanInterpretation,
): Promise<Ran | boolean> {
  // False means that the user was not asked, not that the step is refused. A tool with the gate
  // `self` can still ask for a card through its receipt.
  if (tool.gate !== 'loop') return false
  const { decision, why } = ask.deps.judgeStep(ask.input.ask_id, step.id, stepRecord(step, interpretation))
  if (decision === 'allow') return false
  if (decision === 'confirm') return (await holdStep(ask, step)) ?? true
  return notRun(
    step,
    'blocked',
    `gate_denied:${why}`,
    `the safety gate refused this step (${why}); nothing was done`,
  )
}

async function waitUntilReady(ask: Ask, step: LoopStep): Promise<Ran | undefined> {
  if (step.wait_for.length === 0) return undefined
  const unmet = await awaitConditions(ask, step)
  if (unmet === ABORTED) return cancelled(step)
  // Conditions that could not be read are not in the list, so a step that has only such ones runs
  // once the wait is over.
  if (unmet.length === 0) return undefined
  return { result: { ...notRun(step, 'failed', 'wait_timeout').result, checks: unmet } }
}

/**
 * Calls the tool and turns its receipt into a result. It repeats itself once at most, with
 * `confirmed` set, when a tool that gates itself wants a card and the user approves.
 */
async function execute(ask: Ask, tool: LoopTool, context: ToolRunContext): Promise<Ran> {
  const { deps, state, stops } = ask
  const { step } = context
  // Matters for the second round as well, since the ask may be stopped while the card is open.
  if (stops.soft.aborted) return cancelled(step)
  const startedAt = deps.now()
  if (step.tool !== 'answer') state.firstActAt ??= startedAt
  if (step.say) state.latestIntent = step.say
  const questions = createStepQuestions(ask, step)
  const receipt = await callTool(ask, tool, {
    ...context,
    confirm: questions.midConfirm,
    // An approval of the whole step covers the single acts within it, so these are not held again.
    holdUnordered: async (act) => (context.confirmed ? undefined : holdUnordered(ask, step, act)),
  })
  // Another tool's "needs_confirm" means that the effect was labelled too low, so a card would understate the step.
  const wantsCard = receipt.error === NEEDS_CONFIRM && tool.gate === 'self'
  // If the tool has already asked something during its run, that answer stands and no card
  // follows. The receipt of this first round is not stored.
  if (wantsCard && !context.confirmed && questions.answers.size === 0) {
    return (await holdStep(ask, step)) ?? execute(ask, tool, { ...context, confirmed: true })
  }

  const { out, reused, data } = receipt
  // Has to come before `checkStep`, whose checks read the receipts from the state.
  state.receipts.set(step.id, receipt)
  const read = readByStep(step, receipt)
  if (read) ask.outflow.read(read)
  // A failure's text is a message to the planner, which no later step may send or write.
  if (receipt.ok && out !== undefined) state.outs.set(step.id, out)
  const checked = { step, receipt, startedAt }
  const verdict = receipt.ok
    ? await checkStep(ask, checked)
    : { checks: [], ...failureOf(receipt, questions, stops.soft.aborted) }
  // `rereadSteps` looks the step up here by its id to read its checks a last time.
  if (verdict.state === 'unverified') state.unread.set(step.id, checked)
  // A tool that asks more than once can get both a yes and a no. What it pressed is kept, although
  // the step counts as declined.
  if (verdict.state === 'declined' && questions.answers.has('yes') && data?.pressed)
    state.pressedBeforeNo.push(data.pressed)

  // The time never falls below 0, even if the clock is set back meanwhile. After a card from
  // `holdStep` it is counted from the second round, without the wait for the user.
  const result: StepResult = {
    id: step.id,
    tool: step.tool,
    ms: Math.max(0, deps.now() - startedAt),
    ...verdict,
    ...(out && { out }),
    ...(reused !== undefined && { reused }),
  }
  // The first name that is not empty wins, in the order id, path, app. Without one, `recordStep`
  // falls back to the step's own target.
  const target = [data?.id, data?.path, data?.app].map((name) => textOr(name, '')).find(Boolean)
  return { result, target, shots: data?.shots }
}

/** Fills in a step's references, waits for its conditions, passes the gates, runs its tool and reads its checks. */
export async function runStep(ask: Ask, planned: LoopStep, batch: readonly string[]): Promise<Ran> {
  const { situation, state } = ask
  const tool = ask.deps.tools[planned.tool]
  if (!tool) return notRun(planned, 'failed', 'unknown_tool')
  const filled = resolveNow(ask, planned)
  if ('missing' in filled) {
    const out = `nothing was done: there is no output of ${filled.missing}. Quote a step that returned one, or write the text itself`
    // `wasTried` recognises this prefix and does not count the step as tried, so the planner may
    // repeat it.
    return notRun(planned, 'failed', `${MISSING_REF}:${filled.missing}`, out)
  }
  const part = quotedPart(ask, planned)
  if (part) return notRun(planned, 'failed', 'cut_text', part)
  if (writesHiddenSecret(ask, filled.step)) return notRun(planned, 'blocked', 'hidden_secret', HIDDEN_TEXT)
  // Worked out from the filled step, because its target may have come from a reference. The tool
  // also gets the planned effect, as `plan_effect`.
  const effect = relayEffect(filled.step, situation.sessions, state.interp, situation.windows)
  const step = { ...filled.step, effect }
  if (!isClarifyingStep(step)) markModifying(ask)

  const notReady = await waitUntilReady(ask, step)
  if (notReady) return { ...notReady, resolved: step }
  const refused = await tool.precheck?.(step, {
    ask_id: ask.input.ask_id,
    situation,
    interpretation: state.interp,
  })
  if (refused) {
    const state = REFUSALS.includes(refused.error) ? 'blocked' : 'failed'
    return { ...notRun(step, state, refused.error, refused.out), resolved: step }
  }
  // Comes after the waits and the precheck, so a step turned away by them leaves the user's order
  // to a later one.
  const interpretation = takeOrder(ask, step)
  const approval = await passGate(ask, tool, step, interpretation)
  if (typeof approval !== 'boolean') return { ...approval, resolved: step }
  ask.outflow.wrote(writtenByStep(step))
  // Follows the gate, so a step that the gate refuses opens no card about private text. A yes here
  // does not set `confirmed`, which carries the gate's approval alone.
  const held = await holdPrivateText(ask, step)
  if (held) return { ...held, resolved: step }
  const ran = await execute(ask, tool, {
    ask_id: ask.input.ask_id,
    step,
    plan_effect: planned.effect,
    situation,
    signal: ask.stops.soft,
    saveArtifact: async (artifact) => ask.artifacts.save(artifact),
    batch,
    interpretation,
    confirmed: approval,
    orders: ask.outflow.readings.orders,
    beat: ask.meter.beat,
    whileAsking: ask.confirmations.whileOpen,
    async whileAllowed(work) {
      ask.budget.pause()
      try {
        // The `await` keeps the budget paused until the work has settled. Without it, `finally`
        // would resume the budget as soon as the work had begun.
        return await work()
      } finally {
        ask.budget.resume()
      }
    },
  })
  return { ...ran, resolved: step }
}
