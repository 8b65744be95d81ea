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
