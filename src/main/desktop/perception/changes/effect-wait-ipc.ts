import { randomUUID } from 'node:crypto'
import type { MessageEndpoint } from '../../../../platform/messages.ts'
import { normalizeEffectWait } from '../../../../shared/effect-wait/request.ts'
import { type EffectFeed, type EffectWaitResult, waitForEffect } from '../../../../shared/effect-wait/wait.ts'
import { EFFECT_WAIT_CANCEL_CHANNEL, EFFECT_WAIT_CHANNEL } from '../../../../shared/ipc/perception.ts'
import { asObject, textOr } from '../../../../shared/util/json.ts'
import { handlePlainChannel } from '../../../ipc/plain-channels.ts'
import { span } from '../../../telemetry/trace/spans.ts'

const REQUEST_ID_MAX = 80
const UNAVAILABLE: EffectWaitResult = { status: 'unavailable', signals: [], elapsedMs: 0 }

const keyOf = (pageId: number, requestId: string) => `${pageId}:${requestId.slice(0, REQUEST_ID_MAX)}`

/** Lets pages wait for an action's effect. A page can cancel only its own waits, which also end with the page. */
export function registerEffectWaitIpc(
  messages: Pick<MessageEndpoint, 'handle'>,
  feed: () => EffectFeed,
): void {
  const waits = new Map<string, AbortController>()

  handlePlainChannel(messages, EFFECT_WAIT_CHANNEL, async ({ sender }, raw) => {
    const request = normalizeEffectWait(raw, Date.now())
    const key = keyOf(sender.id, textOr(asObject(raw)?.requestId, '') || randomUUID())
    if (!request || waits.has(key)) return UNAVAILABLE
    const controller = new AbortController()
    waits.set(key, controller)
    const unsubscribe = sender.on('destroyed', () => controller.abort())
    try {
      const wait = () => waitForEffect(request, feed(), controller.signal)
      return await span('perception.effectWait', { kind: request.kind }, wait, {
        endArgs: ({ status }) => ({ status }),
      })
    } finally {
      waits.delete(key)
      unsubscribe()
    }
  })

  handlePlainChannel(messages, EFFECT_WAIT_CANCEL_CHANNEL, ({ sender }, requestId) => {
    if (typeof requestId === 'string') waits.get(keyOf(sender.id, requestId))?.abort()
  })
}
