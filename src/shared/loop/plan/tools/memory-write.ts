/*
 * Tells the planner how to save and forget facts and skills. The three actions share `text`, while
 * `input` adds what a skill or a corrected fact needs.
 */
import { z } from 'zod'
import { plannerTool } from './planner-tool.ts'

/**
 * `forget` removes a matching fact whole: forgetting the tea in "likes tea and jazz" drops the
 * jazz too, so a `save` has to follow. A correction needs no `forget`, because `replaces` names
 * the old fact within the same `save`.
 */
export const memoryWrite = plannerTool({
  description:
    'Saves or forgets a fact when the user asks for that. Never save a password, an access key or a card number.',
  text: 'one fact that makes sense by itself, the fact to forget as `memory` has it, or the rules of a skill',
  actions: {
    save: { description: 'remembers the fact', leastEffect: 'change' },
    save_skill: {
      description:
        'keeps rules for a kind of work that the user will ask for again ("from now on, when I ask for …, do …") as a skill, which you get with each such ask',
      leastEffect: 'change',
    },
    forget: {
      description: 'removes each fact that matches, whole. Save afterwards what the user wants to keep of it',
      leastEffect: 'change',
    },
  },
  input: z.object({
    name: z.string().optional().describe('for save_skill: the kind of work in two or three words'),
    when: z
      .string()
      .optional()
      .describe('for save_skill: when it applies, with the words that such an ask is likely to have'),
    always: z
      .boolean()
      .optional()
      .describe('for save: true for what holds for every ask, such as a rule, a diet or how to answer'),
    replaces: z
      .string()
      .optional()
      .describe('for save: the saved fact that the user corrects with this one. Do not forget it first'),
  }),
  gated: true,
})
