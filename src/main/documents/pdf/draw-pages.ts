import { LONG_EDGE, type Picture, shrunkPicture } from '../picture.ts'
import { libraryFolder, pdfLibrary } from './pdf-library.ts'

/** Of one call. Each takes a planner some 2,300 tokens. */
const PAGES_MAX = 5

export interface DrawnPages {
  /** The pages from `first` on. */
  pictures: Picture[]
  pageCount: number
}

/** Draws pages of a PDF that holds no text, some at a time. Returns null when they can't be drawn. */
export async function drawPages(bytes: Uint8Array, first: number): Promise<DrawnPages | null> {
  const { getDocumentProxy, renderPageAsImage } = await pdfLibrary()
  const canvasImport = () => import('@napi-rs/canvas')
  const options = { verbosity: 0, wasmUrl: libraryFolder('wasm') }
  const pdf = await getDocumentProxy(new Uint8Array(bytes), options).catch(() => null)
  if (!pdf) return null
  try {
    const pictures: Picture[] = []
    for (let number = first; number <= pdf.numPages && pictures.length < PAGES_MAX; number++) {
      const page = await pdf.getPage(number)
      const { width, height } = page.getViewport({ scale: 1 })
      const scale = LONG_EDGE / Math.max(width, height)
      const drawn = await renderPageAsImage(pdf, number, { canvasImport, scale })
      const picture = await shrunkPicture(Buffer.from(drawn))
      if (!picture) return null
      pictures.push(picture)
      page.cleanup()
    }
    return { pictures, pageCount: pdf.numPages }
  } catch {
    return null
  } finally {
    await pdf.loadingTask.destroy()
  }
}
