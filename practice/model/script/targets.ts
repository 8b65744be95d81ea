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

/** Whether "it" or "the insurance PDF" may mean a file that the last ask has found. */
export function mayMeanFound(name: string, { thread = [] }: Partial<Situation>): boolean {
  const hasFound = thread.at(-1)?.steps.some(({ tool }) => tool === 'service' || tool === 'files')
  return hasFound === true && /^(?:it|that|(?:the|that|my) .+)$/i.test(name)
}

/** Returns the path of the file that the last ask has found, if the name means one. */
export function foundFile(name: string, situation: Partial<Situation>): string | undefined {
  if (!mayMeanFound(name, situation)) return undefined
  const { steps = [] } = situation.thread?.at(-1) ?? {}
  const paths = steps
    .flatMap(({ read = '' }) => unfenced(read).split('\n'))
    .filter((line) => posix.isAbsolute(line))
  const [, ...words] = name.toLowerCase().split(/\s+/)
  return paths.find((path) => words.every((word) => posix.basename(path).toLowerCase().includes(word)))
}
