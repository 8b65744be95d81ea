import { trimEndChars } from './trim-chars.ts'

const asPrefix = (path: string) => `${trimEndChars(path.trim().replace(/[\\/]+/g, '/'), '/')}/`

/**
 * Whether a path is the folder or lies in it, by its text alone: for paths of both systems, which need not exist. Letter
 * case counts.
 */
export const isWithin = (path: string, folder: string): boolean =>
  folder !== '' && asPrefix(path).startsWith(asPrefix(folder))
