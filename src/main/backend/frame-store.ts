import { createHash } from 'node:crypto'
import type { FrameMediaType, FrameReference } from '../../shared/backend/protocol/computer-turn.ts'

/** A screenshot, identified by its content. */
export interface StoredFrame {
  id: string
  mediaType: FrameMediaType
  base64: string
  /** The number of bytes. */
  size: number
  width?: number
  height?: number
}

/** How a frame was last sent: as a picture, by its reference, or not at all. */
type FrameForm = 'inline' | 'ref' | 'gone'

interface FrameMeta {
  askId: string
  width?: number
  height?: number
}

export type UploadFrame = (frame: StoredFrame) => Promise<FrameReference | undefined>

/** Sizes are counted in characters of Base64, the form in which frames are sent. */
export interface FrameLimits {
  maxCharsPerAsk: number
  /** The size to which an ask's frames are trimmed once they exceed the limit. */
  keepCharsPerAsk: number
  maxFramesPerAsk: number
  /** The limit for finished asks. An ask counts as finished after `askIdleMs` without a frame. */
  maxAsks: number
  maxLiveAsks: number
  maxTotalChars: number
  askIdleMs: number
  now(): number
}

const FRAME_RING_MAX_CHARS = 32_000_000
const FRAME_RING_KEEP_CHARS = 24_000_000
const FRAME_RING_MAX_FRAMES = 48
const FRAME_STORE_MAX_ASKS = 4
const FRAME_STORE_MAX_LIVE_ASKS = 12
const FRAME_STORE_MAX_TOTAL_CHARS = 96_000_000
const FRAME_ASK_IDLE_MS = 10 * 60_000
const MAX_KNOWN = 1000
const MAX_ASK_ID = 80
/** A reference this close to expiry may be gone when the backend reads it. */
const FRAME_REF_SAFETY_MS = 60_000
const FRAME_UPLOAD_RETRY_MS = 30_000

interface Ask {
  lastPut: number
  /** The frames that the ask holds, oldest first. */
  ring: string[]
  /** Every frame that it has stored, most recent last, including those that were trimmed. */
  owned: Set<string>
}

/** The state of a frame's upload, which outlives the frame. */
interface Known {
  reference?: FrameReference
  failedAt?: number
  sentAs?: FrameForm
  /** Stays set when the frame is sent again. */
  wasGone?: boolean
}

function decode(bytes: string | Uint8Array): Buffer {
  if (typeof bytes !== 'string') return Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  return Buffer.from(bytes.startsWith('data:') ? bytes.slice(bytes.indexOf(',') + 1) : bytes, 'base64')
}

function sniff(bytes: Buffer): FrameMediaType | undefined {
  if (bytes.length < 12) return undefined
  if (bytes.readUIntBE(0, 3) === 0xffd8ff) return 'image/jpeg'
  if (bytes.readUInt32BE(0) === 0x89504e47) return 'image/png'
  const container = bytes.toString('latin1', 0, 4) + bytes.toString('latin1', 8, 12)
  return container === 'RIFFWEBP' ? 'image/webp' : undefined
}

export type FrameStore = ReturnType<typeof createFrameStore>

