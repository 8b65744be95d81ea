/*
 * Reads a coding agent's reply and lists the steps that it leaves to the user in web services. The
 * reply is checked for size, given to a fast model as material and not as the user's ask, and the
 * steps come back in one piece as JSON.
 */
import { z } from 'zod'
import { SETUP_STEP_RISKS } from '../../src/shared/coding/setup-steps.ts'
import { check, json } from '../http/endpoint.ts'
import type { ModeHandler } from '../http/modes.ts'
import { finished } from '../http/streamed-reply.ts'
import { untrusted } from '../model/blocks.ts'
import { openModel } from '../model/model.ts'
import { outputFormat, readWith, writeStructured } from '../model/structured.ts'
import { SETUP_STEPS_PROMPT } from '../prompts/setup-steps.ts'

/**
 * A longer reply is refused by check before any model is opened.
 */
const Request = z.object({
  agent: z.enum(['claude-code', 'codex']),
  reply: z.string().max(20_000),
  now: z.string().max(40),
})

const text = z.string()
/**
 * "none" is added to the shared risks so that a harmless step has a value too. "produces" is null
 * when a step yields nothing to keep, and why_not is present even for a doable step.
 */
const Steps = z
  .object({
    steps: z.array(
      z.object({
        service: text,
        action: text,
        label: text,
        url: text,
        risk: z.enum(['none', ...SETUP_STEP_RISKS]),
        produces: z.object({ name: text, secret: z.boolean() }).nullable(),
        doable: z.boolean(),
        why_not: text,
      }),
    ),
  })
  .meta({ title: 'setup_steps' })
const format = outputFormat(Steps)

/** Finds the steps that a coding agent has left its user to do in web services. */
export const findSetupSteps: ModeHandler = async (body, call, service) => {
  const { agent, reply } = check(Request, body)
  const { value } = await finished(
    writeStructured(openModel(call, service, { tier: 'fast', ignoreUserTier: true, thinking: 'least' }), {
      system: [SETUP_STEPS_PROMPT],
      messages: [{ role: 'user', content: [untrusted('reply', { agent, reply })] }],
      format,
      maxTokens: 3000,
      read: readWith(Steps),
    }),
  )
  return json({ success: true, ...value })
}
