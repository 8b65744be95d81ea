/*
 * Gives a signed-in caller 24 random bytes, written as 32 base64url characters.
 */
import { randomBytes } from 'node:crypto'
import { json, signedIn } from '../../../../service/http/endpoint.ts'
import type { SpeechTokenReply } from '../../../../src/shared/backend/protocol/speech.ts'

export const POST = signedIn(() =>
  json({ token: randomBytes(24).toString('base64url') } satisfies SpeechTokenReply),
)
