import type { TurnMessage } from '../../shared/backend/protocol/computer-turn.ts'
import { asObject } from '../../shared/util/json.ts'
import { untilAborted } from '../../shared/util/until-aborted.ts'
import type { FrameStore, StoredFrame, UploadFrame } from './frame-store.ts'

/** How many frames were sent as pictures, as references and as stubs. */
export interface FrameSendCounts {
  inline: number
  refs: number
  stubs: number
}

interface FramePlacement {
  frames: FrameStore
  /** Whether the backend accepts references. A forbidden upload turns this off. */
  refsOn(): boolean
  upload: UploadFrame
  uploadWaitMs: number
  /** Characters of Base64 that the pictures of one request may have together. */
  budget: number
  signal: AbortSignal
}

const FRAME_STUB_TEXT = '[An earlier screenshot was here.]'
const STUB = { type: 'text', text: FRAME_STUB_TEXT }

/** Maps every frame block, including those inside tool results. */
function mapFrames<Content, Block>(content: Content, change: (id: string) => Block): Content | Block[] {
  if (!Array.isArray(content)) return content
  return content.map((block) => {
    const { type, id, content: inner } = asObject(block) ?? {}
    if (type === 'frame' && typeof id === 'string') return change(id)
    return type === 'tool_result' ? { ...block, content: mapFrames(inner, change) } : block
  })
}

/**
 * Puts the screenshots into the messages: as a reference to an uploaded copy, as a picture, or as a stub when
 * neither can be had. A frame keeps its form from turn to turn, so that the model's cache of the conversation holds.
 */
export async function inflateFrames(
  messages: TurnMessage[],
  { frames, refsOn, upload, uploadWaitMs, budget, signal }: FramePlacement,
): Promise<{ messages: TurnMessage[]; counts: FrameSendCounts }> {
  const counts: FrameSendCounts = { inline: 0, refs: 0, stubs: 0 }
  /** How often each frame is used, in the order of its last use. */
  const uses = new Map<string, number>()
  for (const { content } of messages)
    mapFrames(content, (id) => {
      const count = (uses.get(id) ?? 0) + 1
      uses.delete(id)
      uses.set(id, count)
    })
  if (uses.size === 0) return { messages, counts }

  if (refsOn()) {
    const unsent = [...uses.keys()].filter((id) => !frames.sentAs(id))
    const uploads = Promise.all(unsent.map((id) => frames.ensureReference(id, upload)))
    const wait = AbortSignal.any([signal, AbortSignal.timeout(uploadWaitMs)])
    // Uploads that finish later are used by later turns.
    await untilAborted(uploads, wait).catch(() => {})
    signal.throwIfAborted()
  }

  const placed = new Map<string, { form: keyof FrameSendCounts; block: TurnMessage['content'][number] }>()
  const pictures: StoredFrame[] = []
  for (const id of uses.keys()) {
    const sentAs = frames.sentAs(id)
    if (sentAs === 'gone') continue
    const reference = refsOn() && sentAs !== 'inline' && frames.liveReference(id)
    const frame = frames.resolveFrame(id)
    if (reference) {
      const source = { type: 'frame_ref', ref: reference.ref }
      placed.set(id, { form: 'refs', block: { type: 'image', source } })
      frames.markSent(id, 'ref')
    } else if (frame) pictures.push(frame)
  }

  const weigh = ({ id, base64 }: StoredFrame) => base64.length * uses.get(id)!
  let weight = pictures.reduce((sum, frame) => sum + weigh(frame), 0)
  // Trims to well below the budget, so that not every turn drops another frame.
  if (weight > budget)
    while (pictures.length > 1 && weight > budget * 0.75) weight -= weigh(pictures.shift()!)
  for (const { id, mediaType, base64 } of pictures) {
    const source = { type: 'base64', media_type: mediaType, data: base64 }
    placed.set(id, { form: 'inline', block: { type: 'image', source } })
    frames.markSent(id, 'inline')
  }
  for (const id of uses.keys()) if (!placed.has(id)) frames.markSent(id, 'gone')

  /** The model takes its thinking back only while everything before it is as it was, each picture too. */
  let isChanged = false
  const place = (id: string) => {
    isChanged ||= frames.wasGone(id)
    const { form, block } = placed.get(id) ?? { form: 'stubs', block: STUB }
    counts[form] += 1
    return block
  }
  return {
    messages: messages.map((message) => {
      const content = isChanged
        ? message.content.filter(({ type }) => !type.endsWith('thinking'))
        : message.content
      return { ...message, content: mapFrames(content, place) }
    }),
    counts,
  }
}
