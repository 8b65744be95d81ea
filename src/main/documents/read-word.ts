import { htmlToText } from '../../shared/page-text/html-to-text.ts'
import { PAGE_TEXT_CAP } from '../../shared/page-text/normalize-text.ts'

const CUT_NOTE = `(The document goes on, but only its first ${PAGE_TEXT_CAP.toLocaleString('en-US')} characters could be read.)`

/** The text of a Word document without its pictures. Rejects for a damaged one. */
export async function readWord(buffer: Buffer): Promise<string> {
  const { default: mammoth } = await import('mammoth')
  const convertImage = mammoth.images.imgElement(async () => ({ src: '' }))
  const { value } = await mammoth.convertToHtml({ buffer }, { convertImage })
  const text = htmlToText(value)
  // A cut between the halves of a character leaves one less.
  return text.length < PAGE_TEXT_CAP - 1 ? text : `${text}\n${CUT_NOTE}`
}
