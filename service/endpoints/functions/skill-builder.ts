/*
 * Builds a skill over several requests. The user's messages are stored under a build id, and each
 * request sends all of them to the model, which either asks something or delivers the skill. The
 * caller passes the returned id back to go on with the same build.
 */
import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import {
  BuiltSkill,
  type SkillBuildReply,
  SkillBuildRequest,
} from '../../../src/shared/backend/protocol/skill-builder.ts'
import { json, readJson, signedIn } from '../../http/endpoint.ts'
import { Refusal } from '../../http/refusal.ts'
import { finished } from '../../http/streamed-reply.ts'
import { section } from '../../model/blocks.ts'
import { openModel } from '../../model/model.ts'
import { outputFormat, readWith, writeStructured } from '../../model/structured.ts'
import { SKILL_BUILDER_PROMPT } from '../../prompts/skill-builder.ts'

const Turn = z
  .object({
    action: z.enum(['ask', 'finalize']),
    message: z.string(),
    skill: BuiltSkill.nullable(),
    thoughts: z.array(z.object({ label: z.string() })),
  })
  .meta({ title: 'skill' })
const format = outputFormat(Turn)

/** Writes a skill file from the user's words, or asks about them once. */
export const POST = signedIn(async (call, service) => {
  const { build_id, message, finalize } = readJson(call, SkillBuildRequest)
  const { sql } = service
  const userId = call.session.user.id
  // The lookup includes the user, so a build of another account is answered as unknown.
  const [build] = build_id
    ? sql.all`SELECT messages FROM skill_builds WHERE id = ${build_id} AND user_id = ${userId}`
    : []
  if (build_id && !build) throw new Refusal(404, 'no_such_build', 'That build is not known any more.')
  // Only the user's messages are kept, not the model's questions. With one stored and one new, the
  // model gets a list of two.
  const messages: string[] = [...JSON.parse(String(build?.messages ?? '[]')), ...(message ? [message] : [])]
  // A request to finish also needs at least one message, stored or new.
  if (messages.length === 0) throw new Refusal(400, 'validation_failed', 'message: say what the skill is for')

  const { value } = await finished(
    writeStructured(openModel(call, service, { tier: 'balanced', thinking: 'little' }), {
      system: [SKILL_BUILDER_PROMPT],
      messages: [
        {
          role: 'user',
          content: [section('request', messages), ...(finalize ? [section('finish', true)] : [])],
        },
      ],
      format,
      maxTokens: 12_000,
      read: readWith(Turn),
    }),
  )
  // Saving waits for the model's answer. If that fails, the stored list is unchanged and the same
  // message can be sent again without appearing twice.
  const id = build_id ?? randomUUID()
  sql.run`INSERT INTO skill_builds VALUES (${id}, ${userId}, ${JSON.stringify(messages)})
    ON CONFLICT (id) DO UPDATE SET messages = excluded.messages`
  // A null skill is left out of the reply instead of being sent as null.
  const { skill, ...turn } = value
  return json({ build_id: id, ...turn, ...(skill && { skill }) } satisfies SkillBuildReply)
})
