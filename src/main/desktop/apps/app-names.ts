import { oneLine } from '../../../shared/util/one-line.ts'
import { APP_NAME_MAX } from './app-identity.ts'

/** Removes characters that can't be part of a requested app name. */
export const cleanName = (name: unknown): string =>
  typeof name === 'string' ? oneLine(name, APP_NAME_MAX) : ''

/** Without case, and without the invisible marks that some apps have in their names. */
const keyOf = (name: string) =>
  name
    .replace(/\p{Cf}/gu, '')
    .trim()
    .toLowerCase()

export const isSameName = (one: string, other: string): boolean => keyOf(one) === keyOf(other)

/** Finds an app by its name, or else by the one that the system shows for it. */
export const appCalled = <App extends { name: string; shownName?: string }>(
  apps: readonly App[],
  called: string,
): App | undefined =>
  apps.find(({ name }) => isSameName(name, called)) ??
  apps.find(({ shownName }) => shownName && isSameName(shownName, called))

/** "Google Chrome" ends with "chrome", "Safari" doesn't with "ari". */
export function endsWithWord(name: string, word: string): boolean {
  const [whole, end] = [name.toLowerCase(), word.toLowerCase()]
  return end !== '' && whole.endsWith(end) && !/[\p{L}\p{N}]$/u.test(whole.slice(0, -end.length))
}

/** Companies whose names people leave out. */
const MAKERS: readonly string[] = ['adobe', 'apple', 'microsoft']

/** "Microsoft Word" is called "Word", but "Notion Calendar" is another app than "Calendar". */
export const isCalled = (name: string, short: string): boolean =>
  endsWithWord(name, short) && MAKERS.includes(name.slice(0, -short.length).trim().toLowerCase())
