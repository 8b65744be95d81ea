/*
 * Builds the answer tool on live services: outflow checks decide what it may open or offer, and
 * the action log supplies its reads. What it draws or shows leaves as an event under the ask's id.
 */
import { writeClipboardForUser } from '../../../desktop/input/user-copy.ts'
import type { Outflows } from '../../../safety/outflow/outflows.ts'
import type { ActionLog } from '../../loop/action-log/action-log.ts'
import type { LoopBridge } from '../../loop/confirm/bridge.ts'
import type { LoopTool } from '../../loop/tool-contract.ts'
import { answerTool } from '../../tools/answer/answer-tool.ts'
import { createAnswerReads } from '../../tools/answer/log-reads.ts'
import type { AgentDeps } from '../agent-deps.ts'

interface AnswerParts {
  log: ActionLog
  outflows: Outflows
  emit: LoopBridge['emit']
}

/** The answer tool, connected to the character page and the clipboard. */
export function liveAnswerTool(
  { platform, accessibility }: Pick<AgentDeps, 'platform' | 'accessibility'>,
  { log, outflows, emit }: AnswerParts,
): LoopTool {
  return answerTool({
    // A result from check counts as an objection, so the address may be opened only when there is
    // none.
    mayOpen: async (askId, address) => !(await outflows.of(askId).check({ to: 'address', address })),
    mayOffer: async (askId, offer) =>
      !(await outflows.of(askId).check({ to: 'service', name: '', text: offer.ask })),
    drawing: {
      frontWindow: accessibility.frontWindowRect,
      draw: (ask_id, beats) => emit({ ask_id, kind: 'explanation', beats }),
    },
    ...createAnswerReads(log),
    // Only the ok flag is passed on, so the tool learns whether the copy worked, not why it
    // failed.
    copy: async (text) => (await writeClipboardForUser(text, platform.clipboard)).ok,
    // Without extras the key is left out, not sent as undefined.
    show: (ask_id, step, artifact, text, extras) =>
      emit({ ask_id, kind: 'answer', step, artifact, text, ...(extras && { extras }) }),
  })
}
