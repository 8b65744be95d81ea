/*
 * Hands the user's reply about unsaved changes to the apps that are waiting for it, as one close
 * step for each app. The pending closings decide whether this start applies at all; the followed
 * asks then decide whether the planner goes on afterwards. The plan runs as a normal turn.
 */
import { emptyInterpretation, wirePlan, wireStep } from '../../../../shared/loop/plan/wire-plan.ts'
import type { ThreadEntry } from '../../../../shared/loop/situation.ts'
import { ordersWorkspace } from '../../loop/policy/routes.ts'
import type { FastStart } from '../../loop/turn/ask.ts'
import { followedAsks } from '../../situation/completed-ask.ts'
import type { AppClosing } from '../../tools/open/close-target.ts'
import { saveChoiceOf } from '../../tools/open/save-reply.ts'
import { planShortcut } from './fast-turn.ts'

/** Whether the question about unsaved changes kept a part of the ask from being done. */
const wasCutShort = ({ steps, unfinished }: ThreadEntry): boolean =>
  !!unfinished || steps.some((step) => step.state === 'skipped' || ordersWorkspace(step))

/** Gives an app the user's answer about its unsaved changes. No model chooses whether they are lost. */
export const saveReplyStart =
  ({ takeReply }: Pick<AppClosing, 'takeReply'>): FastStart =>
  async (ask) => {
    const { input, situation, state } = ask
    // An empty list means that the reply belongs to no waiting app, and the ask goes on as usual.
    const closings = takeReply(input)
    if (closings.length === 0) return undefined
    const steps = closings.map(({ app, mode }, at) =>
      wireStep({
        id: `close${at + 1}`,
        tool: 'open',
        target: app,
        input: JSON.stringify({ close: mode }),
        effect: 'change',
      }),
    )
    // Looks at the followed asks in the thread, not just the last, because several apps may have
    // asked in turn since the ask itself.
    const followed = followedAsks(input.follows, situation.thread)
    const isCancelled = saveChoiceOf(input.said) === 'cancel'
    const wire = wirePlan({
      reading: 'the answer about unsaved changes',
      interpretation: emptyInterpretation('do', 'result'),
      steps,
      next: followed.some(wasCutShort) && !isCancelled ? 'continue' : 'done',
    })
    // `ms` is 0 because no model was waited for.
    const run = planShortcut(ask, wire, state.turnsUsed, { lane: 'save_reply', ms: 0 })
    if (run) state.turnsUsed++
    return run?.()
  }
