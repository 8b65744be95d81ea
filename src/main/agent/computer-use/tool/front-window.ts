import { pause } from '../../../../shared/util/pause.ts'
import { appCalled, isCalled } from '../../../desktop/apps/app-names.ts'
import { nameKey } from '../../../desktop/focus/same-app.ts'
import type { ToolReceipt, ToolRunContext } from '../../loop/tool-contract.ts'
import { namesSameApp } from '../../names/similarity.ts'

const FRONT_READS = 5
const RUNNING_READS = 5

export interface FrontWindowDeps {
  /** Resolves to null when the handle or app name names nothing that is open. */
  focus(id: string, askId: string): Promise<{ ok: boolean; error?: string } | null>
  /** Null when that cannot be told. */
  frontIs(id: string): Promise<boolean | null>
}

/** Brings the step's window to the front. Returns the refusal, or null when the step may go on. */
export async function focusWindow(
  { ask_id, step: { target: window } }: ToolRunContext,
  deps: FrontWindowDeps,
): Promise<ToolReceipt | null> {
  if (!window || window === 'front') return null
  const focused = await deps.focus(window, ask_id).catch(() => ({ ok: false, error: 'focus_failed' }))
  if (!focused)
    return {
      ok: false,
      error: 'stale_id',
      out: 'computer needs the id of an open window; look at the desktop again',
    }
  if (focused.error === 'tab_gone') {
    const out =
      'no open tab has that title any more (closed, or the strip changed); nothing was pressed. Look at the desktop again for the tabs as they are now'
    return { ok: false, error: 'stale_id', out }
  }
  if (!focused.ok) return { ok: false, error: focused.error || 'focus_failed' }
  const isFront = await deps.frontIs(window).catch(() => null)
  return isFront === false
    ? { ok: false, error: 'not_front', out: 'that window did not come to the front; nothing was typed' }
    : null
}

/** Returns the running app of this name. One that the step before has opened may be listed a moment later. */
export async function findRunningApp<App extends { name: string; shownName?: string }>(
  wanted: string,
  readApps: (options: { fresh: boolean }) => Promise<readonly App[]>,
  waitMs = 400,
): Promise<App | undefined> {
  for (let reads = 1; ; reads++) {
    // The kept list may be older than the app, so only the first read may use it.
    const apps = await readApps({ fresh: reads > 1 })
    const found = apps.find(({ name }) => nameKey(name) === nameKey(wanted)) ?? appCalled(apps, wanted)
    if (found) return found
    if (reads === RUNNING_READS) {
      // "Word" is Microsoft Word, unless an app of just that name was still starting.
      const [only, ...others] = apps.filter(({ name }) => isCalled(name, wanted.trim()))
      return others.length === 0 ? only : undefined
    }
    if (reads > 1) await pause(waitMs)
  }
}

/** Waits briefly for the app to be in front. Null when the front is unknown or one of Jarn's own windows. */
export async function frontIsApp(
  want: string,
  readFront: () => Promise<{ name: string; bundle: string }>,
  isOwn: (name: string, bundle: string) => boolean,
  waitMs = 150,
): Promise<boolean | null> {
  for (let reads = 1; ; reads++) {
    const { name, bundle } = await readFront().catch(() => ({ name: '', bundle: '' }))
    const isKnown = name !== '' && !isOwn(name, bundle)
    if (isKnown && namesSameApp(name, want)) return true
    if (reads === FRONT_READS) return isKnown ? false : null
    await pause(waitMs)
  }
}
