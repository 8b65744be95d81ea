/*
 * Describes one tool with which a worker reads and changes a single window, as a prompt text and
 * one flat schema shared by four actions.
 */
import { z } from 'zod'
import { workerTool } from './worker-tool.ts'

/**
 * Only "action" is required by the schema. A "set_value" without look, index or text still parses,
 * so a successful parse doesn't prove that the fields fit the action.
 */
export const window = workerTool({
  description:
    "The window of the user's own that was handed to you. It stays where it is, behind the one that they work in. \"look\" returns its controls and texts; every change names the number of your latest look and the control's index there. Look again after a change. Keys that may send or delete something wait for the user's yes, and while they are in the window themselves, you can't use it.",
  input: z.object({
    action: z.enum(['look', 'insert_text', 'set_value', 'press_keys']),
    look: z.int().optional().describe('the number of your latest look'),
    index: z.int().optional().describe('the control, by its [index] in that look'),
    text: z
      .string()
      .optional()
      .describe(
        'for insert_text: goes in at the cursor of the field; for set_value: replaces all that it holds',
      ),
    keys: z
      .array(z.string())
      .optional()
      .describe('for press_keys: pressed one after the other, such as ["cmd+s"]'),
  }),
})
