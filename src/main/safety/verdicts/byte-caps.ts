import { scrubScreenText } from '../../../shared/redaction/redact.ts'

const ELLIPSIS_BYTES = 3

/** The text within `maxBytes` of UTF-8. A text that was cut ends in an ellipsis. */
export function capUtf8(text: string, maxBytes: number): string {
  if (Buffer.byteLength(text) <= maxBytes) return text
  // `encodeInto` writes whole code points only.
  const { read } = new TextEncoder().encodeInto(text, new Uint8Array(Math.max(0, maxBytes - ELLIPSIS_BYTES)))
  return `${text.slice(0, read).trimEnd()}…`
}

/** The first lines that fit within `maxBytes`, without blank ones. */
export function capLinesUtf8(text: string, maxBytes: number): string {
  const lines = text
    .split('\n')
    .map((line) => line.trimEnd())
    .filter(Boolean)
  let bytes = -1
  const firstOver = lines.findIndex((line) => {
    bytes += Buffer.byteLength(line) + 1
    return bytes > maxBytes
  })
  if (firstOver === 0) return capUtf8(lines[0]!, maxBytes)
  return (firstOver < 0 ? lines : lines.slice(0, firstOver)).join('\n')
}

/** Scrubs before it cuts, because half of a secret no longer matches its pattern. */
export const scrubAndCap = (text: string, maxBytes: number): string =>
  capUtf8(scrubScreenText(text), maxBytes)
