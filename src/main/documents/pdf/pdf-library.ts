import { createRequire } from 'node:module'
import { dirname, join, sep } from 'node:path'

/** A folder of PDF.js with what it loads when a file needs it. */
export const libraryFolder = (name: 'cmaps' | 'wasm'): string =>
  join(dirname(createRequire(import.meta.url).resolve('pdfjs-dist/package.json')), name) + sep

/** Loads unpdf with the complete PDF.js. Its own copy can't decode faxes, JBIG2 and JPEG 2000, so most scans stay white. */
export async function pdfLibrary() {
  const unpdf = await import('unpdf')
  await unpdf.definePDFJSModule(() => import('pdfjs-dist/legacy/build/pdf.mjs'))
  return unpdf
}
