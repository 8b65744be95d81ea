import { randomBytes } from 'node:crypto'
import { json, signedIn } from '../../endpoint.ts'
import type { SpeechTokenReply } from '../../protocol.ts'

export const POST = signedIn(() =>
  json({ token: randomBytes(24).toString('base64url') } satisfies SpeechTokenReply),
)