/** Holds the screenshots of the running asks in memory, each picture once, and knows which were uploaded. */
export function createFrameStore({
  maxCharsPerAsk = FRAME_RING_MAX_CHARS,
  keepCharsPerAsk = FRAME_RING_KEEP_CHARS,
  maxFramesPerAsk = FRAME_RING_MAX_FRAMES,
  maxAsks = FRAME_STORE_MAX_ASKS,
  maxLiveAsks = FRAME_STORE_MAX_LIVE_ASKS,
  maxTotalChars = FRAME_STORE_MAX_TOTAL_CHARS,
  askIdleMs = FRAME_ASK_IDLE_MS,
  now = Date.now,
}: Partial<FrameLimits> = {}) {
  const frames = new Map<string, { frame: StoredFrame; holders: Set<string> }>()
  const asks = new Map<string, Ask>()
  const knowledge = new Map<string, Known>()
  const uploads = new Map<string, Promise<FrameReference | null>>()

  const charsOf = (ids: Iterable<string>) =>
    [...ids].reduce((chars, id) => chars + (frames.get(id)?.frame.base64.length ?? 0), 0)

  function knownOf(id: string): Known {
    let known = knowledge.get(id)
    if (known) return known
    known = {}
    knowledge.set(id, known)
    for (const old of knowledge.keys()) {
      if (knowledge.size <= MAX_KNOWN) break
      if (!frames.has(old)) knowledge.delete(old)
    }
    return known
  }

  function liveReference(id: string): FrameReference | null {
    const reference = knowledge.get(id)?.reference
    return reference && now() < reference.expiresAt - FRAME_REF_SAFETY_MS ? reference : null
  }

  function release(id: string, askId: string): void {
    const held = frames.get(id)
    held?.holders.delete(askId)
    if (held?.holders.size === 0) frames.delete(id)
  }

  function trim({ ring }: Ask, askId: string): void {
    let chars = charsOf(ring)
    if (ring.length <= maxFramesPerAsk && chars <= maxCharsPerAsk) return
    const keepFrames = Math.max(1, Math.floor(maxFramesPerAsk * 0.75))
    const keepChars = Math.min(keepCharsPerAsk, maxCharsPerAsk)
    while (ring.length > 1 && (ring.length > keepFrames || chars > keepChars)) {
      const oldest = ring.shift()!
      chars -= charsOf([oldest])
      release(oldest, askId)
    }
  }

  function rememberOwned({ owned, ring }: Ask, id: string): void {
    owned.delete(id)
    owned.add(id)
    for (const old of owned) {
      if (owned.size <= MAX_KNOWN) break
      if (!ring.includes(old)) owned.delete(old)
    }
  }

  /** Drops the asks that have been idle the longest, never the one named by `keep`. */
  function boundAsks(keep: string): void {
    const others = [...asks].filter(([askId]) => askId !== keep).sort(([, a], [, b]) => a.lastPut - b.lastPut)
    let over = others.filter(([, { lastPut }]) => now() - lastPut >= askIdleMs).length
    for (const [askId] of others) {
      const tooMany = over > maxAsks || asks.size > Math.max(1, maxLiveAsks)
      if (!tooMany && charsOf(frames.keys()) <= maxTotalChars) return
      dropAsk(askId)
      over -= 1
    }
  }

  function dropAsk(givenId: string): string[] {
    const askId = givenId.slice(0, MAX_ASK_ID)
    const ask = asks.get(askId)
    if (!ask) return []
    asks.delete(askId)
    const free = new Set<string>()
    for (const id of new Set([...ask.owned, ...ask.ring])) {
      release(id, askId)
      if (frames.has(id) || [...asks.values()].some(({ owned }) => owned.has(id))) continue
      const reference = liveReference(id)
      if (reference) free.add(reference.ref)
      knowledge.delete(id)
    }
    return [...free]
  }

  async function uploadOnce(frame: StoredFrame, upload: UploadFrame): Promise<FrameReference | null> {
    const reference = await upload(frame).catch(() => undefined)
    const known = knownOf(frame.id)
    if (reference?.ref && Number.isFinite(reference.expiresAt) && reference.expiresAt > now()) {
      known.reference = reference
      known.failedAt = undefined
      return liveReference(frame.id)
    }
    known.failedAt = now()
    return null
  }

  return {
    /**
     * Stores a picture (bytes, Base64 or a data URL) for an ask. Returns its id, or an empty string for
     * invalid input.
     */
    putFrame(given: string | Uint8Array, meta: FrameMeta): string {
      const askId = meta.askId.slice(0, MAX_ASK_ID)
      const bytes = decode(given)
      const mediaType = sniff(bytes)
      if (!askId || !mediaType) return ''
      const id = `fr_${createHash('sha256').update(bytes).digest('hex').slice(0, 32)}`
      let held = frames.get(id)
      if (!held) {
        const frame: StoredFrame = { id, mediaType, base64: bytes.toString('base64'), size: bytes.length }
        if (Number.isFinite(meta.width)) frame.width = meta.width
        if (Number.isFinite(meta.height)) frame.height = meta.height
        held = { frame, holders: new Set() }
        frames.set(id, held)
      }
      const ask = asks.get(askId) ?? { lastPut: 0, ring: [], owned: new Set() }
      asks.set(askId, ask)
      ask.lastPut = now()
      rememberOwned(ask, id)
      if (!held.holders.has(askId)) {
        held.holders.add(askId)
        ask.ring.push(id)
        trim(ask, askId)
      }
      boundAsks(askId)
      const known = knownOf(id)
      // The screen shows this picture again, so the model must see it again.
      if (known.sentAs === 'gone') known.sentAs = undefined
      return id
    },

    resolveFrame: (id: string): StoredFrame | null => frames.get(id)?.frame ?? null,

    /** Returns the uploaded copy's reference while it is safely before expiry. */
    liveReference,

    /**
     * Returns a live reference, uploading first if needed. Concurrent callers share one upload. Returns null
     * on failure.
     */
    ensureReference(id: string, upload: UploadFrame): Promise<FrameReference | null> {
      const reference = liveReference(id)
      if (reference) return Promise.resolve(reference)
      const running = uploads.get(id)
      if (running !== undefined) return running
      const frame = frames.get(id)?.frame
      const failedAt = knowledge.get(id)?.failedAt ?? Number.NEGATIVE_INFINITY
      if (!frame || now() - failedAt < FRAME_UPLOAD_RETRY_MS) return Promise.resolve(null)
      const started = uploadOnce(frame, upload).finally(() => uploads.delete(id))
      uploads.set(id, started)
      return started
    },

    sentAs: (id: string): FrameForm | undefined => knowledge.get(id)?.sentAs,
    /** Whether the frame was ever left out of a turn. */
    wasGone: (id: string): boolean => knowledge.get(id)?.wasGone === true,
    markSent(id: string, form: FrameForm): void {
      const known = knownOf(id)
      known.sentAs = form
      known.wasGone ||= form === 'gone'
    },

    /** Drops every reference. Returns the live ones, for the caller to release. */
    forgetReferences(): string[] {
      const live = new Set<string>()
      for (const [id, known] of knowledge) {
        const reference = liveReference(id)
        if (reference) live.add(reference.ref)
        known.reference = undefined
        if (known.sentAs === 'ref') known.sentAs = 'inline'
      }
      return [...live]
    },

    /** Drops an ask. Returns the references that no ask needs any more, for the caller to release. */
    dropAsk,

    stats: () => ({
      asks: asks.size,
      frames: frames.size,
      chars: charsOf(frames.keys()),
      references: [...knowledge.keys()].filter(liveReference).length,
    }),
  }
}
