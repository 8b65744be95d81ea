/*
 * Supplies live lines with secrets from three sources: the direct path if the environment demands
 * it, otherwise a spare from the pool, otherwise the backend, whose reply may still lead to the
 * direct path. Using a spare or minting through the backend schedules the next spare of that kind.
 * A hands-free request must first win the voice slot and, once it succeeds, keeps it until
 * endHandsFreeLine; push-to-talk requests pass without one.
 */
import { isVoiceStyle } from '../../../shared/ipc/settings.ts'
import type { MintOptions, RealtimeClientSecret } from '../../../shared/ipc/voice.ts'
import type { EdgeClientDeps } from '../../backend/call-frame.ts'
import type { VoiceSlot } from '../hold/voice-slot.ts'
import { type DirectMintDeps, isDirectMode, mintDirect } from './direct-mint.ts'
import { createSparePool } from './spare-pool.ts'
import { createTokenEdge, type MintIdentity } from './token-edge.ts'

const SLOT_BUSY = { error: 'voice_slot_busy' }

export interface ClientSecretDeps extends DirectMintDeps {
  access: EdgeClientDeps
  packaged: boolean
  voiceSlot: VoiceSlot
  getAuthUserId(): Promise<string | undefined>
  getDeviceId(): Promise<string>
  getVoiceStyle(): Promise<unknown>
}

/** Mints the secrets with which live lines connect, and holds the voice slot for a hands-free line. */
export function createClientSecrets(deps: ClientSecretDeps) {
  const { env, voiceSlot } = deps
  const edge = createTokenEdge(deps.access, deps.lineFacts)
  const pool = createSparePool(edge, readMintIdentity)
  let activeAmbientSlotGen: number | undefined

  async function readMintIdentity(): Promise<MintIdentity> {
    // A lookup that rejects gives a default instead of failing the mint, and without an account
    // the device id identifies the caller.
    const [authUserId = '', deviceId, style] = await Promise.all([
      deps.getAuthUserId().catch(() => ''),
      deps.getDeviceId().catch(() => ''),
      deps.getVoiceStyle().catch(() => null),
    ])
    return {
      authUserId,
      distinctId: authUserId || deviceId,
      voiceStyle: isVoiceStyle(style) ? style : 'chill',
    }
  }

  async function obtainSecret(pttMode: boolean, slotLost: () => boolean): Promise<RealtimeClientSecret> {
    const identity = await readMintIdentity()
    if (slotLost()) return SLOT_BUSY
    if (isDirectMode(env)) return mintDirect(deps, 'env_flag', pttMode, identity.voiceStyle)

    const spare = pool.takeSpare(pttMode, identity)
    if (spare) {
      pool.schedulePrewarm(pttMode, 'a spare was used')
      return spare
    }
    console.log(`[jarn-realtime] no pre-warmed secret (ptt=${pttMode}) — minting on the hot path`)
    const reply = await edge.callTokenEdge(identity, pttMode, false)
    // Another owner may have taken the slot during the call, so it is checked again before the
    // secret is used.
    if (slotLost()) return SLOT_BUSY
    switch (reply.kind) {
      case 'fallback':
        if (reply.reason === 'network' && deps.packaged) return { error: 'network' }
        return mintDirect(deps, reply.reason, pttMode, identity.voiceStyle)
      case 'error':
        return reply.result
      case 'declined':
        return { error: 'malformed_response' }
      case 'secret':
        console.log(
          `[jarn-realtime] client secret minted via realtime-token edge fn (model=${reply.secret.model})`,
        )
        pool.scheduleWarmBeforeExpiry(reply.secret.expiresAt)
        pool.schedulePrewarm(pttMode, 'a hot-path mint')
        return reply.secret
    }
  }

  function releaseSlot(slotGenId: number): void {
    voiceSlot.releaseVoiceSlot(slotGenId)
    // Cleared only if it still names this slot, so that an older mint failing late cannot make a
    // newer line impossible to end.
    if (activeAmbientSlotGen === slotGenId) activeAmbientSlotGen = undefined
  }

  return {
    warmTokenEdge: edge.warmTokenEdge,
    invalidateRealtimeTokenCache: pool.invalidateRealtimeTokenCache,
    renewSpares: pool.renewSpares,

    async mintRealtimeClientSecret({ pttMode, forceFresh }: MintOptions = {}): Promise<RealtimeClientSecret> {
      const slot = pttMode ? undefined : voiceSlot.acquireVoiceSlot('realtime_ambient')
      if (slot && !slot.granted) return SLOT_BUSY
      // Comes after the slot check, so a refused hands-free request leaves the spares alone.
      if (forceFresh) pool.invalidateRealtimeTokenCache()
      if (!slot) return obtainSecret(true, () => false)

      activeAmbientSlotGen = slot.slotGenId
      const slotLost = () => !voiceSlot.isVoiceSlotChunkValid(slot.slotGenId)
      const result = await obtainSecret(false, slotLost)
      // Success returns without releasing, because the line now needs the slot. The failures below
      // give it back.
      if ('value' in result) return slotLost() ? SLOT_BUSY : result
      releaseSlot(slot.slotGenId)
      return result
    },

    endHandsFreeLine(): void {
      if (activeAmbientSlotGen !== undefined) releaseSlot(activeAmbientSlotGen)
    },

    /** Returns true when it started a pre-warm. */
    prewarmRealtimeOnActivation(reason: string): boolean {
      edge.warmTokenEdge(reason)
      // Direct mode makes no use of spares, so none is minted there.
      return !isDirectMode(env) && pool.prewarmNow(reason)
    },
  }
}
