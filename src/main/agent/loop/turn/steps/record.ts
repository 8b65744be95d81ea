/*
 * Turns a finished step into the traces it leaves in the ask. The details come from the result and
 * from the receipt stored under the step's id, so the receipt has to be in the ask's state first.
 * Steps that never ran are logged too, but give no links.
 */
import type { LoopStep } from '../../../../../shared/loop/plan/loop-plan.ts'
import { READ_TOOLS } from '../../../../../shared/loop/steps.ts'
import { textOr } from '../../../../../shared/util/json.ts'
import { commentsAbove } from '../../../../documents/comments.ts'
import { boundInput, boundStepTrace, oldGateEntry } from '../../action-log/bounded-trace.ts'
import type { Ask } from '../ask.ts'
import { didRun, type Ran } from './ran.ts'

const SENT_LOG_MAX = 2000
/** A later ask is shown only the first 2,000 bytes of an output, in which the text has to begin. */
const COMMENTS_LOG_MAX = 1000

function gatherLinks({ situation, input, state, artifacts }: Ask, step: LoopStep, ran: Ran): void {
  const tab = situation.tabs.find(({ id }) => id === (ran.target ?? step.target))
  const did = [step.tool, step.action, tab && `in ${tab.title} (tab)`].filter(Boolean).join(' ')
  const landed = textOr(state.receipts.get(step.id)?.data?.url, undefined)
  // Only a change has its output searched for links. Those that merely stand in a text that was
  // read are not taken from the output.
  const out = step.effect === 'change' ? ran.result.out : undefined
  artifacts.gatherLinks(
    [landed, step.text, step.target, ran.target, JSON.stringify(step.input), tab?.url, out],
    `${did}; asked: ${input.said.slice(0, 80)}`,
  )
}

/** Writes a finished step to the progress meter, the ask's links and the action log. */
export function recordStep(ask: Ask, planned: LoopStep, ran: Ran, turn: number, via?: string): void {
  const { result, shots } = ran
  const step = ran.resolved ?? planned
  const data = ask.state.receipts.get(step.id)?.data
  const actedOn = ran.target ?? step.target
  // Missing parts stay empty and keep their place: a look at Notes without action or text gives
  // `look||Notes|`.
  ask.meter.step(result, [step.tool, step.action, actedOn, step.text].join('|'), READ_TOOLS)
  if (didRun(result)) gatherLinks(ask, step, ran)

  const trace = boundStepTrace(data?.trace)
  for (const { site, verdict, why } of trace?.gates ?? []) {
    ask.log(oldGateEntry({ askId: ask.input.ask_id, at: ask.deps.now(), site, verdict, why, step: step.id }))
  }
  // A session is logged under its path unless it failed. An empty path is falsy and falls back to
  // what the step acted on.
  const target = (step.tool === 'session' && result.state !== 'failed' && textOr(data?.path, '')) || actedOn
  // False for a read and empty for blank text, and in both cases the entry below gets no `sent`
  // field.
  const sent = step.effect !== 'read' && step.text?.trim().slice(0, SENT_LOG_MAX)
  const input = boundInput(step.input)
  const comments = commentsAbove(data?.part?.comments, COMMENTS_LOG_MAX)
  ask.log({
    t: 'step',
    turn,
    effect: step.effect,
    // A copy, because the last read of the checks may still change the result.
    result: { ...result, ...(comments && { out: comments + result.out }) },
    ...(step.action && { action: step.action }),
    ...(target && { target }),
    ...(sent && { sent }),
    ...(data?.moved && { moved: data.moved }),
    ...(input && { input }),
    ...(trace && { trace }),
    ...(shots && { shots }),
    ...(via && { via }),
  })
}
