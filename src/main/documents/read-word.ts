import { htmlToText } from '../../shared/page-text/html-to-text.ts'
import { PAGE_TEXT_CAP } from '../../shared/page-text/normalize-text.ts'
import { inWorker } from './in-worker.ts'

const CUT_NOTE = `(The document goes on, but only its first ${PAGE_TEXT_CAP.toLocaleString('en-US')} characters could be read.)`

/** The text of a Word document without its pictures, and the comments on it. Rejects for a damaged one. */
export async function readWord(bytes: Uint8Array): Promise<{ text: string; comments: string[] }> {
  const { html, isCut, comments } = await inWorker('word', bytes)
  const text = htmlToText(html)
  // A cut between the halves of a character leaves one less.
  const isWhole = !isCut && text.length < PAGE_TEXT_CAP - 1
  return { text: isWhole ? text : `${text}\n${CUT_NOTE}`, comments }
}
