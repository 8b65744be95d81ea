/*
 * Registers the channels through which pages call three backend functions: the memory routes, the
 * grounding of candidates and the guide. Each handler takes untyped input from the page, checks or
 * trims it, sends it with its own timeout and turns the response into a plain reply with `ok`,
 * `status` and `body`. The speech channels are registered from here too and share the same page
 * proxy. Guide calls are held by request id, so that a second channel can abort them.
 */
import type { GroundRequest } from '../../shared/backend/protocol/asks.ts'
import type { DeviceOwner } from '../../shared/backend/protocol/user-choices.ts'
import { EDGE_PROXY_IPC } from '../../shared/ipc/backend.ts'
import { cutValue } from '../../shared/util/cut-text.ts'
import { asObject, parseJson } from '../../shared/util/json.ts'
import { createAbortableCalls } from './abortable-calls.ts'
import { modelTierHeaders } from './model-tier.ts'
import { createPageProxy, type HandleChannel } from './page-channel.ts'
import { registerSpeechProxy, type SpeechProxyDeps } from './page-speech.ts'

export interface EdgeProxyDeps extends SpeechProxyDeps {
  getDeviceId(): Promise<string>
}

const VIBE_MEMORY_TIMEOUT_MS = 4000
const AX_GROUND_TIMEOUT_MS = 15_000
const GUIDE_TIMEOUT_MS = 30_000
/**
 * The route is appended to the path unchanged, so only an exact match gets through. The type is
 * `unknown[]` so that `includes` accepts whatever the page sent.
 */
const ALLOWED_VIBE_ROUTES: unknown[] = ['', '/urls', '/save_url', '/goal', '/set_goal']
const MAX_CANDIDATES = 20

async function readAnswer(response: Response) {
  return { ok: response.ok, status: response.status, body: parseJson(await response.text()) ?? null }
}

/** Lets pages use the backend's functions beside the router and the answers. */
export function registerEdgeProxyIpc(handle: HandleChannel, deps: EdgeProxyDeps): void {
  const { getAccessToken, getDeviceId } = deps
  const proxy = createPageProxy(handle, deps)
  const { serve, send, sendJson } = proxy
  registerSpeechProxy(handle, proxy, deps)

  /** A signed-out user's choices are stored for the device. */
  async function deviceOfSignedOut(): Promise<string> {
    // An unreadable session fails the call, so that its user's choices are not stored for the device.
    return (await getAccessToken()) ? '' : getDeviceId().catch(() => '')
  }
  const noAnswer = { ok: false, status: 0, body: null }
  serve(EDGE_PROXY_IPC.vibeMemory, noAnswer, async ({ route, body }) => {
    // Refused before the session or the device id is looked up, and nothing is sent.
    if (!ALLOWED_VIBE_ROUTES.includes(route)) return { ...noAnswer, status: 400 }
    const path = `desktop-vibe-memory${route}`
    const distinctId = await deviceOfSignedOut()
    const device: DeviceOwner | undefined = distinctId ? { distinctId } : undefined
    // A body selects the JSON call, and its absence the GET below. `device` is spread last, so for
    // a signed-out user its `distinctId` wins over one in the page's body.
    if (body)
      return readAnswer(await sendJson(path, VIBE_MEMORY_TIMEOUT_MS, { ...asObject(body), ...device }))
    const query = device ? `?${new URLSearchParams(device)}` : ''
    const headers = { 'Content-Type': 'application/json' }
    return readAnswer(await send(path + query, VIBE_MEMORY_TIMEOUT_MS, { method: 'GET', headers }))
  })

  serve(EDGE_PROXY_IPC.axGround, { ...noAnswer, body: {} }, async ({ ask, candidates, model }) => {
    const rows: unknown[] = Array.isArray(candidates) ? candidates : []
    const request: GroundRequest = {
      ask: cutValue(ask, 500),
      candidates: rows.slice(0, MAX_CANDIDATES).map((row) => {
        // A row that is not an object still yields a candidate, with an undefined index. The index
        // of a proper row is passed on unchanged.
        const { index, label, role } = asObject(row) ?? {}
        return { index, label: cutValue(label, 200), role: cutValue(role, 40) }
      }),
    }
    const headers = modelTierHeaders(model)
    const answer = await readAnswer(
      await sendJson('desktop-ax-ground', AX_GROUND_TIMEOUT_MS, request, { headers }),
    )
    return { ...answer, body: answer.body ?? {} }
  })

  const guides = createAbortableCalls()
  // Without a string id the call runs under a random one. The page is not told that id, so it
  // cannot abort such a call.
  serve(EDGE_PROXY_IPC.guide, { ...noAnswer, error: 'not-configured' }, ({ requestId, body }) =>
    guides.run(typeof requestId === 'string' ? requestId : crypto.randomUUID(), async (signal) => {
      try {
        // The `await` keeps a rejection inside this `try`. `Object(body)` turns null or undefined
        // into an empty object.
        return await readAnswer(await sendJson('extension-guide', GUIDE_TIMEOUT_MS, Object(body), { signal }))
      } catch (error) {
        // An abort by the page and an expired timeout both become 'aborted'. Anything else, such
        // as the TypeError of a failed fetch, becomes 'network'.
        const stopped = ['AbortError', 'TimeoutError'].includes((error as Error).name)
        return { ...noAnswer, error: stopped ? 'aborted' : 'network' }
      }
    }),
  )
  handle(EDGE_PROXY_IPC.guideAbort, (_event, requestId) => guides.abort(requestId))
}
