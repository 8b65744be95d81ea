/** The part of the planner's prompt that depends on which tools the ask offers. */
import type { PlannerTool } from '../../src/shared/loop/plan/tools/planner-tool.ts'
import { PLANNER_TOOLS } from '../../src/shared/loop/plan/tools/table.ts'
import { isOneOf, type LoopToolName } from '../../src/shared/loop/plan/vocabulary.ts'
import type { WirePlan } from '../../src/shared/loop/plan/wire-plan.ts'
import { PLANNER_EXAMPLES } from './planner-examples.ts'
import { typeText } from './type-text.ts'
import { VISUALS_PROMPT } from './visuals.ts'

/**
 * Writes one tool's section of the prompt from its entry in the tool table, so the model's
 * description and the schema that checks its input come from one place.
 */
function describeTool(name: LoopToolName): string {
  // The `PlannerTool` annotation gives all entries one common shape, so optional members can be
  // read from a tool that lacks them. `actions` defaults to an empty object because
  // `Object.entries` throws on undefined.
  const { description, target, text, actions = {}, input }: PlannerTool = PLANNER_TOOLS[name]
  // Renders the input schema as readable type text. A tool that takes no input comes out as "{}",
  // which is compared below to leave the line away.
  const inputText = typeText(input)
  // Absent parts turn into undefined, an empty string or false, and `filter(Boolean)` removes them
  // before the join. A tool with nothing but a description thus gives two lines, its heading and
  // that description, without blank lines between.
  return [
    `## ${name}`,
    description,
    ...Object.entries(actions).map(([action, about]) => `action "${action}": ${about.description}`),
    target && `target: ${target}`,
    text && `text: ${text}`,
    inputText !== '{}' && `input: ${inputText}`,
  ]
    .filter(Boolean)
    .join('\n')
}

/** Writes a plan with exactly the members that the model's schema has. */
export function shownPlan({ then: _then, ...plan }: WirePlan): string {
  // `JSON.stringify` leaves out members that are undefined, so a step without a `content_ref`
  // would be shown without that key. The empty string keeps it in sight, in the form the model has
  // to write.
  const steps = plan.steps.map((step) => ({ ...step, content_ref: step.content_ref ?? '' }))
  // `learn` gets an empty list for the same reason. `then` was already taken out in the parameter,
  // so it cannot appear in an example and tempt the model to write it.
  return JSON.stringify({ ...plan, steps, learn: plan.learn ?? [] })
}

/** The application answers plain asks about timers and reminders, so the planner sees only those that it did not understand. */
const TIMERS_PROMPT = `Timers are set, prolonged, checked and cancelled with the tools "timer_set", "timer_extend", "timers_left" and "timer_cancel" of \`service\`, when they are listed. A few things with their minutes ("rice 12 min, peas 4") ask for a timer each, with the thing as its label. "timer_extend" also tells how much time was left. Never claim that a timer or reminder was set or that none is running without their result. "reminder_set" sets a reminder: give \`text\` whatever the user will need then, such as the number of the person to call. A reminder that was added to Reminders can be changed only in that app.`

/**
 * Builds the "Tools" part that the planner's main prompt refers to by that name, for exactly the
 * tools passed in. Their order is kept in the output.
 */
export function toolsPrompt(tools: readonly LoopToolName[]): string {
  // Drops an example as soon as one of its steps needs a tool that is not offered, since it would
  // teach the model to call something it lacks. With only "open" offered, the calendar example
  // stays and the note example goes, because that one also needs "computer". `every` holds for an
  // empty list, so the question about the two Sams is shown whatever the tools are.
  const examples = PLANNER_EXAMPLES.filter(({ plan }) =>
    plan.steps.every(({ tool }) => isOneOf(tools, tool)),
  ).map(({ given, ask, plan }) => `${given} The user says: ${ask}\n${shownPlan(plan)}`)
  // Sections are parted by blank lines, with the tools before the examples that use them. The text
  // on visuals is added only when "answer" is offered, while the text on timers always stands and
  // limits itself with "when they are listed".
  return [
    '# Tools\nThese are all the tools of this ask. When it needs one that is missing, say that you cannot do that yet.',
    TIMERS_PROMPT,
    ...tools.map(describeTool),
    ...(tools.includes('answer') ? [VISUALS_PROMPT] : []),
    '# Examples',
    ...examples,
  ].join('\n\n')
}
