import { distance } from 'fastest-levenshtein'
import { wordsOf } from '../../../../shared/speech/word-count.ts'
import { normText } from '../../../../shared/util/norm-text.ts'

export interface NamedProject {
  projectName: string
  projectPath: string
}

const MIN_NEARBY_CHARS = 6

const nameWords = (text: string) => wordsOf(normText(text))

/** Whether two names of some length differ by at most one letter. */
export function nearbyName(one: string, other: string): boolean {
  const [a, b] = [nameWords(one).join(''), nameWords(other).join('')]
  return Math.min(a.length, b.length) >= MIN_NEARBY_CHARS && distance(a, b) <= 1
}

const parentsOf = ({ projectPath }: NamedProject) => projectPath.split(/[\\/]/).filter(Boolean).slice(0, -1)

/** Labels each project by its name, with as many parent folders as tell it from others of that name. */
export function projectChoiceLabels(projects: readonly NamedProject[]): string[] {
  return projects.map((project, at) => {
    const name = project.projectName
    const namesakes = projects.filter(
      (other, index) => index !== at && other.projectName.toLowerCase() === name.toLowerCase(),
    )
    if (namesakes.length === 0) return name
    const suffix = (of: NamedProject, depth: number) => parentsOf(of).slice(-depth).join('/')
    const depth = parentsOf(project)
      .map((_, index) => index + 1)
      .find((folders) => namesakes.every((other) => suffix(other, folders) !== suffix(project, folders)))
    return `${name} · ${depth ? suffix(project, depth) : parentsOf(project).join('/') || '/'}`
  })
}
