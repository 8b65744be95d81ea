import { GUIDE_ELEMENTS_MAX, type GuideRequest } from '../../../shared/backend/protocol/guide.ts'
import type { GuideElement } from '../../../shared/desktop/guide-element.ts'
import { asObject, type JsonObject, textOr } from '../../../shared/util/json.ts'
import { presentFields } from '../../../shared/util/present.ts'
import { withoutWaiting } from '../../shared/bridge/without-waiting.ts'
import type { CoachBridge } from './run.ts'

export type GuideEdgeBridge = Pick<CoachBridge, 'edge' | 'getDeviceId' | 'getSession'>
export type GuideEdgeRequest = Omit<GuideRequest, 'elements'> & { elements: readonly GuideElement[] }

/** The reply's body, unchecked. After any status but 200 it has `success` false and the `status`. */
export type GuideEdgeReply = JsonObject

/** Leaves out the elements' values and identities: `state` has what the model may see. */
const guideWireElements = (elements: readonly GuideElement[]) =>
  elements
    .filter(({ inViewport }) => inViewport !== false)
    .slice(0, GUIDE_ELEMENTS_MAX)
    .map(({ index, tag, label, enabled, state }) => ({
      index,
      tag,
      label: label.slice(0, 160),
      ...state,
      ...(enabled === false && { enabled }),
    }))

/** Calls "extension-guide" through the main process, which adds the user's token and has a time limit of its own. */
export async function callGuideEdge(
  jarn: GuideEdgeBridge,
  { elements, history = [], ...request }: GuideEdgeRequest,
  timeoutMs?: number,
): Promise<GuideEdgeReply> {
  const [distinctId, session] = await Promise.all([
    jarn.getDeviceId().catch(() => ''),
    jarn.getSession().catch(() => null),
  ])
  const body = {
    surface: 'desktop',
    ...presentFields(request),
    ask: request.ask,
    elements: guideWireElements(elements),
    history,
    distinctId,
    authUserId: session?.userId ?? null,
  }
  const requestId = crypto.randomUUID()
  const abort = () => withoutWaiting(() => jarn.edge.guideAbort(requestId))
  const timer = timeoutMs === undefined ? undefined : setTimeout(abort, timeoutMs)
  const result = await jarn.edge.guide({ requestId, body }).catch(() => null)
  clearTimeout(timer)
  const reply = asObject(result?.body) ?? {}
  if (result?.status === 200) return reply
  const [kind, message] = [textOr(reply.kind, ''), textOr(reply.message, '')]
  return { success: false, status: result?.status ?? 0, ...presentFields({ kind, message }) }
}
