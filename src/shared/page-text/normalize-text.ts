import { cutCharsSafe } from '../util/cut-text.ts'

export const PAGE_TEXT_CAP = 200_000

const INVISIBLE = /(?![\t\n\u0080-\u009f])\p{Cc}|[\u200b-\u200f\u202a-\u202e\u2060-\u2064\ufeff]/gu

export const isFence = (line: string): boolean => line.trimStart().startsWith('```')

/** Removes invisible characters and surplus white space. Code keeps its indentation. */
export function normalizeText(text: string): string {
  const lines: string[] = []
  let inCode = false
  for (const raw of text.replace(/\r\n?/g, '\n').replace(INVISIBLE, '').split('\n')) {
    if (isFence(raw)) inCode = !inCode
    const line = inCode ? raw.trimEnd() : raw.replace(/[ \t]+/g, ' ').trim()
    if (line || lines.at(-1)) lines.push(line)
  }
  return cutCharsSafe(lines.join('\n').trim(), PAGE_TEXT_CAP)
}
