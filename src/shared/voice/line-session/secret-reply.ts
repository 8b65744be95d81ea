import type { MintedSecret } from '../../ipc/voice.ts'
import { asObject, textOr } from '../../util/json.ts'

/** Smaller times are in seconds. */
const LEAST_EPOCH_MS = 1e12

function toEpochMs(value: unknown): number {
  const time = typeof value === 'string' ? Number(value) : value
  if (typeof time !== 'number' || !Number.isFinite(time) || time <= 0) return 0
  return time < LEAST_EPOCH_MS ? Math.round(time * 1000) : time
}

/** Reads a reply of the backend or of the voice service. Returns null when it holds no secret. */
export function readSecretReply(body: unknown, defaultModel: string): MintedSecret | null {
  const reply = asObject(body) ?? {}
  const nested = asObject(reply.client_secret) ?? {}
  const value = textOr(reply.value, '') || textOr(nested.value, '')
  if (!value) return null
  const expiresAt = toEpochMs(reply.expiresAt ?? reply.expires_at ?? nested.expires_at)
  return { value, expiresAt, model: textOr(reply.model, defaultModel) }
}
