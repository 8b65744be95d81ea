import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import { numberOr } from '../../../shared/util/json.ts'
import type { PlanTracker } from '../manager/deps.ts'

/** Calls after which a worker has often moved on without saying so. */
const PLAN_NUDGE_CALLS = 12
/** "Step 2: …" at the start of a line, or "now I start step 2". Not "after step 2". */
const STEP_MARK =
  /^\W*(?:plan )?step (\d{1,2})\b(?!\s+(?:is|was|are|done|complete|finished))|\b(?:start|begin|mov|continu|proceed|now|next|onto?)\w*(?:\s+(?:on|with|to|plan|the|working|is))*\s+step (\d{1,2})\b/gim

/** The last step that the note says the worker begins. */
function markedStep(text: string): number | undefined {
  const [, first, second] = [...text.matchAll(STEP_MARK)].at(-1) ?? []
  return Number(first ?? second) || undefined
}

/** Follows which step of its plan a task works on. */
export function trackPlan(task: BackgroundTask, changed: () => void): PlanTracker {
  const { planSteps = [] } = task
  const name = task.id.slice(0, 8)
  let calls = 0

  /** Those before the step are done. Later ones begin again when the worker goes back. */
  function mark(number: number): void {
    calls = 0
    for (const [index, step] of planSteps.entries())
      step.status = index < number - 1 ? 'done' : index === number - 1 ? 'active' : 'pending'
    changed()
  }

  return {
    tools:
      planSteps.length > 0
        ? {
            plan_step: {
              isReadOnly: () => true,
              async run(input, { markRecorded }) {
                const number = numberOr(input.step, 0)
                if (!planSteps[number - 1])
                  throw new Error(`The plan has ${planSteps.length} steps; pass the number of one of them.`)
                // The plan on the card shows it.
                markRecorded()
                mark(number)
                return `The card shows step ${number} in progress.`
              },
            },
          }
        : {},

    nudge(made) {
      if (planSteps.length === 0) return null
      calls += made
      const at = planSteps.findIndex(({ status }) => status === 'active')
      if (calls < PLAN_NUDGE_CALLS || at < 0 || at === planSteps.length - 1) return null
      calls = 0
      return `Plan check: the user's task card shows step ${at + 1} (${planSteps[at]!.text}) in progress. If you have moved on to a later step, call plan_step with its number now; if not, carry on.`
    },

    note(text) {
      if (planSteps.length === 0) return
      const number = markedStep(text)
      console.log(
        `[jarn-plan] task ${name} note ${number ? `marks step ${number}` : `without a step mark (${text.length} chars)`}`,
      )
      if (number && planSteps[number - 1]) mark(number)
    },

    finished() {
      const active = planSteps.findIndex(({ status }) => status === 'active')
      if (active >= 0) planSteps[active]!.status = 'done'
    },
  }
}
