import type { NamedAppWindowResult } from '../../../shared/ipc/desktop.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { settledWithin } from '../../../shared/util/settled-within.ts'

interface FrontAppRead {
  app: string
  /** The page that it shows, when that is known already. */
  url: string
  /** Jarn's own window was in front: this is the application that the user was in before. */
  substituted: boolean
}

/** The result of looking up an application that an ask names. */
export interface NamedAppPeek {
  kind: NamedAppWindowResult['kind']
  app?: string
}

interface NamedAppState {
  name: string
  state: 'front' | 'running' | 'not-running'
}

export interface WindowList {
  ok: boolean
  /** Without the right to record the screen, windows have no titles. */
  caps: { titles: boolean }
  windows: {
    app: string
    title?: string
    minimized?: boolean
    onScreen?: boolean
    /** Its stacking order from the front. */
    z?: number
  }[]
}

export interface ScreenFacts {
  frontWindowTitle?: string
  namedApp?: NamedAppState
}

export interface FrontAppDeps {
  isJarnApp(name: string): boolean
  userFocusTarget(): Promise<{ name: string; url?: string } | null | undefined>
  namedAppWindow(ask: string, options: { peek: true }): Promise<NamedAppPeek>
}

const NAMED_APP_PEEK_MS = 250
const TITLE_MAX = 160

const sameName = (one: string, other: string) => one.trim().toLowerCase() === other.trim().toLowerCase()

/** The application that an ask is about when it names none. */
export async function frontAppForAsk(
  read: () => Promise<string>,
  { isJarnApp, userFocusTarget }: FrontAppDeps,
): Promise<FrontAppRead> {
  const app = (await read().catch(() => '')).trim()
  if (!isJarnApp(app)) return { app, url: '', substituted: false }
  const target = await userFocusTarget().catch(() => undefined)
  return { app: target?.name.trim() ?? '', url: target?.url?.trim() ?? '', substituted: true }
}

export async function peekNamedApp(ask: string, { namedAppWindow }: FrontAppDeps): Promise<NamedAppPeek> {
  return (
    (await settledWithin(() => namedAppWindow(ask, { peek: true }), NAMED_APP_PEEK_MS, null)) ?? {
      kind: 'none',
    }
  )
}

/** Returns the title of the front application's topmost window, or an empty string. */
export function frontWindowTitle(frontmostApp: string, list: WindowList | undefined): string {
  if (!frontmostApp || !list?.ok || !list.caps.titles) return ''
  const titles = list.windows
    .filter(({ app, minimized, onScreen }) => sameName(app, frontmostApp) && !minimized && onScreen !== false)
    .toSorted((a, b) => (a.z ?? Number.MAX_VALUE) - (b.z ?? Number.MAX_VALUE))
    .map(({ title = '' }) => oneLine(title, TITLE_MAX))
  return titles.find(Boolean) ?? ''
}

export function namedAppState(
  frontmostApp: string,
  { kind, app = '' }: NamedAppPeek,
): NamedAppState | undefined {
  const name = app.trim()
  if (!name || kind === 'none' || kind === 'withheld') return undefined
  if (kind === 'not-running') return { name, state: kind }
  return { name, state: kind === 'front' || sameName(name, frontmostApp) ? 'front' : 'running' }
}

export function screenFactsOf(
  frontmostApp: string,
  windows: WindowList | undefined,
  peek: NamedAppPeek,
): ScreenFacts {
  const title = frontWindowTitle(frontmostApp, windows)
  const namedApp = namedAppState(frontmostApp, peek)
  return { ...(title && { frontWindowTitle: title }), ...(namedApp && { namedApp }) }
}
