import { randomBytes } from 'node:crypto'
import type { SpeechTokenReply } from '../../../../src/shared/backend/protocol.ts'
import { json, signedIn } from '../../endpoint.ts'

export const POST = signedIn(() =>
  json({ token: randomBytes(24).toString('base64url') } satisfies SpeechTokenReply),
)
