/*
 * Asks a fast model for the name of a session and returns it as JSON. The request goes to the
 * model as one marked block of untrusted content, apart from the system prompt.
 */
import { z } from 'zod'
import {
  type SessionNameReply,
  SessionNameRequest,
} from '../../../src/shared/backend/protocol/session-name.ts'
import { json, readJson, signedIn } from '../../http/endpoint.ts'
import { finished } from '../../http/streamed-reply.ts'
import { untrusted } from '../../model/blocks.ts'
import { openModel } from '../../model/model.ts'
import { outputFormat, readWith, writeStructured } from '../../model/structured.ts'
import { SESSION_NAME_PROMPT } from '../../prompts/session-name.ts'

/**
 * The output format and the reader both come from this schema, so a change here alters what is
 * asked for and what is accepted together.
 */
const Name = z.object({ name: z.string() }).meta({ title: 'session_name' })
const format = outputFormat(Name)

export const POST = signedIn(async (call, service) => {
  const content = [untrusted('session', readJson(call, SessionNameRequest))]
  // The reply is sent only after the whole answer is there.
  const { value } = await finished(
    writeStructured(openModel(call, service, { tier: 'fast', ignoreUserTier: true, thinking: 'least' }), {
      system: [SESSION_NAME_PROMPT],
      messages: [{ role: 'user', content }],
      format,
      maxTokens: 1000,
      read: readWith(Name),
    }),
  )
  return json(value satisfies SessionNameReply)
})
