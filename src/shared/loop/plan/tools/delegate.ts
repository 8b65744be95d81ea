import { z } from 'zod'
import { plannerTool } from './planner-tool.ts'

export const delegate = plannerTool({
  description:
    'Starts a background task and returns at once; the user is told when it ends, and can follow, answer and stop it meanwhile. Its worker reads and changes files in a private copy of a project, runs commands and searches the web. It sees neither the screen nor this conversation. For work that takes minutes, such as a fix or a change in a project or deep research, and when the user asks for the background.',
  text: 'a complete brief: the goal in its first sentence, then the limits and the form of the result',
  input: z.object({
    cwd: z.string().optional().describe("the project's folder or name, for work on a project"),
    known: z
      .string()
      .optional()
      .describe('what you have read that the worker needs, such as an error message, as it was written'),
  }),
  gated: false,
})
