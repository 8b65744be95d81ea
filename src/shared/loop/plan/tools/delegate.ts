import { z } from 'zod'
import { plannerTool } from './planner-tool.ts'

export const delegate = plannerTool({
  description:
    'Starts a background task and returns at once; the user is told when it ends. For work that takes minutes, such as deep research or a change across a project, or when the user asks for the background.',
  text: 'a complete brief: the goal, what is known so far, the limits, and the form of the result',
  input: z.object({ cwd: z.string().optional().describe('the project folder, for work on code') }),
  gated: false,
})
