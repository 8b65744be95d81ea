/*
 * Extracts the text of a PDF page by page, under a marker line for each page. A document that
 * can't be opened, or whose pages read hold no text, ends in a Refusal with the code not_text.
 */
import type { getDocumentProxy } from 'unpdf'
import { Refusal } from './refusal.ts'

type PdfDocument = Awaited<ReturnType<typeof getDocumentProxy>>

async function openPdf(bytes: Uint8Array): Promise<PdfDocument> {
  // Loads the library only once a PDF is opened.
  const { getDocumentProxy } = await import('unpdf')
  try {
    return await getDocumentProxy(bytes, { verbosity: 0 })
  } catch (error) {
    const isLocked = error instanceof Error && error.name === 'PasswordException'
    throw new Refusal('not_text', isLocked ? 'the PDF needs a password' : 'the PDF is damaged')
  }
}

async function textOfPage(pdf: PdfDocument, number: number): Promise<string> {
  const page = await pdf.getPage(number)
  const { items } = await page.getTextContent()
  // Items without `str` carry no text and add nothing.
  return items.map((item) => ('str' in item ? item.str + (item.hasEOL ? '\n' : '') : '')).join('')
}

/** Returns the text of a PDF with a line before each page. Stops after the page that reaches `enough` characters. */
export async function pdfText(bytes: Uint8Array, enough: number): Promise<string> {
  const pdf = await openPdf(bytes)
  try {
    let text = ''
    let isEmpty = true
    for (let number = 1; number <= pdf.numPages && text.length <= enough; number++) {
      const page = (await textOfPage(pdf, number)).trim()
      // The page markers keep `text` from being empty, so blank pages are tracked apart.
      isEmpty &&= !page
      text += `[page ${number} of ${pdf.numPages}]\n${page}\n`
    }
    if (isEmpty) throw new Refusal('not_text', 'the PDF holds only pictures of its pages: open it and look')
    return text.trimEnd()
  } finally {
    // Runs after a Refusal too, so the document is released either way.
    await pdf.loadingTask.destroy()
  }
}
