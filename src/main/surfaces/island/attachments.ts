/*
 * Holds the files that the user picks until an ask has read them and they are cleared. Picking
 * reads the files one by one into a shared list, and each text leaves less room for the ones after
 * it. The contents are kept from that moment, so a later change on disk doesn't reach the ask.
 * Reading for an ask marks the files with its id and leaves them in the list; clearing by that id
 * then removes just the marked ones.
 */
import { open } from 'node:fs/promises'
import { basename, extname } from 'node:path'
import { buffer } from 'node:stream/consumers'
import type { FilePicker, FileRequest } from '../../../platform/file-picker.ts'
import type { PickedAttachment } from '../../../shared/island/records.ts'
import { wrapUntrusted } from '../../../shared/safety/untrusted.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { commentsAbove } from '../../documents/comments.ts'
import { readDocument } from '../../documents/read-document.ts'
import { postIslandNotice } from '../island-notices.ts'

/**
 * Up to this size a picture with a known extension goes out unchanged. A larger one goes through
 * `readDocument`, which may return a smaller version.
 */
export const MAX_IMAGE_BYTES = 4 * 1024 * 1024
export const MAX_TEXT_BYTES_EACH = 60_000
/**
 * Counts the text shown from the files, without names, fences or notes about a cut.
 */
const MAX_TEXT_BYTES_TOTAL = 120_000

/**
 * HEIC and HEIF can be picked but are absent here, so they take the way through `readDocument`,
 * which returns them as another type of picture.
 */
const IMAGE_MEDIA = new Map([
  ['.png', 'image/png'],
  ['.jpg', 'image/jpeg'],
  ['.jpeg', 'image/jpeg'],
  ['.webp', 'image/webp'],
])
const IMAGES = ['png', 'jpg', 'jpeg', 'webp', 'heic', 'heif']
const DOCUMENTS = ['pdf', 'docx', 'xlsx']
const TEXTS = 'txt md js ts tsx jsx py json csv html css sql yml yaml log'.split(' ')

/**
 * The last filter lets the user pick anything, so `readAttachment` has to cope with any kind of
 * file.
 */
const REQUEST: FileRequest = {
  title: 'Attach context files',
  buttonLabel: 'Attach',
  filters: [
    { name: 'Context files', extensions: [...TEXTS, ...DOCUMENTS, ...IMAGES] },
    { name: 'Text & code', extensions: [...TEXTS, 'mjs', 'cjs', 'sh', 'xml', 'toml', 'ini'] },
    { name: 'Images', extensions: IMAGES },
    { name: 'Documents', extensions: DOCUMENTS },
    { name: 'All files', extensions: ['*'] },
  ],
}

interface PendingAttachment {
  name: string
  path: string
  /**
   * The size on disk, which can be more than `content` holds when a text was cut.
   */
  size: number
  kind: 'image' | 'text'
  /** A data URL for an image. */
  content: string
  /** What it takes of the total for texts. */
  textBytes: number
  /** The last ask that read it. */
  readBy?: string
}

const log = (line: string) => console.log(`[jarn-attach] ${line}`)

const pdfPlaceholder = (name: string) =>
  `PDF: ${name}\n(This is a PDF document the user attached as context named "${name}". Its text could not be extracted; answer from the name and the rest of the conversation.)`

const dataUrl = (media: string, bytes: Buffer) => `data:${media};base64,${bytes.toString('base64')}`

const CUT_NOTE = '(The file goes on, but only its beginning was attached.)'

/** As many characters as the bytes hold. */
const withinBytes = (text: string, max: number): string =>
  new TextDecoder().decode(Buffer.from(text).subarray(0, max), { stream: true })

