import { wordsOf } from '../speech/word-count.ts'
import { normText } from '../util/norm-text.ts'

interface Named {
  projectName: string
  projectPath: string
}

const MIN_NAME_CHARS = 3
const WORDS_MAX = 3
const JOINED_WORDS = /[\p{L}\p{M}\p{N}]+(?:[-_][\p{L}\p{M}\p{N}]+)*/gu

const nameWords = (text: string) => wordsOf(normText(text))
const joined = (words: readonly string[]) => words.join('')
const inOrder = (words: readonly string[]) => joined(words.toSorted())

/** The parts of each word of a text: "shop-admin" is one word, which holds no name but its own. */
const wordsIn = (text: string) => (text.normalize('NFKC').match(JOINED_WORDS) ?? []).map(nameWords)

const isTelling = ({ projectName }: Named) => {
  const compact = joined(nameWords(projectName))
  // "Jarn" in a text is how the user addresses the assistant.
  return compact.length >= MIN_NAME_CHARS && compact !== 'jarn'
}

/**
 * Returns the projects whose whole names a text holds, in the order of the text. "The old blog" is "blog-old", where there
 * is one, and not also "blog".
 */
export function projectsNamedIn<Project extends Named>(text: string, projects: readonly Project[]) {
  const words = wordsIn(text)
  const telling = projects.filter(isTelling)
  const found: Project[] = []
  for (let at = 0; at < words.length; ) {
    let count = Math.min(WORDS_MAX, words.length - at)
    for (; count > 0; count--) {
      const said = words.slice(at, at + count).flat()
      const meant = telling.filter(({ projectName }) => {
        const name = nameWords(projectName)
        return joined(name) === joined(said) || (count > 1 && inOrder(name) === inOrder(said))
      })
      found.push(...meant)
      if (meant.length > 0) break
    }
    at += Math.max(1, count)
  }
  return [...new Set(found)]
}

/** Returns the project whose name a text holds. Of several, the longest name wins; a tie gives null. */
export function projectNamedIn<Project extends Named>(
  text: string,
  projects: readonly Project[],
): Project | null {
  const words = wordsIn(text).map(joined)
  const whole = projectsNamedIn(text, projects)
  // "The web page of the shop" is about "shop-web" only where no project is named as a whole.
  const named =
    whole.length > 0
      ? whole
      : projects.filter(
          (project) =>
            isTelling(project) && nameWords(project.projectName).every((part) => words.includes(part)),
        )
  const lengthOf = ({ projectName }: Project) => joined(nameWords(projectName)).length
  const longest = Math.max(0, ...named.map(lengthOf))
  const [first, ...tied] = named.filter((project) => lengthOf(project) === longest)
  return first && tied.every(({ projectPath }) => projectPath === first.projectPath) ? first : null
}
