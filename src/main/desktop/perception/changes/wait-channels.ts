import { randomUUID } from 'node:crypto'
import type { MessageEndpoint } from '../../../../platform/messages.ts'
import type { Page } from '../../../../platform/pages.ts'
import { normalizeEffectWait } from '../../../../shared/effect-wait/request.ts'
import { type EffectFeed, type EffectWaitResult, waitForEffect } from '../../../../shared/effect-wait/wait.ts'
import { asObject, textOr } from '../../../../shared/util/json.ts'
import { NO_PAGE } from '../../../ipc/own-pages.ts'
import { handlePlainChannel } from '../../../ipc/plain-channels.ts'
import { span } from '../../../telemetry/trace/spans.ts'
import { normalizeTakeoverWait, type TakeoverFeed, waitForTakeover } from './takeover.ts'

const fromNone = { callers: NO_PAGE }

const REQUEST_ID_MAX = 80
const NO_EFFECT_WAIT: EffectWaitResult = { status: 'unavailable', signals: [], elapsedMs: 0 }
const NO_TAKEOVER_WAIT = { status: 'unavailable' } as const

type Messages = Pick<MessageEndpoint, 'handle'>
type Sender = { sender: Pick<Page, 'id' | 'on'> }

/** The pages' running waits. A page can cancel only its own, which also end with the page. */
function createPageWaits() {
  const waits = new Map<string, AbortController>()
  const keyOf = ({ sender }: Sender, requestId: string) =>
    `${sender.id}:${requestId.slice(0, REQUEST_ID_MAX)}`

  return {
    /** Returns null when the page already has a wait with this request's id. */
    async run<Result>(
      event: Sender,
      request: unknown,
      wait: (signal: AbortSignal) => Promise<Result>,
    ): Promise<Result | null> {
      const key = keyOf(event, textOr(asObject(request)?.requestId, '') || randomUUID())
      if (waits.has(key)) return null
      const controller = new AbortController()
      waits.set(key, controller)
      const unsubscribe = event.sender.on('destroyed', () => controller.abort())
      try {
        return await wait(controller.signal)
      } finally {
        waits.delete(key)
        unsubscribe()
      }
    },

    cancel(event: Sender, requestId: unknown): void {
      if (typeof requestId === 'string') waits.get(keyOf(event, requestId))?.abort()
    },
  }
}

/** Lets pages wait for an action's effect. `adjust` applies a system's minimum times to the raw request. */
export function registerEffectWaitIpc(
  messages: Messages,
  feed: EffectFeed,
  adjust = (raw: unknown) => raw,
): void {
  const waits = createPageWaits()
  handlePlainChannel(messages, 'jarn:effectWait:cancel', fromNone, waits.cancel)
  handlePlainChannel(messages, 'jarn:effectWait', fromNone, async (event, raw) => {
    const request = normalizeEffectWait(adjust(raw), Date.now())
    if (!request) return NO_EFFECT_WAIT
    const traced = (signal: AbortSignal) =>
      span('perception.effectWait', { kind: request.kind }, () => waitForEffect(request, feed, signal), {
        endArgs: ({ status }) => ({ status }),
      })
    return (await waits.run(event, raw, traced)) ?? NO_EFFECT_WAIT
  })
}

/** Lets pages wait for another app or a dialog to take the screen. Only Windows has a feed. */
export function registerTakeoverIpc(messages: Messages, feed: TakeoverFeed | undefined): void {
  const waits = createPageWaits()
  handlePlainChannel(messages, 'jarn:takeoverWait:cancel', fromNone, waits.cancel)
  handlePlainChannel(messages, 'jarn:takeoverWait', fromNone, async (event, raw) => {
    const request = normalizeTakeoverWait(raw)
    if (!request || !feed?.available()) return NO_TAKEOVER_WAIT
    const wait = (signal: AbortSignal) =>
      waitForTakeover(feed, request.after, request.maxMs, process.pid, signal)
    return (await waits.run(event, raw, wait)) ?? NO_TAKEOVER_WAIT
  })
}
