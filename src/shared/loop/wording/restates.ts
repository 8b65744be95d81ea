import { normText } from '../../util/norm-text.ts'

const SHARED_WORDS_MIN = 0.6

const words = (line: string): string[] => normText(line.replace(/['’]/g, '')).split(' ').filter(Boolean)

/** Whether a line says what an earlier line already said. */
export function restates(line: string, earlier: string): boolean {
  const [now, before] = [words(line), words(earlier)]
  if (now.length === 0 || now[0] !== before[0]) return false
  const shared = now.filter((word) => before.includes(word)).length
  return shared / Math.min(now.length, before.length) >= SHARED_WORDS_MIN
}
