import { join } from 'node:path'
import { buildProtectedRoots, checkProtectedDevIno, type ProtectedRoot } from '../protected-paths.ts'

const PATH_START = String.raw`(?:~(?=[\\/])|\$HOME(?=/)|/(?!/)|[a-z]:[\\/])`
const QUOTED_PATH_RE = new RegExp(`(["'])(${PATH_START}.*?)\\1`, 'gi')
const BARE_PATH_RE = new RegExp(String.raw`(?<=^|[\s=<>(])${PATH_START}(?:\\ |[^\s"';|&<>)])*`, 'gi')
/** A path that is typed into a dialog's field has neither quotes nor escaped spaces. */
const WHOLE_LINE_PATH_RE = new RegExp(String.raw`^[ \t]*(${PATH_START}.*)$`, 'gim')

/** The absolute paths and home paths that a typed text names. */
export function extractPaths(text: string): string[] {
  const paths = [
    ...[...text.matchAll(WHOLE_LINE_PATH_RE)].map((match) => match[1]!.trim()),
    ...[...text.matchAll(QUOTED_PATH_RE)].map((match) => match[2]!),
    ...[...text.matchAll(BARE_PATH_RE)].map(([path]) => path.replaceAll('\\ ', ' ')),
  ]
  return [...new Set(paths)]
}

/** Returns the test for a protected path. The folders are read at its first use. */
export function createProtectedPathCheck(folders: () => { userData: string; home: string }) {
  let roots: ProtectedRoot[] | undefined
  return function protectedPathCheck(given: string) {
    const path = given.trim()
    if (!path) return null
    roots ??= buildProtectedRoots(folders())
    const home = /^(?:~|\$HOME)(?:[\\/]|$)/.exec(path)?.[0]
    return checkProtectedDevIno(home ? join(folders().home, path.slice(home.length)) : path, roots)
  }
}
