import { normText } from '../../../shared/util/norm-text.ts'
import { wordSet } from '../../../shared/util/words.ts'

export interface FoundProject {
  projectPath: string
  projectName: string
  /** Of its "package.json". */
  packageName?: string
  /** Of its repository on a server. */
  remoteName?: string
}

const GENERIC = wordSet('a an the my our app application project repo repository folder code website site')
const GOOD_SCORE = 60

const wordsOf = (name: string): string[] => normText(name).split(' ').filter(Boolean)

/** "my-app", "My App" and "myapp" are one name. */
export const plainName = (name: string): string => wordsOf(name).join('')

/** How well one of the names fits the asked one: 100 for the same name, from 60 when every word of it was said. */
export function matchScore(asked: string, names: readonly string[]): number {
  const said = new Set(wordsOf(asked))
  const scores = names.map((name) => {
    if (plainName(name) === plainName(asked)) return 100
    const words = wordsOf(name).filter((word) => !GENERIC.has(word))
    const matching = words.filter((word) => said.has(word)).length
    if (matching === 0) return 0
    return matching === words.length ? GOOD_SCORE + words.length : 30
  })
  return Math.max(0, ...scores)
}

/** Whether the project's folder, package or repository has exactly this name. */
export function isNamed(
  { projectName, packageName = '', remoteName = '' }: FoundProject,
  name: string,
): boolean {
  const unscoped = packageName.replace(/^@[^/]+\//, '')
  return [projectName, unscoped, remoteName].some((other) => plainName(other) === plainName(name))
}

/** The projects that the name can mean, the best first. */
export function rankNamedCandidates(name: string, found: readonly FoundProject[]): FoundProject[] {
  const rankOf = (project: FoundProject): number => {
    const { projectName, packageName = '', remoteName = '' } = project
    if (plainName(projectName) === plainName(name)) return 0
    if (isNamed(project, name)) return 1
    return matchScore(name, [projectName, packageName, remoteName]) >= GOOD_SCORE ? 2 : 3
  }
  return found
    .map((project) => ({ project, rank: rankOf(project) }))
    .filter(({ rank }) => rank < 3)
    .sort((a, b) => a.rank - b.rank)
    .map(({ project }) => project)
}
