import { cutCharsSafe } from '../util/cut-text.ts'

export const PAGE_TEXT_CAP = 200_000

const INVISIBLE = /(?![\t\n\u0080-\u009f])\p{Cc}|[\u200b-\u200f\u202a-\u202e\u2060-\u2064\ufeff]/gu

export const isFence = (line: string): boolean => line.trimStart().startsWith('```')

/** Removes invisible characters and surplus white space. Code keeps its indentation. */
export function normalizeText(text: string): string {
  const clean = text.replace(/\r\n?/g, '\n').replace(INVISIBLE, '')
  const lines: string[] = []
  let inCode = false
  let length = 0
  // The rest of a page that is too long is not even split.
  for (let start = 0; start <= clean.length && length <= PAGE_TEXT_CAP; ) {
    const end = clean.indexOf('\n', start)
    const raw = clean.slice(start, end < 0 ? undefined : end)
    start = end < 0 ? clean.length + 1 : end + 1
    if (isFence(raw)) inCode = !inCode
    const line = inCode ? raw.trimEnd() : raw.replace(/[ \t]{2,}|\t/g, ' ').trim()
    if (!line && !lines.at(-1)) continue
    lines.push(line)
    length += line.length + 1
  }
  return cutCharsSafe(lines.join('\n').trim(), PAGE_TEXT_CAP)
}
