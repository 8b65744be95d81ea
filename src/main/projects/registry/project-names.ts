import { nameWords } from '../../../shared/ranking/words.ts'
import { wordSet } from '../../../shared/util/words.ts'

export interface FoundProject {
  projectPath: string
  projectName: string
  /** Jarn has only learned this name, and the folder has another. */
  isLearned?: boolean
  /** Of its "package.json". */
  packageName?: string
  /** Of its repository on a server. */
  remoteName?: string
}

const GENERIC = wordSet('a an the my our app application project repo repository folder code website site')

/** "my-app", "My App" and "myapp" are one name. */
export const plainName = (name: string): string => nameWords(name).join('')

/** How well one of the names fits the asked one: 100 for the same name, from 60 when every word of it was said. */
export function matchScore(asked: string, names: readonly string[]): number {
  const said = new Set(nameWords(asked))
  const scores = names.map((name) => {
    if (plainName(name) === plainName(asked)) return 100
    const words = nameWords(name).filter((word) => !GENERIC.has(word))
    const matching = words.filter((word) => said.has(word)).length
    if (matching === 0) return 0
    return matching === words.length ? 60 + words.length : 30
  })
  return Math.max(0, ...scores)
}

const withoutGeneric = (name: string): string =>
  nameWords(name)
    .filter((word) => !GENERIC.has(word))
    .join('')

export const SAME_NAME = 3

/**
 * How surely the project's folder, package or repository is meant by a whole name: `SAME_NAME`, 2 for "the shop
 * repo" and "shop", 1 for "shop" and "my-shop-app", 0 for any other, such as "shop-admin" and "shop".
 */
export function nameFit(asked: string, { projectName, packageName = '', remoteName = '' }: FoundProject) {
  const names = [projectName, packageName.replace(/^@[^/]+\//, ''), remoteName].filter(Boolean)
  const bare = withoutGeneric(asked)
  if (names.some((name) => plainName(name) === plainName(asked))) return SAME_NAME
  if (!bare) return 0
  if (names.some((name) => plainName(name) === bare)) return 2
  return names.some((name) => withoutGeneric(name) === bare) ? 1 : 0
}
