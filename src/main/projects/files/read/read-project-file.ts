import { constants, type Stats } from 'node:fs'
import { lstat, open } from 'node:fs/promises'
import { settledWithin } from '../../../../shared/util/settled-within.ts'
import { commentsAbove } from '../../../documents/comments.ts'
import { FAULT_LINES, isPdf, readDocument } from '../../../documents/read-document.ts'
import { decoderOf, encodingOf, HEAD_BYTES } from '../../../documents/text/encoding.ts'
import { BINARY_NAMES } from './binary-formats.ts'
import { imageDimensions } from './image-dimensions.ts'
import { lineWindow, type TextSource } from './line-window.ts'
import type { ReadRange } from './read-range.ts'
import { fileSize } from './sizes.ts'

const WHOLE_FILE_CHARS = 40_000
const DOCUMENT_CHARS_MAX = 2_000_000
/** A named pipe would otherwise block the read. Windows has no such flag. */
const NONBLOCKING_READ = constants.O_RDONLY | (constants.O_NONBLOCK ?? 0)

type FileContent =
  | string
  | [
      { type: 'text'; text: string },
      { type: 'image'; source: { type: 'base64'; media_type: string; data: string } },
    ]

export interface FileReadResult {
  content: FileContent
  /** The whole text, only when the file came back whole. */
  whole?: string
}

export class SpecialFileError extends Error {
  override readonly name = 'SpecialFileError'
  constructor(display: string, kind: string) {
    super(`${display} is ${kind}, so it has no text to read.`)
  }
}

function specialKind(stats: Stats): string | undefined {
  if (stats.isFile()) return undefined
  if (stats.isDirectory()) return 'a folder'
  if (stats.isSymbolicLink()) return 'a symbolic link'
  if (stats.isFIFO()) return 'a named pipe'
  if (stats.isSocket()) return 'a socket'
  return stats.isBlockDevice() || stats.isCharacterDevice() ? 'a device' : 'not a regular file'
}

function requireRegular(stats: Stats, display: string): void {
  const kind = specialKind(stats)
  if (kind) throw new SpecialFileError(display, kind)
}

/** Replaced in tests, which have no such files. */
export interface CloudProbes {
  /** Whether the file's data may not be on this disk. */
  dataless(stats: Stats): boolean
  /** Resolves when the data is here. */
  download(path: string): Promise<unknown>
  waitMs: number
}

const CLOUD: CloudProbes = {
  dataless: ({ size, blocks }) => size > 0 && blocks === 0,
  // The system downloads a file that is read.
  async download(path) {
    const handle = await open(path, constants.O_RDONLY)
    try {
      await handle.read(Buffer.alloc(1), 0, 1, 0)
    } finally {
      await handle.close()
    }
  },
  // Some file systems also keep small local files without a block, and these are read at once.
  waitMs: 2000,
}

const icloudDownloadingLine = (display: string): string =>
  `${display} is stored in the cloud and is being downloaded to this computer. Read it again in a moment.`

const extensionOf = (name: string): string => /\.([^.]*)$/.exec(name)?.[1]?.toLowerCase() ?? ''

function describeBinary(display: string, head: Buffer, size: number): string {
  const pixels = imageDimensions(head)
  return [
    `${display} is a binary file: ${BINARY_NAMES[extensionOf(display)] ?? 'binary data'}`,
    ...(pixels ? [`${pixels.width} x ${pixels.height} pixels`] : []),
    `${fileSize(size)}.`,
  ].join(', ')
}

const sourceOf = (text: string): TextSource => {
  const bytes = Buffer.from(text)
  const readAt = async (position: number, length: number) => bytes.subarray(position, position + length)
  return { encoding: 'utf-8', size: bytes.length, readAt }
}

/** A small text whole, and a larger one or a range as lines under a header. */
async function shownText(source: TextSource, display: string, range: ReadRange): Promise<FileReadResult> {
  const { encoding, size, readAt } = source
  if (Object.keys(range).length > 0 || size > WHOLE_FILE_CHARS)
    return { content: await lineWindow(source, display, range) }
  const decoder = decoderOf(encoding)
  const whole = decoder.write(await readAt(0, size)) + (decoder.end() ?? '')
  return { content: whole, whole }
}

/**
 * What a model is shown of a file: a small text whole, a larger one or a range as lines under a header, an image as an
 * image, and any other binary file as a description. The caller has checked the path. `display` names the file.
 */
export async function readProjectFile(
  path: string,
  display: string,
  range: ReadRange = {},
  { dataless, download, waitMs }: CloudProbes = CLOUD,
): Promise<FileReadResult> {
  const found = await lstat(path)
  requireRegular(found, display)
  if (dataless(found)) {
    const arrived = download(path).then(
      () => true,
      () => true,
    )
    if (!(await settledWithin(arrived, waitMs, false))) return { content: icloudDownloadingLine(display) }
  }
  const handle = await open(path, NONBLOCKING_READ)
  try {
    const stats = await handle.stat()
    requireRegular(stats, display)
    const { size } = stats
    const readAt = async (position: number, length: number) => {
      const { buffer, bytesRead } = await handle.read(Buffer.alloc(length), 0, length, position)
      return buffer.subarray(0, bytesRead)
    }
    const head = await readAt(0, HEAD_BYTES)
    const encoding = isPdf(head) ? null : encodingOf(head, { isCut: size > head.length })
    if (encoding) return await shownText({ encoding, size, readAt }, display, range)

    const document = await readDocument(handle, { enough: DOCUMENT_CHARS_MAX })
    if (document.kind === 'text') {
      const text = commentsAbove(document.comments, DOCUMENT_CHARS_MAX) + document.text
      return await shownText(sourceOf(text), `The text of ${display}`, range)
    }
    const description = describeBinary(display, head, size)
    if (document.kind === 'picture') {
      const data = document.data.toString('base64')
      return {
        content: [
          { type: 'text', text: `${description} The image follows.` },
          { type: 'image', source: { type: 'base64', media_type: document.mediaType, data } },
        ],
      }
    }
    const reason =
      document.fault === 'binary'
        ? 'It is not text, so its bytes are not shown. Use its name, size and type as evidence, or a tool made for that format.'
        : `It can't be shown: ${FAULT_LINES[document.fault]}.`
    return { content: `${description} ${reason}` }
  } finally {
    await handle.close()
  }
}
