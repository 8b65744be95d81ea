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

/** Compares bundles where both have one, and otherwise names. An unknown application matches nothing. */
export function sameApp(one: AppRef | null | undefined, other: AppRef | null | undefined): boolean {
  if (!one || !other) return false
  if (one.bundle && other.bundle) return one.bundle.toLowerCase() === other.bundle.toLowerCase()
  return one.name.trim() !== '' && nameKey(one.name) === nameKey(other.name)
}

/** Whether two reads named the application in the same way, even if neither could name it. */
export const isSameFront = (one: AppRef, other: AppRef): boolean =>
  one.name === other.name && one.bundle === other.bundle

/** Empty when nothing is known of it. */
export const labelOf = (app: AppRef | null): string => app?.name || app?.bundle || ''
