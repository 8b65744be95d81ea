import { isPlainObject } from '../../shared/util/json.ts'
import type { FrameMessage, HostMessage, Pong } from '../shared/character/messages.ts'

/** A message's fields are unchecked: any window may post to a frame. */
type Handlers = {
  [Type in HostMessage['type']]?: (message: Record<string, unknown>, event: MessageEvent) => void
}

export const postToHost = (message: FrameMessage) => parent.postMessage(message, '*')

export function onHostMessages(handlers: Handlers): void {
  const byType = new Map(Object.entries(handlers))
  addEventListener('message', (event) => {
    const message: unknown = event.data
    if (isPlainObject(message)) byType.get(String(message.type))?.(message, event)
  })
}

/** Returns the handler for "jarn-pose-ping". An SVG drawing has no graphics context that it could lose. */
export const answerPings =
  (char: string, alive: () => boolean) =>
  ({ nonce }: Record<string, unknown>, { source }: MessageEvent): void => {
    const pong: Pong = { type: 'jarn-pose-pong', nonce, alive: alive(), lost: false, char }
    source?.postMessage(pong, { targetOrigin: '*' })
  }
