/*
 * Answers the guide's modes, each with one model call that has its own prompt and output schema.
 * `guideMode` builds a handler that checks the body, gathers the screen, the history and the
 * optional parts into one user message, and returns the model's structured value as JSON. The
 * table at the end pairs the modes with their prompts and schemas.
 */
import { z } from 'zod'
import { GuideRequest } from '../../src/shared/backend/protocol/guide.ts'
import { check, json } from '../http/endpoint.ts'
import type { ModeHandler } from '../http/modes.ts'
import { finished } from '../http/streamed-reply.ts'
import { imageFromAddress, section, untrusted } from '../model/blocks.ts'
import { openModel } from '../model/model.ts'
import { outputFormat, readWith, writeStructured } from '../model/structured.ts'
import { COACH_PROMPT, ROUTE_PROMPT, TOUR_PROMPT } from '../prompts/guide.ts'

const Tour = z
  .object({ beats: z.array(z.object({ text: z.string(), explanation: z.string(), speech: z.string() })) })
  .meta({ title: 'guide_tour' })

const Route = z.object({ milestones: z.array(z.string()) }).meta({ title: 'guide_plan' })

/**
 * No key is optional, so the model has to write them all. Null or an empty string can mark what
 * does not apply, but `say` needs text that is left after trimming.
 */
const Step = z
  .object({
    step: z.object({
      action: z.enum(['click', 'point', 'type', 'key', 'navigate', 'wait', 'ask', 'teach', 'done', 'other']),
      say: z.string().trim().min(1),
      detail: z.string(),
      targetIndex: z.number().nullable(),
      targetLabel: z.string(),
      targetRegion: z.object({ x: z.number(), y: z.number(), w: z.number(), h: z.number() }).nullable(),
      typeText: z.string(),
      navigateUrl: z.string(),
      choices: z.array(z.string()),
      answer: z.string(),
      planProgress: z.number().nullable(),
    }),
  })
  .meta({ title: 'guide_step' })

function guideMode(prompt: string, schema: z.ZodType<object>): ModeHandler {
  // Built once for each mode when the table is made, not at every request.
  const format = outputFormat(schema)
  return async (body, call, service) => {
    const { ask, elements, screenshot, history, site, url, projectContext, notes } = check(GuideRequest, body)
    const model = openModel(call, service, { tier: 'balanced', thinking: 'least' })
    // What comes from the screen, the history, the route and the notes goes through `untrusted`,
    // apart from the user's own request in `section`.
    const content = [
      ...(screenshot ? [imageFromAddress(screenshot)] : []),
      untrusted('screen', { app: site, url, elements }),
      untrusted('history', history),
      ...(projectContext ? [untrusted('route', projectContext)] : []),
      ...(notes ? [untrusted('notes', notes)] : []),
      section('ask', ask),
    ]
    const { value } = await finished(
      writeStructured(model, {
        system: [prompt],
        messages: [{ role: 'user', content }],
        format,
        maxTokens: 2000,
        read: readWith(schema),
      }),
    )
    // The order matters: a schema field named `success` would replace the one here, while `_model`
    // comes last and wins.
    return json({ success: true, ...value, _model: model.name })
  }
}

export const GUIDE_MODES = {
  tour: guideMode(TOUR_PROMPT, Tour),
  plan: guideMode(ROUTE_PROMPT, Route),
  coach: guideMode(COACH_PROMPT, Step),
}
