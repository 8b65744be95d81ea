/*
 * Checks that each worked example shown to the planner is itself a plan that the application would
 * accept. An example passes through the same serializer that the prompt uses, then the plan
 * schema, the plan parser and finally the input schema of each tool it calls. A change to any of
 * these that makes an example stale fails here, before the model can learn the wrong form from it.
 */
import { expect, it } from 'vitest'
import { parseWirePlan } from '../../src/shared/loop/plan/parse-wire-plan.ts'
import { PLANNER_TOOLS } from '../../src/shared/loop/plan/tools/table.ts'
import { LOOP_TOOL_NAMES } from '../../src/shared/loop/plan/vocabulary.ts'
import { planSchema } from '../planner/plan-schema.ts'
import { PLANNER_EXAMPLES } from './planner-examples.ts'
import { shownPlan } from './planner-tools.ts'

// Runs one test per example, with `$ask` in the title filled from the example's own field, so a
// failure names the example that broke.
it.each(PLANNER_EXAMPLES)(
  'shows a plan that the schema and the parser accept for "$ask"',
  ({ given, plan }) => {
    // Goes through `shownPlan` and back instead of using `plan` directly, because the text in the
    // prompt differs from the object: `then` is gone, and a missing `content_ref` or `learn` has
    // become "" or [].
    const shown = JSON.parse(shownPlan(plan))
    // Parsing alone would not notice a schema that drops unknown members or fills in defaults.
    // Equality with the input shows that the example has exactly the members the model is asked to
    // write.
    expect(planSchema(LOOP_TOOL_NAMES).parse(shown)).toEqual(shown)

    // Takes the known handles from the prose, so an example may refer only to handles that its
    // `given` mentions: "Tab t2 shows the team calendar." yields ["t2"]. A global `match` returns
    // null when there is none, hence the fallback to an empty list.
    const situationIds = given.match(/\b[wts]\d+\b/g) ?? []
    // Sets up the first turn of a fresh ask: with no prior steps, artifacts, focus or plans, an
    // example has to stand on its `given` alone.
    const parsed = parseWirePlan(shown, {
      tools: LOOP_TOOL_NAMES,
      priorStepIds: [],
      artifactIds: [],
      turn: 1,
      situationIds,
      focusIds: [],
      priorPlans: [],
    })
    // Puts the parser's own reason into the failure message, and narrows the result so that
    // `parsed.plan` can be read below.
    if (!parsed.ok) throw new Error(parsed.reason)
    // Compares the number of referents so that one lost in parsing is noticed even though the plan
    // as a whole was accepted. The `!` holds because every example sets an interpretation; a
    // parsed plan without one gives undefined here and fails.
    expect(parsed.plan.interpretation?.referents).toHaveLength(plan.interpretation!.referents.length)
    // Walks the parsed steps, not the written ones. The example that asks which Sam is meant has
    // no steps, so it ends here with nothing more to check.
    for (const { tool, input, effect, say } of parsed.plan.steps) {
      // In the written plan `input` is JSON text, so the members inside it are checked here,
      // against the schema of the tool that the step names. Equality again rules out members that
      // the tool would drop or fill in.
      expect(PLANNER_TOOLS[tool].input.parse(input)).toEqual(input)
      // Without it the report does not name the change.
      if (effect !== 'read') expect(say).toBeTruthy()
    }
  },
)
