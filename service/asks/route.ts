/*
 * Sorts an ask into a route: what kind it is, by what means it can be done, and whether it needs a
 * lookup, a guide, memory, an agent or delegation. One fast model call fills the whole schema,
 * with the context, an optional screenshot and the ask as input. The result is reshaped slightly
 * before it is returned as JSON.
 */
import { z } from 'zod'
import { AskRequest } from '../../src/shared/backend/protocol/asks.ts'
import {
  ASK_KINDS,
  GUIDE_MODES,
  MEANS_GOALS,
  MEANS_SURFACES,
  MEMORY_GOALS,
  MEMORY_VALUES,
} from '../../src/shared/backend/protocol/route-words.ts'
import { check, json } from '../http/endpoint.ts'
import type { ModeHandler } from '../http/modes.ts'
import { finished } from '../http/streamed-reply.ts'
import { imageFromAddress, section, untrusted } from '../model/blocks.ts'
import { openModel } from '../model/model.ts'
import { outputFormat, readWith, writeStructured } from '../model/structured.ts'
import { ROUTER_PROMPT } from '../prompts/router.ts'

const Request = AskRequest.extend({ screenshot: z.string().optional() })

const text = z.string()
/**
 * The parts that may not apply are null as a whole. Within a part each text is required, so one
 * with nothing to say is empty.
 */
const Route = z
  .object({
    read: z.object({
      kind: z.enum(ASK_KINDS),
      completes: z.boolean(),
      app: text,
      first: z.object({ type: z.enum(['none', 'open_app', 'open_url', 'screenshot']), app: text, url: text }),
    }),
    means: z.object({ service: text, surface: z.enum(MEANS_SURFACES), goal: z.enum(MEANS_GOALS) }),
    lookup: z.object({ kind: z.enum(['fact', 'stock']), query: text, symbol: text }).nullable(),
    guide: z.object({ mode: z.enum(GUIDE_MODES), task: text }).nullable(),
    memory: z.object({ goal: z.enum(MEMORY_GOALS), fact: text, value: z.enum(MEMORY_VALUES) }).nullable(),
    agent: z
      .object({
        name: z.enum(['claude-code', 'codex']),
        mode: z.enum(['open', 'build', 'message']),
        project: text,
        newProject: z.boolean(),
      })
      .nullable(),
    delegate: z.object({ goal: text, needsProject: z.boolean() }).nullable(),
  })
  .meta({ title: 'route' })
const format = outputFormat(Route)

/** Classifies an ask. */
export const routeAsk: ModeHandler = async (body, call, service) => {
  // What remains in "context" is sent to the model, so a field added to the request schema reaches
  // the prompt unless it is taken out here.
  const { ask, screenshot, ...context } = check(Request, body)
  const model = openModel(call, service, { tier: 'fast', ignoreUserTier: true, thinking: 'least' })
  const content = [
    untrusted('context', context),
    ...(screenshot ? [imageFromAddress(screenshot)] : []),
    section('ask', ask),
  ]
  const { value } = await finished(
    writeStructured(model, {
      system: [ROUTER_PROMPT],
      messages: [{ role: 'user', content }],
      format,
      maxTokens: 2000,
      read: readWith(Route),
    }),
  )
  // The model fills a flat "app", but the reply carries it under "target": an app "Mail" in read
  // becomes read.target.app "Mail". The new read must come after the spread of value, or the
  // model's own form would replace it.
  const { app, ...read } = value.read
  return json({ success: true, ...value, read: { ...read, target: { app } } })
}
