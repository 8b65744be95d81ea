import { wordsOf } from '../speech/word-count.ts'
import { normText } from '../util/norm-text.ts'

const MIN_NAME_CHARS = 3
const JOINED_WORDS = /[\p{L}\p{M}\p{N}]+(?:[-_][\p{L}\p{M}\p{N}]+)*/gu

const nameWords = (text: string) => wordsOf(normText(text))
const plain = (text: string) => nameWords(text).join('')

/**
 * Returns the project whose name a text holds. Of several, the longest name wins; a tie gives null. "shop-admin" holds
 * only its own name.
 */
export function projectNamedIn<Project extends { projectName: string; projectPath: string }>(
  text: string,
  projects: readonly Project[],
): Project | null {
  const words = (text.normalize('NFKC').match(JOINED_WORDS) ?? []).map(plain)
  const compactForms = new Set(
    words.flatMap((_, at) => [1, 2, 3].map((count) => words.slice(at, at + count).join(''))),
  )
  const scoreOf = ({ projectName }: Project) => {
    const parts = nameWords(projectName)
    const compact = parts.join('')
    // "Jarn" in a text is how the user addresses the assistant.
    if (compact.length < MIN_NAME_CHARS || compact === 'jarn') return 0
    if (compactForms.has(compact)) return compact.length + 1
    return parts.every((part) => words.includes(part)) ? compact.length : 0
  }
  const best = Math.max(1, ...projects.map(scoreOf))
  const [first, ...tied] = projects.filter((project) => scoreOf(project) === best)
  return first && tied.every(({ projectPath }) => projectPath === first.projectPath) ? first : null
}
