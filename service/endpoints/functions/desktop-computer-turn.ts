/*
 * Handles three kinds of request at one address and tells them apart by their fields: config
 * first, then frames, then a turn. The order matters, because settings must be answered before the
 * session is looked at.
 */
import { z } from 'zod'
import {
  type ConfigReply,
  ConfigRequest,
  type FrameReply,
  FrameRequest,
  TurnRequest,
} from '../../../src/shared/backend/protocol/computer-turn.ts'
import { capsFor, MAX_BODY_BYTES } from '../../computer-use/capabilities.ts'
import { takeTurn } from '../../computer-use/turn.ts'
import { check, json, parseBody, withKey } from '../../http/endpoint.ts'
import { Refusal } from '../../http/refusal.ts'

/**
 * A loose object keeps the fields it doesn't list. The body is checked again below with the schema
 * of its kind, which needs them.
 */
const Body = z.looseObject({
  config: z.boolean().optional(),
  frames: z.unknown().optional(),
  mode: z.string().optional(),
})

/** One turn of computer use, its settings, or its uploaded pictures. Only the settings need no sign-in. */
export const POST = withKey((call, service) => {
  const body = check(Body, parseBody(call))
  if (body.config) {
    const { caps } = check(ConfigRequest, body)
    return json({
      computer: { executor: 'claude', claude: {} },
      edgeCaps: capsFor(caps),
    } satisfies ConfigReply)
  }
  // The key alone lets a request in, so there may be no session here.
  const userId = call.session?.user.id
  if (body.frames) {
    // The client stops uploading after a 403.
    if (!userId) throw new Refusal(403, 'no_session', 'Pictures are kept for signed-in users only.')
    const { frames } = check(FrameRequest, body)
    if (frames.op === 'release') return json({ released: service.frames.release(userId, frames.refs) })
    return json({
      success: true,
      ...service.frames.store(userId, frames.mediaType, frames.data),
    } satisfies FrameReply)
  }
  if (!userId) throw new Refusal(401, 'no_session', 'Sign in first')
  // A missing or empty mode counts as a turn.
  if (body.mode && body.mode !== 'turn')
    throw new Refusal(400, 'unknown_mode', `The function has no mode "${body.mode}".`)
  return takeTurn(check(TurnRequest, body), userId, call, service)
}, MAX_BODY_BYTES)
