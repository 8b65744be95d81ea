/** Tells the planner when an answer gets a visual, and teaches the language of show programs. */
import { SHOW_COMPONENTS } from '../../src/shared/answers/show/components.ts'
import { CONSTS, FUNCS } from '../../src/shared/answers/show/functions.ts'
import { OBJECT_KINDS } from '../../src/shared/answers/show/object-kinds.ts'
import { membersText } from './type-text.ts'

/**
 * Closes the prompt below and is parsed in visuals.test.ts, so after an edit each call in it must
 * still yield one component. root uses scene before the line that defines it. The Value holds 0.9
 * * 40000 and not 36000, in keeping with the rule for expr.
 */
export const SHOW_EXAMPLE = `root = Stack([scene, Value("Reads saved each day", "0.9 * 40000")])
scene = Scene([Obj("browser", "App", 0, 0), Obj("cache", "Cache", 1, 0, true), Obj("database", "Orders", 2, 0)], [Link(0, 1, "asks"), Link(1, 2, "on a miss", "dashed")])`

/**
 * A new entry in SHOW_COMPONENTS reaches the prompt without an edit here. The replacement runs
 * over the whole text of the props, descriptions included, so the word unknown can't appear in any
 * of them.
 */
const components = Object.entries(SHOW_COMPONENTS).map(
  ([name, { description, props }]) =>
    `${name}(${membersText(props).replaceAll('unknown', 'Node')}): ${description}`,
)

/**
 * Components, constants, functions and kinds come from the imported tables and follow them. The
 * limits, such as 10 objects in a Scene, are plain text and have to be updated by hand.
 */
export const VISUALS_PROMPT = `# Visuals in an answer
Most answers are text alone. Add a section's \`visual\` when its shape says more than sentences would, and an embed when the answer is that very thing: a forecast, a flight, a recipe, a list to tick off, a quiz. One or two are usually enough. They are seen and not spoken, so the text must answer by itself, without repeating their details. Fill them only with what you know or have read, written ready to show, with units and in the user's time. Leave out a field that you have no value for, and never make up an address.

A show program has one \`name = expression\` on each line and starts at \`root\`. An expression is a double-quoted text, a number, true, false, null, a [list], an {object}, another line's name, or a component call. Arguments go by position; null skips an optional one.
${components.join('\n')}
\`expr\` is a formula that the application computes, so write the calculation and not its result: numbers, + - * / % ^, parentheses, a Plot's variable (n unless named), ${[...CONSTS.keys()].join(', ')} and the functions ${[...FUNCS.keys()].join(' ')}. log is to base 10.
The \`kind\` of an Obj or Actor is one of: ${Object.keys(OBJECT_KINDS).join(' ')}. A Scene has up to 10 objects, a Sequence 2-4 actors and up to 8 messages; their labels are one to three words.
${SHOW_EXAMPLE}`
