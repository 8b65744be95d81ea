import { htmlToText } from '../../../shared/page-text/html-to-text.ts'
import { PAGE_TEXT_CAP } from '../../../shared/page-text/normalize-text.ts'
import { inWorker } from '../in-worker.ts'
import { toHtml } from './to-html.ts'

const CUT_NOTE = `(The document goes on, but only its first ${PAGE_TEXT_CAP.toLocaleString('en-US')} characters could be read.)`

/** The text of a Word document without its pictures. Rejects for a damaged one. */
export async function readWord(bytes: Uint8Array): Promise<string> {
  const { html, isCut } = await inWorker(toHtml, bytes)
  const text = htmlToText(html)
  // A cut between the halves of a character leaves one less.
  return isCut || text.length >= PAGE_TEXT_CAP - 1 ? `${text}\n${CUT_NOTE}` : text
}
