import { z } from 'zod'
import { type Call, check, parseBody, type Reply, type Service } from './endpoint.ts'
import { Refusal } from './refusal.ts'

export type ModeHandler = (body: unknown, call: Call, service: Service) => Promise<Reply>

const WithMode = z.object({ mode: z.string().optional() })

/** Serves a function that has modes, named in "?mode=" or in the body. The key of the default mode is "". */
export const byMode = (handlers: Record<string, ModeHandler>) => (call: Call, service: Service) => {
  const body = parseBody(call)
  const mode = call.url.searchParams.get('mode') ?? check(WithMode, body).mode ?? ''
  if (!Object.hasOwn(handlers, mode))
    throw new Refusal(400, 'unknown_mode', `The function has no mode "${mode}".`)
  return handlers[mode]!(body, call, service)
}