/** Returns null for a file that is over a limit, and for one that is neither a picture nor a text. */
async function readAttachment(path: string, textRoom: number): Promise<PendingAttachment | null> {
  const name = basename(path)
  const extension = extname(path).toLowerCase()
  const file = await open(path)
  try {
    const { size } = await file.stat()
    const media = IMAGE_MEDIA.get(extension)
    // `end` includes its own byte, hence the - 1. Without `autoClose: false` the stream would
    // close the handle, which the `finally` block below does.
    if (media && size <= MAX_IMAGE_BYTES) {
      // The size is no limit for a file that is growing, or for a link to a device.
      const bytes = await buffer(file.createReadStream({ end: MAX_IMAGE_BYTES - 1, autoClose: false }))
      return { name, path, size, kind: 'image', content: dataUrl(media, bytes), textBytes: 0 }
    }
    // With no room left the file is still read, because a picture or the name of a PDF needs none.
    const room = Math.max(0, Math.min(MAX_TEXT_BYTES_EACH, textRoom))
    const document = await readDocument(file, { enough: room })
    if (document.kind === 'picture') {
      const content = dataUrl(document.mediaType, document.data)
      return { name, path, size, kind: 'image', content, textBytes: 0 }
    }
    if (document.kind === 'text' && room > 0) {
      const { comments = '' } = document
      // Comments in the document get at most half of the room, so that they can't push out its
      // text: 30,000 of 60,000 bytes. If they are longer, the length of the part that fits becomes
      // their limit, now in characters.
      const fitting = withinBytes(comments, room / 2)
      const text = commentsAbove(comments, fitting === comments ? room : fitting.length) + document.text
      const shown = withinBytes(text, room)
      // Either the reader stopped before the end of the document, or the line above shortened what
      // it returned.
      const isCut = document.next !== undefined || shown.length < text.length
      const content = isCut ? `${shown}\n${CUT_NOTE}` : shown
      return { name, path, size, kind: 'text', content, textBytes: Buffer.byteLength(shown) }
    }
    // Reached by a PDF without readable text, and also by one that finds no room. Both stay
    // attached by name.
    if (extension === '.pdf')
      return { name, path, size, kind: 'text', content: pdfPlaceholder(name), textBytes: 0 }
    // A text gets this far only when the room is 0.
    log(
      document.kind === 'text'
        ? `skipped text "${name}" — ~120KB total text cap reached`
        : `skipped "${name}" — it is no text`,
    )
    return null
  } finally {
    // Also runs when reading throws. The error then goes on to `pickAndReadFiles`, which counts
    // the file as refused.
    await file.close()
  }
}

export type Attachments = ReturnType<typeof createAttachments>

/** Holds the files that the user attached in the island until an ask takes them. `onChange` receives all of them. */
export function createAttachments(picker: FilePicker, onChange: (files: PickedAttachment[]) => void) {
  let pending: (PendingAttachment & { id: string })[] = []
  // Not reset by clearing, so an id isn't given out twice.
  let lastId = 0

  const listed = () => pending.map(({ id, name, size }) => ({ id, name, size }))

  // Worked out from the list each time, so clearing files gives their room back. After texts of
  // 60,000 and 59,999 bytes, 1 byte is left.
  const textRoom = () => pending.reduce((room, { textBytes }) => room - textBytes, MAX_TEXT_BYTES_TOTAL)

  function keepOnly(kept: typeof pending): void {
    // Comparing lengths is enough because the callers pass a part of `pending`: the same length
    // means that nothing goes.
    if (kept.length === pending.length) return
    log(`cleared ${pending.length - kept.length} attachment(s)`)
    pending = kept
    onChange(listed())
  }

  return {
    /** Opens the file dialog. Returns the files that this call added. */
    async pickAndReadFiles(): Promise<PickedAttachment[]> {
      const paths = await picker.pickFiles(REQUEST).catch((error) => {
        console.warn('[jarn-attach] file picker failed:', messageOf(error))
        return []
      })
      if (paths.length === 0) return []
      const added: PickedAttachment[] = []
      const refused: string[] = []
      // Must stay one after another: `textRoom()` has to count the texts that earlier rounds
      // added, or several files would claim the same room.
      for (const path of paths) {
        // The handler returns undefined, so a file that failed to read is refused below like one
        // that gave null.
        const attachment = await readAttachment(path, textRoom()).catch((error) =>
          console.warn('[jarn-attach] failed to read a picked file (skipping):', messageOf(error)),
        )
        if (!attachment) {
          refused.push(basename(path))
          continue
        }
        const id = `att_${++lastId}`
        pending.push({ ...attachment, id })
        added.push({ id, name: attachment.name, size: attachment.size })
      }
      onChange(listed())
      if (refused.length > 0)
        postIslandNotice(`Not attached, because too large or unreadable: ${refused.join(', ')}`)
      log(`picked ${added.length} file(s); ${pending.length} attachment(s) pending`)
      return added
    },

    /** Returns the texts, fenced as untrusted data, and the images as data URLs. */
    attachedFiles(askId?: string): { text: string; images: string[] } {
      // A later read replaces the mark. One without an id removes it, and `clearReadBy` for the
      // earlier ask then keeps the files.
      for (const attachment of pending) attachment.readBy = askId
      const texts = pending.filter(({ kind }) => kind === 'text')
      return {
        text: texts
          .map(({ name, content }) => wrapUntrusted('attached file', `${name}\n${content}`))
          .join('\n\n'),
        images: pending.filter(({ kind }) => kind === 'image').map(({ content }) => content),
      }
    },

    paths: (): string[] => pending.map(({ path }) => path),

    /** Files that were picked after the ask had read stay for the next ask. */
    clearReadBy: (askId: string): void => keepOnly(pending.filter(({ readBy }) => readBy !== askId)),
    clearAll: (): void => keepOnly([]),
  }
}
