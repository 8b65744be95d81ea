/*
 * Describes guidance on the user's own screen, as a tour or a walk that begins once the ask has
 * ended.
 */
import { z } from 'zod'
import { plannerTool } from './planner-tool.ts'

/**
 * A stop needs both `target` and `explanation`; `title` may be missing, and so may the whole list.
 */
const stop = z.object({
  target: z.string().describe("the control's visible label"),
  explanation: z.string(),
  title: z.string().optional(),
})

export const guide = plannerTool({
  description:
    'Shows the user how to do something on their own screen instead of doing it. It starts when the ask ends, so it is the last step of a plan whose `next` is "done".',
  target: 'a window handle, an app name, or "front"',
  text: 'what to show',
  actions: {
    tour: { description: 'explains the parts of a window one by one' },
    walk: { description: 'leads the user through a task step by step' },
  },
  input: z.object({
    stops: z.array(stop).optional().describe('only controls that you have seen in this window'),
  }),
  gated: false,
})
