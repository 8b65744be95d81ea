/*
 * Defines two tools of a background worker, each as a prompt text plus a zod schema for its input.
 * workerTool returns its argument unchanged, so nothing is executed here; editing a string changes
 * what the model is told.
 */
import { z } from 'zod'
import { workerTool } from './worker-tool.ts'

export const askUser = workerTool({
  description:
    'Asks the user one question and ends your turn; their reply arrives in a later message. Only for what you cannot find out or decide yourself: a real choice between outcomes, a sign-in, a payment, something to publish or send, a missing secret. Never to report progress, and never for permission to take a normal step.',
  input: z.object({
    question: z
      .string()
      .describe(
        'the question by itself, answerable without any other text; with a choice, name the options and the one that you would take',
      ),
    signIn: z
      .boolean()
      .optional()
      .describe('true when you ask the user to sign in to the site that your browser shows'),
  }),
})

/**
 * The schema rejects 0 and fractions, so a zero-based index fails for the first step.
 */
export const planStep = workerTool({
  description: "Marks the step of the user's plan that you begin now. The user follows the plan on a card.",
  input: z.object({ step: z.int().min(1).describe('its number, counted from 1') }),
})
