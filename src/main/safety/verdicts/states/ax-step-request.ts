import type { VerdictMode } from '../../../../shared/safety/run-verdict.ts'
import type { JsonObject } from '../../../../shared/util/json.ts'
import type { ObservedRow, VerdictInput } from '../input.ts'
import { buildContainerQuestion } from '../questions/ax-step.ts'
import { buildVerdictQuestions } from '../questions/batteries.ts'
import { tuned, type VerdictQuestion } from '../questions/question.ts'
import type { QuestionTuning } from '../questions/registry.ts'
import { STATE_BUDGET, verdictStateFits } from './budget.ts'
import { groupRowsForTwoStage, MAX_TARGET_ROWS } from './container-groups.ts'
import { type DegradeLevel, degradeLevelsFor, degradeRow, degradesRows, shedContext } from './degrade.ts'
import { axStepState, scrubInput } from './observed.ts'

/** One call of the judge. */
export interface Stage {
  state: JsonObject
  questions: VerdictQuestion[]
  /** What was dropped to make the state fit. */
  degraded?: DegradeLevel['drop']
  /** Only in a container stage: returns the input of the second stage for the chosen container. */
  narrow?(container: string): VerdictInput | undefined
}

const fits = (state: JsonObject) => verdictStateFits('ax-step', state)

function containerStage(safe: VerdictInput, level: DegradeLevel, tuning: QuestionTuning): Stage | undefined {
  const base = shedContext(safe, level)
  const { elements = [], ...screen } = base.observed
  const inputFor = (container: string, rows: ObservedRow[]) => ({
    ...base,
    observed: { ...screen, container, elements: rows },
  })
  const rowsFit = (rows: ObservedRow[]) => fits(axStepState(inputFor('group', rows)))
  const degraded = elements.map((row) => degradeRow(row, level))
  const groups = groupRowsForTwoStage(degraded, MAX_TARGET_ROWS, rowsFit)
  if (groups.length === 0 || groups.length > MAX_TARGET_ROWS) return undefined
  // Under its real name, which can be longer than the one that it was grouped with.
  if (!groups.every(({ name, rows }) => fits(axStepState(inputFor(name, rows))))) return undefined

  const state = axStepState({ ...base, observed: { ...screen, containers: groups.map(({ name }) => name) } })
  delete state.candidateText
  delete state.keys
  if (!fits(state)) return undefined
  return {
    state,
    questions: [tuned(buildContainerQuestion(groups), tuning)],
    degraded: level.drop,
    narrow(container) {
      const group = groups.find(({ name }) => name === container)
      return group && inputFor(container, group.rows)
    },
  }
}

/**
 * Fits a screen into one stage, or else into a stage that first chooses a container. Loses as little as it
 * can, and throws "state-budget" when nothing fits.
 */
export function buildAxStepRequest(input: VerdictInput, mode: VerdictMode, tuning: QuestionTuning): Stage {
  const safe = scrubInput(input, mode)
  const levels = degradeLevelsFor(safe)
  if ((safe.observed.elements?.length ?? 0) <= MAX_TARGET_ROWS) {
    for (const level of levels.filter((each) => !degradesRows(each))) {
      const state = axStepState(shedContext(safe, level))
      if (fits(state))
        return { state, questions: buildVerdictQuestions('ax-step', safe, tuning), degraded: level.drop }
    }
  }
  for (const level of levels) {
    const stage = containerStage(safe, level, tuning)
    if (stage) return stage
  }
  throw new Error(STATE_BUDGET)
}
