import { emptyInterpretation, wirePlan, wireStep } from '../../../../shared/loop/plan/wire-plan.ts'
import type { FastStart } from '../../loop/turn/ask.ts'
import type { AppClosing } from '../../tools/open/close-target.ts'
import { planShortcut } from './fast-turn.ts'

/** Gives an app the user's answer about its unsaved changes. No model chooses whether they are lost. */
export const saveReplyStart =
  ({ takeReply }: Pick<AppClosing, 'takeReply'>): FastStart =>
  async (ask) => {
    const { input, state } = ask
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
    const wire = wirePlan({
      reading: 'the answer about unsaved changes',
      interpretation: emptyInterpretation('do', 'result'),
      steps,
    })
    const run = planShortcut(ask, wire, state.turnsUsed, { lane: 'save_reply', ms: 0 })
    if (run) state.turnsUsed++
    return run?.()
  }
