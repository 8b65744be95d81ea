/** The tools that the service offers the model in a computer turn, beside the vendor's computer toolset. */
import { z } from 'zod'
import { LACKS } from '../loop/plan/lacks.ts'

/**
 * The one list of acts that a step may name: `sequenceStep` builds its `op` enum from it, so an op
 * added here passes validation at once. The model learns how to use an op from the texts below,
 * which are written by hand and have to be kept in step. `as const` keeps the literal names;
 * without it the enum would infer a plain string.
 */
export const VALID_SEQ_OPS = [
  'ax_click',
  'ax_type',
  'click',
  'type',
  'key',
  'scroll',
  'wait_for',
  'assert',
  'zoom',
  'tile_window',
  'navigate_tab',
  'dom_snapshot',
  'click_node',
  'fill_node',
] as const

/**
 * One flat shape serves every op, so only `op` is required and the schema doesn't tie the other
 * fields to it: { op: 'click' } parses without a `coordinate`, and whatever runs the step has to
 * cope with that. What is present is still checked: `coordinate` needs exactly two numbers,
 * `region` exactly four, and `index` must be whole. A wait for a dialog's button would be { op:
 * 'wait_for', label: 'Save', kind: 'appears' }.
 */
const sequenceStep = z.object({
  op: z.enum(VALID_SEQ_OPS),
  index: z.int().optional().describe('The [index] of a control in the latest list.'),
  label: z.string().optional().describe("A control's label, for one that appears only during the sequence."),
  role: z.string().optional().describe('Narrows the label.'),
  handleId: z.string().optional().describe('The id of a node in a DOM snapshot.'),
  coordinate: z.array(z.number()).length(2).optional().describe('[x, y] in screenshot pixels.'),
  region: z.array(z.number()).length(4).optional().describe('For zoom: [x1, y1, x2, y2].'),
  text: z
    .string()
    .optional()
    .describe(
      'The text to type, the key such as "return" or "cmd+s" ("backspace" deletes backwards, "delete" forwards), or for scroll a text to bring into view.',
    ),
  direction: z.enum(['up', 'down', 'left', 'right']).optional().describe('For scroll.'),
  kind: z
    .enum(['appears', 'gone'])
    .optional()
    .describe('For wait_for and assert: what must be true of the label.'),
  url: z.string().optional().describe('For navigate_tab.'),
  placement: z.enum(['left', 'right', 'top', 'bottom', 'maximize']).optional().describe('For tile_window.'),
})

/**
 * Each key is a tool's name, each `description` is prompt text that steers the model, and each
 * `input` is the schema for its arguments, so rewording a description can change behaviour as much
 * as code does. Limits set with `min` and `max` reject a call outright: a sequence needs a step, a
 * menu path needs a menu and an item, and `finish` takes at most three checks. `path` of
 * `dialog_file` is optional, since `cancel` has no use for one. `ask_user` and `finish` both end
 * the work, the first with a question, the second with a result.
 */
export const HANDS_TOOLS = {
  act_sequence: {
    description:
      'Runs several acts in order and stops at the first that fails. ax_click and ax_type aim at a control by index or label; where a field already holds a text, ax_click it, press cmd+a to replace that text, such as a town, or cmd+down to add at its end, such as to a letter, and use type; click aims at a coordinate; type and key go to the focused element; wait_for waits until a label appears or is gone, and assert stops the sequence unless that is already so. navigate_tab, dom_snapshot, click_node and fill_node work only in a browser that the user has connected for them; without one they fail and say so. Returns a status and what changed among the controls.',
    input: z.object({ steps: z.array(sequenceStep).min(1) }),
  },
  ax_menu: {
    description: "Chooses an item of the app's menu bar without opening the menus.",
    input: z.object({
      path: z.array(z.string()).min(2).describe('The titles, outermost first: ["File", "New Note"].'),
    }),
  },
  find_command: {
    description:
      'Searches the documented commands, shortcuts and controls of the app in front, and else the buttons of its window by their names and tooltips. Use it when neither the screen nor the notes about the app show how something is done.',
    input: z.object({ query: z.string().describe('A few words, or the beginning of a name.') }),
  },
  activate_app: {
    description:
      'Brings another app to the front, and launches it if needed. Only for an app that the task needs.',
    input: z.object({ app: z.string() }),
  },
  dialog_file: {
    description:
      "Answers the system's Open, Save or Choose Folder dialog that is on screen. Use it instead of clicking through folders.",
    input: z.object({
      op: z.enum(['open', 'save', 'select_folder', 'cancel']),
      path: z
        .string()
        .optional()
        .describe('Absolute, or starting with ~. For save, it ends in the file name.'),
    }),
  },
  highlight: {
    description:
      'Rings something on the screen to show it to the user. Of up to six targets, each is shown when the user clicks the one before. It changes nothing.',
    input: z.object({
      targets: z.array(
        z.object({ index: z.int().optional(), text: z.string().optional(), note: z.string().optional() }),
      ),
    }),
  },
  ask_user: {
    description:
      'Ends your work with a question that only the user can answer, or with something that only they may do.',
    input: z.object({ question: z.string(), choices: z.array(z.string()).optional() }),
  },
  finish: {
    description: 'Ends your work. Call it exactly once, as the last call.',
    input: z.object({
      wrap_up: z
        .string()
        .describe('One or two sentences: what is now true, with any value that the task asked you to read.'),
      checks: z
        .array(
          z.object({ label: z.string(), state: z.enum(['appears', 'gone']), role: z.string().optional() }),
        )
        .max(3)
        .optional()
        .describe(
          'Labels or texts that your work made appear or disappear. They are checked against the screen.',
        ),
      unresolved: z.boolean().optional().describe('True when the task is not completely done.'),
      lacks: z
        .enum(LACKS)
        .optional()
        .describe(
          'Why it is unresolved: "sign_in" when the user has to sign in or to enter a password, a code or a captcha first; "facts" when something was not found; "means" when the app cannot do it.',
        ),
    }),
  },
} as const

/**
 * Derived from the keys above, so a new tool joins the union without a second list to maintain.
 */
export type HandsToolName = keyof typeof HANDS_TOOLS
/**
 * The arguments as they are after parsing: HandsToolInput<'ax_menu'> is { path: string[] }.
 * Lengths don't survive into the type, so a `coordinate` is number[] rather than a pair, and the
 * minimum of two menu titles holds only for values that went through the schema.
 */
export type HandsToolInput<Name extends HandsToolName> = z.infer<(typeof HANDS_TOOLS)[Name]['input']>
