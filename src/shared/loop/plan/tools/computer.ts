/*
 * Describes the tool that operates an app on screen, by a skill, an app command, a list of key
 * actions or a goal in words. Controls are named by one schema and expected states by another, and
 * the action schema uses both. The order of preference among the four ways stands in the
 * description only; the input schema accepts them in any combination.
 */
import { z } from 'zod'
import { plannerTool } from './planner-tool.ts'

/**
 * Names a control both for acting on it, in `focus` and `press`, and for checking it, in `element`
 * and `no_element`.
 */
const element = z.object({
  role: z.string().optional(),
  label_has: z.string().optional(),
  value_has: z.string().optional(),
})

/**
 * Serves two purposes in an action: `until` waits for the state, while `expect` says what must
 * hold afterwards.
 */
const expectation = z.object({
  text_has: z.string().optional(),
  clipboard_has: z.string().optional(),
  focused_editable: z.boolean().optional(),
  element: element.optional(),
  no_element: element.optional(),
})

/**
 * One operation per action makes the order explicit. Replacing a town takes three entries: `focus`
 * on the field, `key` with "cmd+a", then `type` with the new name. Without the second, the old
 * text could remain beside the new one.
 */
const keysAction = z.object({
  key: z
    .string()
    .optional()
    .describe('a chord such as "cmd+n" or "return"; "backspace" deletes backwards, "delete" forwards'),
  type: z.string().optional(),
  paste: z
    .string()
    .optional()
    .describe('for long text and for line breaks: the user is asked before most presses of Return'),
  focus: element
    .optional()
    .describe(
      'where the field may already hold a text, say what becomes of it before you type: "cmd+a" replaces it, such as a town, and "cmd+down" adds at its end, such as to a message that the user has begun (begin that text with a blank or a line break). To complete the sentence at the user\'s caret, leave out `focus`, and begin the text with a blank; if the user has selected it, press "right" first, or it is replaced',
    ),
  press: element.optional(),
  wait: z.number().optional().describe('milliseconds'),
  until: expectation.optional().describe('waits for this; what has scrolled out of view counts as gone'),
  dialog_file: z.string().optional().describe('answers an open or save dialog with this path'),
  wait_download: z
    .object({ dir: z.string().optional(), ext: z.string().optional() })
    .optional()
    .describe('waits for a file in the downloads folder, and the output names its path'),
  expect: expectation.optional().describe('what must hold after this action'),
})

/**
 * A skill is written as in `notes/new`, and a skill named on the wire step itself is merged into
 * this input by the parser, where a `skill` already in the input wins. Being gated matters for
 * steps that change something: the parser then passes their target handle on when it checks the
 * interpretation.
 */
export const computer = plannerTool({
  description:
    "Operates an open app on the user's screen, after bringing the target to the front. Take the first way that fits: `skill`, when the Situation lists a skill with that verb; `command`, when `knowledge` lists an app command that does it; `do`, when you know the keys and labels; otherwise only a goal in `text`, which a slower agent works towards by looking at the screen. That agent sees nothing of the conversation.",
  target:
    'a window or tab handle, the name of an open app, or "front". An `open` step must come first when it is not open',
  text: 'the goal as one self-contained instruction, with the exact words to type and what not to do',
  input: z.object({
    skill: z.string().optional().describe('a skill id from the Situation, "/" and one of its verbs'),
    command: z.string().optional().describe('the id of an app command from `knowledge`'),
    params: z.record(z.string(), z.string()).optional().describe("the skill verb's or command's parameters"),
    do: z
      .array(keysAction)
      .optional()
      .describe(
        'actions in order; each has one operation and may add `expect`. `press` and `focus` take the first control in sight that has the label: if another one is meant, leave out `do`, and say in `text` what the right one belongs to',
      ),
    count: z
      .number()
      .optional()
      .describe(
        'for the effect "delete": how many items the step deletes, when the texts name none of them, as in "the three newest mails". One yes covers five at most',
      ),
    close_tabs: z.array(z.string()).optional().describe('tab handles to close'),
  }),
  gated: true,
})
