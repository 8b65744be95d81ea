import { jpegDataUrl } from '../images/jpeg.ts'
import { redactedJpeg } from '../images/redacted-jpeg.ts'
import { fitLongEdge, type Size } from '../images/size.ts'

/** Turns the PNG of a window that an ask names into the picture that pages get. */
export async function namedWindowPicture(
  png: Uint8Array | null,
  { maxEdge, quality }: { maxEdge: number; quality: number },
): Promise<(Size & { dataUrl: string }) | null> {
  const fit = (size: Size) => fitLongEdge(size, maxEdge)
  const jpeg = png && (await redactedJpeg(png, { fit, quality, rows: [], covered: undefined }))
  return (
    jpeg && { dataUrl: jpegDataUrl(jpeg.bytes.toString('base64')), width: jpeg.width, height: jpeg.height }
  )
}
