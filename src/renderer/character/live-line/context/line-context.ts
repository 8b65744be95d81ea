/*
 * Sends context texts and pictures to the service as user items over the line's channel. A text
 * also updates the list of apps on screen and can tell the goal that a task ended. A picture is
 * measured as a whole message and is shrunk first when it exceeds the limit.
 */
import {
  imageItemEvent,
  MAX_MESSAGE_BYTES,
  textItemEvent,
} from '../../../../shared/voice/realtime/client-events.ts'
import { canvasDownscale } from '../../../shared/ask-routing/intent-screenshot.ts'
import type { Line } from '../line.ts'
import type { LineContext } from '../parts/context.ts'
import { screenAppsAfter } from './screen-text.ts'

const TASK_ENDED_RE = /^\[task (?:ended|done)\]/
const JPEG_PREFIX = 'data:image/jpeg;base64,'

const messageBytes = (dataUrl: string, caption?: string) =>
  new TextEncoder().encode(JSON.stringify(imageItemEvent(dataUrl, caption))).length

/** Returns the picture at a size that fits one data-channel message with its caption, or null. */
async function shrunk(dataUrl: string, caption?: string): Promise<string | null> {
  // Measures the message with an empty picture, so the room left already allows for the caption
  // and the JSON around it.
  const room = MAX_MESSAGE_BYTES - messageBytes(JPEG_PREFIX, caption)
  const smaller = await canvasDownscale(dataUrl.slice(dataUrl.indexOf(',') + 1), room)
  if (!smaller) console.warn('[jarn-realtime] a picture could not be made small enough to send')
  return smaller ? JPEG_PREFIX + smaller : null
}

export function createLineContext({ channel, goal }: Pick<Line, 'channel' | 'goal'>): LineContext {
  let screenApps: readonly string[] = []
  return {
    // A getter, because injectContext replaces the array and a plain property would keep showing
    // the first one.
    get screenApps() {
      return screenApps
    },

    injectContext(text) {
      // This and the list of apps are updated before the send, so they change even when the
      // channel is closed and the result is false.
      if (TASK_ENDED_RE.test(text)) goal.noteTaskEnded()
      screenApps = screenAppsAfter(text, screenApps)
      return channel.send(textItemEvent('user', text))
    },

    async injectImage(dataUrl, caption) {
      if (!dataUrl.startsWith('data:image/') || !channel.isOpen) return false
      // A picture that fits is sent before this call returns, so that a reply requested next sees it.
      const fits = messageBytes(dataUrl, caption) <= MAX_MESSAGE_BYTES
      const picture = fits ? dataUrl : await shrunk(dataUrl, caption)
      return picture !== null && channel.send(imageItemEvent(picture, caption))
    },
  }
}
