/*
 * Hands out a random value with an expiry time. The request must parse, but its content does not
 * shape the reply.
 */
import { randomBytes } from 'node:crypto'
import { json, readJson, withKey } from '../../../../service/http/endpoint.ts'
import { type RealtimeReply, RealtimeRequest } from '../../../../src/shared/backend/protocol/speech.ts'

/**
 * 600,000 ms, which is ten minutes.
 */
const LIFETIME_MS = 10 * 60_000

export const POST = withKey((call) => {
  readJson(call, RealtimeRequest)
  const value = `ek_${randomBytes(24).toString('base64url')}`
  return json({ value, expiresAt: Date.now() + LIFETIME_MS, model: 'practice' } satisfies RealtimeReply)
})
