/*
 * Turns an ask into a prompt for a coding tool, or into a question when something must be known
 * first. The request is checked, its parts become separate blocks for the model, and the checked
 * result is returned as one JSON reply.
 */
import { z } from 'zod'
import { type PromptReply, PromptRequest } from '../../src/shared/backend/protocol/prompt-guide.ts'
import { check, json } from '../http/endpoint.ts'
import type { ModeHandler } from '../http/modes.ts'
import { finished } from '../http/streamed-reply.ts'
import { section, untrusted } from '../model/blocks.ts'
import { openModel } from '../model/model.ts'
import { outputFormat, readWith, writeStructured } from '../model/structured.ts'
import { WRITE_PROMPT_PROMPT } from '../prompts/write-prompt.ts'

/**
 * The refinement demands a prompt or a question that is more than spaces: "" with "Which
 * framework?" passes, while "" with "  " fails. It does not forbid both at once.
 */
const Written = z
  .object({
    title: z.string(),
    say: z.string(),
    prompt: z.string(),
    question: z.string(),
    target: z.string(),
    targetLabel: z.string(),
    alternatives: z.array(z.object({ id: z.string(), label: z.string() })),
    openUrl: z.string(),
  })
  .refine(({ prompt, question }) => prompt.trim() || question.trim(), 'write a prompt or a question')
  .meta({ title: 'written_prompt' })
const format = outputFormat(Written)

/** Writes a prompt for a coding tool, or asks the one question that it needs answered first. */
export const writePrompt: ModeHandler = async (body, call, service) => {
  // Target and answer are taken out of the context because each gets a section of its own, and
  // only when it is not empty.
  const { ask, target, answer, ...context } = check(PromptRequest, body)
  const { value } = await finished(
    writeStructured(openModel(call, service, { tier: 'balanced', thinking: 'little' }), {
      system: [WRITE_PROMPT_PROMPT],
      messages: [
        {
          role: 'user',
          content: [
            untrusted('context', context),
            ...(target ? [section('target', target)] : []),
            ...(answer ? [section('answer', answer)] : []),
            section('ask', ask),
          ],
        },
      ],
      format,
      maxTokens: 4000,
      read: readWith(Written),
    }),
  )
  return json({ mode: 'prompt', ...value } satisfies PromptReply)
}
