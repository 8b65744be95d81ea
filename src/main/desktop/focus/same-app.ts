import { textOr } from '../../../shared/util/json.ts'
import { canonicalBrowserApp } from './browsers.ts'

/** An application as a front read names it; `bundle` is the executable on Windows. One of the two may be empty. */
export interface AppRef {
  name: string
  bundle: string
}

/** The application that a reply of the native helper names; null when it names none. */
export function namedIn({ name, bundle }: { name?: unknown; bundle?: unknown }): AppRef | null {
  const app = {
    name: textOr(name, ''),
    bundle: textOr(bundle, ''),
  }
  return app.name || app.bundle ? app : null
}

/** Equal for all names of one browser, and for names that differ only in case. */
export const nameKey = (name: string): string => (canonicalBrowserApp(name) || name.trim()).toLowerCase()

const PROGRAM_FILE = /\.exe$/i
const VERSION = /[. ]?\d+(?:\.\d+)*$/

/** Without the version at its end, as in "com.adobe.PremierePro.25". */
export const withoutVersion = (bundle: string): string => bundle.replace(VERSION, '')

const bundleKey = (bundle: string) =>
  bundle.split(/[\\/]/).at(-1)!.trim().toLowerCase().replace(PROGRAM_FILE, '')

/** An id without a version stands for all versions. */
function sameBundle(one: string, other: string): boolean {
  const [a, b] = [bundleKey(one), bundleKey(other)]
  return a === b || withoutVersion(a) === b || a === withoutVersion(b)
}

/** On Windows, the name of a program's file may be all by which a request names it. */
const namesOf = ({ name, bundle }: AppRef) =>
  [name, PROGRAM_FILE.test(bundle) ? bundleKey(bundle) : ''].filter((each) => each.trim()).map(nameKey)

/** Compares bundles where both have one, and otherwise names. An unknown application matches nothing. */
export function sameApp(one: AppRef | null | undefined, other: AppRef | null | undefined): boolean {
  if (!one || !other) return false
  if (one.bundle && other.bundle) return sameBundle(one.bundle, other.bundle)
  const names = namesOf(other)
  return namesOf(one).some((name) => names.includes(name))
}

/** Whether two reads named the application in the same way, even if neither could name it. */
export const isSameFront = (one: AppRef, other: AppRef): boolean =>
  one.name === other.name && one.bundle === other.bundle

/** Empty when nothing is known of it. */
export const labelOf = (app: AppRef | null): string => app?.name || app?.bundle || ''
