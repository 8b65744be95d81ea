/** Screenshots that a user uploads once and then names in turns by reference. They are held in memory only. */
import { randomBytes } from 'node:crypto'
import type {
  FrameMediaType,
  FrameReference,
  FrameRefusal,
} from '../../src/shared/backend/protocol/computer-turn.ts'
import { asObject } from '../../src/shared/util/json.ts'
import { Refusal } from '../http/refusal.ts'
import { imageBlock } from '../model/blocks.ts'

const FRAME_LIFETIME_MS = 30 * 60_000
/** Characters of Base64 that a user's frames may have together. The oldest go first. */
const MAX_CHARS_PER_USER = 64_000_000

interface Frame {
  userId: string
  mediaType: FrameMediaType
  data: string
  timer: NodeJS.Timeout
}

export type Frames = ReturnType<typeof createFrames>

export function createFrames() {
  const frames = new Map<string, Frame>()

  function remove(ref: string): void {
    clearTimeout(frames.get(ref)?.timer)
    frames.delete(ref)
  }

  function trim(userId: string): void {
    const own = [...frames].filter(([, frame]) => frame.userId === userId)
    let chars = own.reduce((sum, [, { data }]) => sum + data.length, 0)
    for (const [ref, { data }] of own.slice(0, -1)) {
      if (chars <= MAX_CHARS_PER_USER) return
      chars -= data.length
      remove(ref)
    }
  }

  function pictureOf(ref: string, userId: string) {
    const frame = frames.get(ref)
    if (frame?.userId !== userId)
      throw new Refusal(409, 'frame_not_found' satisfies FrameRefusal, 'A picture is gone: send it again.')
    return imageBlock(frame.mediaType, frame.data)
  }

  /** Replaces each frame reference by its picture, also inside tool results. */
  const withPictures = (userId: string, blocks: unknown[]): unknown[] =>
    blocks.map((given) => {
      const block = asObject(given)
      if (Array.isArray(block?.content)) return { ...block, content: withPictures(userId, block.content) }
      const source = asObject(block?.source)
      return source?.type === 'frame_ref' ? { ...block, ...pictureOf(String(source.ref), userId) } : given
    })

  return {
    withPictures,

    store(userId: string, mediaType: FrameMediaType, data: string): FrameReference {
      const ref = `frame_${randomBytes(16).toString('hex')}`
      const timer = setTimeout(remove, FRAME_LIFETIME_MS, ref).unref()
      frames.set(ref, { userId, mediaType, data, timer })
      trim(userId)
      return { ref, expiresAt: Date.now() + FRAME_LIFETIME_MS }
    },

    /** Returns how many frames were deleted. */
    release(userId: string, refs: readonly string[]): number {
      const own = refs.filter((ref) => frames.get(ref)?.userId === userId)
      own.forEach(remove)
      return own.length
    },
  }
}
