import { isWithin } from '../../../../shared/util/is-within.ts'
import { wordSet } from '../../../../shared/util/words.ts'

/** Folders that hold what programs wrote, not the user. */
export const EXCLUDE_COMPONENTS = wordSet(`
  library node_modules .git .svn .cache .trash bower_components site-packages __pycache__ venv .venv dist build deriveddata
  vendor pods .gradle .idea .next caches`)
/** Folders that the system shows as one file. */
export const EXCLUDE_SUFFIXES = [
  '.app',
  '.photoslibrary',
  '.musiclibrary',
  '.tvlibrary',
  '.bundle',
  '.framework',
  '.xcodeproj',
  '.noindex',
]

/** The user's documents, wherever the system keeps them. The cloud folders lie in the noisy Library folder. */
export const defaultScopes = (home: string): string[] => [
  home,
  `${home}/Library/Mobile Documents`,
  `${home}/Library/CloudStorage`,
]

/** The innermost scope that holds the path. */
export const scopeOf = (path: string, scopes: readonly string[]): string | undefined =>
  scopes
    .filter((scope) => isWithin(path.toLowerCase(), scope.toLowerCase()))
    .toSorted((one, other) => other.length - one.length)[0]

/** The parts of the path below its scope, in lower case. */
export const piecesInScope = (path: string, scopes: readonly string[]): string[] =>
  path
    .slice(scopeOf(path, scopes)?.length ?? 0)
    .toLowerCase()
    .split('/')
    .filter(Boolean)

export function isNoisePath(path: string, scopes: readonly string[]): boolean {
  const pieces = piecesInScope(path, scopes)
  const last = pieces.at(-1) ?? ''
  return (
    EXCLUDE_COMPONENTS.has(last) ||
    last.startsWith('.') ||
    pieces
      .slice(0, -1)
      .some(
        (piece) => EXCLUDE_COMPONENTS.has(piece) || EXCLUDE_SUFFIXES.some((suffix) => piece.endsWith(suffix)),
      )
  )
}
