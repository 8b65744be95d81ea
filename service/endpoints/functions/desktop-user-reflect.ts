/*
 * Gives the model what is known of the user, the outcomes of earlier work and the recent thread,
 * and returns the changes it suggests. Nothing is stored here: the candidates go straight back to
 * the caller.
 */
import { z } from 'zod'
import {
  type ReflectionCandidates,
  ReflectionRequest,
} from '../../../src/shared/backend/protocol/reflection.ts'
import { json, readJson, signedIn } from '../../http/endpoint.ts'
import { finished } from '../../http/streamed-reply.ts'
import { untrusted } from '../../model/blocks.ts'
import { openModel } from '../../model/model.ts'
import { outputFormat, readWith, writeStructured } from '../../model/structured.ts'
import { REFLECT_PROMPT } from '../../prompts/reflect.ts'

/**
 * All six fields are required strings or enums, so an "add" must carry a target_id as well.
 */
const Candidate = z.object({
  op: z.enum(['add', 'update', 'complete', 'drop']),
  kind: z.enum(['goal', 'task', 'help_area']),
  target_id: z.string(),
  text: z.string(),
  evidence: z.string(),
  confidence: z.enum(['high', 'medium', 'low']),
})
/**
 * The list sits inside an object with one field, and the reply has the same shape.
 */
const Candidates = z.object({ candidates: z.array(Candidate) }).meta({ title: 'reflect' })
const format = outputFormat(Candidates)

/** Proposes changes to the user model from recent asks. The application decides which to apply. */
export const POST = signedIn(async (call, service) => {
  const { model, outcomes, thread } = readJson(call, ReflectionRequest)
  // Each part gets its own named block, so the model can tell them apart.
  const content = [untrusted('model', model), untrusted('outcomes', outcomes), untrusted('thread', thread)]
  const { value } = await finished(
    writeStructured(openModel(call, service, { tier: 'fast', ignoreUserTier: true, thinking: 'least' }), {
      system: [REFLECT_PROMPT],
      messages: [{ role: 'user', content }],
      format,
      maxTokens: 1000,
      read: readWith(Candidates),
    }),
  )
  return json(value satisfies ReflectionCandidates)
})
