import { globMatcher } from '../../projects/files/glob.ts'

const PATTERN_RE = /[*?{]/

/** Whether a name of `needs` or `produces` stands for any file that fits. */
export const isPattern = (name: string): boolean => PATTERN_RE.test(name)

/** The files that a worker left under this name. The name of a folder stands for the files in it. */
export function artifactsFor(name: string, artifacts: readonly string[]): string[] {
  const fits = isPattern(name)
    ? globMatcher(name)
    : (path: string) => path === name || path.startsWith(`${name}/`)
  return artifacts.filter(fits)
}
