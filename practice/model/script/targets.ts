import { posix } from 'node:path'
import { unfenced } from '../../../src/main/connectors/paging/fenced-text.ts'
import type { Situation } from '../../../src/shared/loop/situation.ts'

/** Returns the handle of the window or tab with this app name or title, "front" for "this", or else the name. */
export function targetOf(name: string, { windows = [], tabs = [] }: Partial<Situation>): string {
  const wanted = name.toLowerCase().replace(/^the /, '')
  if (['', 'this', 'this app', 'it', 'screen', 'window', 'page'].includes(wanted)) return 'front'
  const row =
    windows.find(({ app }) => app.toLowerCase() === wanted) ??
    [...tabs, ...windows].find(({ title }) => title.toLowerCase() === wanted)
  return row?.id ?? name
}

const FOUND = /^(?:it|that|(?:the|that|my) (?<words>.+))$/i

/** Whether "it" or "the insurance PDF" may mean a file that an earlier ask has found. */
export const mayMeanFound = (name: string): boolean => FOUND.test(name)

/** Returns the path of the file that the name means: "it" one that the last ask has found, a name one of any ask. */
export function foundFile(name: string, situation: Partial<Situation>): string | undefined {
  const said = FOUND.exec(name.toLowerCase())
  if (!said) return undefined
  const words = said.groups?.words?.split(/\s+/) ?? []
  // What is open now comes before the file of an older ask.
  const isOlder = words.length > 0 && targetOf(name, situation) === name
  return (situation.thread ?? [])
    .slice(isOlder ? 0 : -1)
    .reverse()
    .flatMap(({ steps }) => steps)
    .filter(({ tool }) => tool === 'service' || tool === 'files')
    .flatMap(({ read = '' }) => unfenced(read).split('\n'))
    .filter((line) => posix.isAbsolute(line))
    .find((path) => words.every((word) => posix.basename(path).toLowerCase().includes(word)))
}
