import { setTimeout as sleep } from 'node:timers/promises'
import { lastingMessageOf } from '../../../shared/backend/lasting-refusal.ts'
import type { RealtimeRequest } from '../../../shared/backend/protocol/speech.ts'
import type { VoiceStyle } from '../../../shared/ipc/settings.ts'
import type { MicKind, MintedSecret, MintFailure } from '../../../shared/ipc/voice.ts'
import { asObject, textOr } from '../../../shared/util/json.ts'
import { readSecretReply } from '../../../shared/voice/line-session/secret-reply.ts'
import { DEFAULT_REALTIME_MODEL } from '../../../shared/voice/line-session/secret-request.ts'
import { discard, type EdgeClientDeps, fetchAuthed } from '../../backend/call-frame.ts'
import { functionAddress } from '../../config/function-address.ts'

export const MINT_TIMEOUT_MS = 10_000
const RETRY_AFTER_MS = 400
const WARM_GAP_MS = 30_000

export interface MintIdentity {
  authUserId: string
  distinctId: string
  voiceStyle: VoiceStyle
}

/** What a session is built from, besides the identity. */
export interface LineFacts {
  platform: string
  vocabulary: readonly string[]
  micKind: MicKind
}

type TokenEdgeResult =
  | { kind: 'secret'; secret: MintedSecret }
  | { kind: 'declined' }
  | { kind: 'error'; result: MintFailure }
  | { kind: 'fallback'; reason: 'uninitialized' | 'network' | 'edge_fn_404' }

async function readResponse(response: Response): Promise<TokenEdgeResult> {
  if (response.status === 404) {
    discard(response)
    return { kind: 'fallback', reason: 'edge_fn_404' }
  }
  const body = asObject(await response.json().catch(() => null))
  if (!response.ok) {
    const error = `${response.status} ${textOr(body?.error, '')}`.trim()
    const message = lastingMessageOf(body)
    return { kind: 'error', result: { error, ...(message && { message }) } }
  }
  if (typeof body?.skipped === 'string') return { kind: 'declined' }
  const secret = readSecretReply(body, DEFAULT_REALTIME_MODEL)
  return secret ? { kind: 'secret', secret } : { kind: 'error', result: { error: 'malformed_response' } }
}

export type TokenEdge = ReturnType<typeof createTokenEdge>

/** The client of the backend's "realtime-token" function. */
export function createTokenEdge(access: EdgeClientDeps, lineFacts: () => LineFacts) {
  const address = functionAddress(access.supabaseUrl, 'realtime-token')
  let warmedAt = Number.NEGATIVE_INFINITY

  /** Opens the connection and wakes the function, so that a mint does not wait for either. */
  function warmTokenEdge(reason: string): void {
    const startedAt = Date.now()
    if (!access.supabaseUrl || startedAt - warmedAt < WARM_GAP_MS) return
    warmedAt = startedAt
    const { fetchImpl = fetch } = access
    fetchImpl(address, { method: 'OPTIONS', signal: AbortSignal.timeout(MINT_TIMEOUT_MS) }).then(
      (response) => {
        discard(response)
        console.log(`[jarn-latency] realtime-token edge warmed in ${Date.now() - startedAt}ms (${reason})`)
      },
      () => {},
    )
  }

  async function callTokenEdge(
    identity: MintIdentity,
    pttMode: boolean,
    prewarm: boolean,
  ): Promise<TokenEdgeResult> {
    if (!access.supabaseUrl) return { kind: 'fallback', reason: 'uninitialized' }
    const { platform, vocabulary, micKind } = lineFacts()
    const body = JSON.stringify({
      distinctId: identity.distinctId || null,
      authUserId: identity.authUserId || null,
      surface: 'desktop',
      voiceStyle: identity.voiceStyle,
      platform,
      pttMode,
      ...(vocabulary.length > 0 && { vocabulary }),
      ...(micKind !== 'unknown' && { micKind }),
      ...(prewarm && { prewarm }),
    } satisfies RealtimeRequest)
    const headers = { 'Content-Type': 'application/json' }
    const post = () =>
      fetchAuthed(access, address, { headers, body, signal: AbortSignal.timeout(MINT_TIMEOUT_MS) }).catch(
        () => null,
      )

    let response = await post()
    if (!response && prewarm) return { kind: 'error', result: { error: 'network' } }
    response ??= await sleep(RETRY_AFTER_MS, null, { ref: false }).then(post)
    return response ? readResponse(response) : { kind: 'fallback', reason: 'network' }
  }

  return { warmTokenEdge, callTokenEdge }
}
