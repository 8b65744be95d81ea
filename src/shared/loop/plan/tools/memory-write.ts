import { z } from 'zod'
import { plannerTool } from './planner-tool.ts'

export const memoryWrite = plannerTool({
  description:
    'Saves or forgets a fact when the user asks for that. Never save a password, an access key or a card number.',
  text: 'one fact that makes sense by itself, or the words that name what to forget',
  actions: {
    save: { description: 'remembers the fact', leastEffect: 'change' },
    forget: { description: 'removes the matching facts', leastEffect: 'change' },
  },
  input: z.object({
    replaces: z
      .string()
      .optional()
      .describe('for save: the saved fact that the user corrects with this one. Do not forget it first'),
  }),
  gated: true,
})
