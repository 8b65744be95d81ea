/*
 * Runs the one reader that the worker's data names and posts its result to the parent thread. If
 * the reader throws, nothing is posted and the worker fails.
 */
import { parentPort, workerData } from 'node:worker_threads'
import { wordToHtml } from './word/to-html.ts'
import { readWorkbook } from './workbook.ts'

const readers = {
  word: wordToHtml,
  workbook: readWorkbook,
  /** The pixels are turned upright. */
  async iphonePhoto(buffer: Uint8Array) {
    const { default: decode } = await import('heic-decode')
    return decode({ buffer })
  },
}
export type Readers = typeof readers

const { reader, bytes }: { reader: keyof Readers; bytes: Uint8Array } = workerData
parentPort!.postMessage(await readers[reader](bytes))
