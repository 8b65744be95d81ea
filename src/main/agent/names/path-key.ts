import { trimEndChars } from '../../../shared/util/trim-chars.ts'

const HOME = /^(?:[a-z]:)?\/(?:users|home)\/[^/]+(?=\/|$)/

/** Equal for two spellings of one folder. A path in a user's home folder starts with "~". */
export const normPath = (path: string): string =>
  trimEndChars(path.trim().replaceAll('\\', '/').toLowerCase(), '/').replace(HOME, '~')

export const lastSegment = (path: string): string => trimEndChars(path.trim(), '/\\').split(/[/\\]/).at(-1)!
