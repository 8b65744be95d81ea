import { asObject, parseJson } from '../../../../shared/util/json.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'
import { type EdgeClientDeps, fetchAuthed } from '../../../backend/call-frame.ts'
import { edgeEndpoint } from '../../../config/function-address.ts'
import { type DebugRoute, readFields, refuse } from '../route.ts'

const INTENT_REPLAY_SLUGS = ['desktop-intent', 'desktop-intent-next', 'desktop-loop']
const BODY_MAX = 64_000
const TIMEOUT_MS = 30_000

function intentReplayInput(text: string) {
  const fields = text.length <= BODY_MAX ? readFields(text) : {}
  const slug = INTENT_REPLAY_SLUGS.find((known) => known === fields.slug)
  const body = asObject(fields.body)
  return slug && body ? { slug, body } : null
}

/** Sends a stored request to a backend function as the user, and returns the raw reply, whatever its status. */
export function intentReplayRoute(access: EdgeClientDeps): DebugRoute {
  return async (text) => {
    const request = intentReplayInput(text)
    if (!request)
      return refuse(
        400,
        'slug (desktop-intent, desktop-intent-next, or desktop-loop) and an object body required',
      )
    const address = edgeEndpoint(access.supabaseUrl, request.slug)
    if (!address) return refuse(503, 'no edge access yet')
    try {
      const response = await fetchAuthed(access, address, {
        headers: { 'content-type': 'application/json' },
        body: JSON.stringify(request.body),
        signal: AbortSignal.timeout(TIMEOUT_MS),
      })
      return { body: { ok: true, status: response.status, body: parseJson(await response.text()) ?? {} } }
    } catch (error) {
      return refuse(502, messageOf(error))
    }
  }
}
