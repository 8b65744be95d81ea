import type { SystemName } from '../../../platform/operating-system.ts'
import type { HelperInputs } from '../../../shared/desktop/helper/commands.ts'
import { asObject, type JsonObject, numberOr, textOr } from '../../../shared/util/json.ts'
import { setNewest } from '../../../shared/util/set-newest.ts'
import type { RunHelper } from '../helper/run-result.ts'
import { isId } from '../helper/system-id.ts'
import { type HelperAnswer, requestHelper } from './helper-requests.ts'
import { menuAppRefusal } from './menu-apps.ts'
import { cleanMenuPath, isPath, menuKeysAreQuit, menuPathRefusal, pathKey } from './menu-path.ts'
import { withPidLease } from './process-lease.ts'

const MENU_LIST_TIMEOUT_MS = 4000
/** Menus may have to be opened to be read. */
const MENU_LIST_TIMEOUT_MS_WIN = 10_000
const MENU_PRESS_TIMEOUT_MS = 6000
const MENU_UIA_CACHE_MS = 15_000
const QUIT_PIDS_MAX = 64
const SKIPPED_MAX = 40

/** The helper's refusals that are passed on to the caller. */
const HELPER_REFUSALS: ReadonlySet<unknown> = new Set([
  'menu-bar',
  'not-trusted',
  'not-running',
  'not-found',
  'disabled',
  'quit-item',
  'input-unavailable',
])

export interface MenuItem {
  path: string[]
  enabled: boolean
  checked: boolean
  /** The chord that stands for it: "cmd+n". */
  keys?: string
}

type MenuListing =
  | {
      ok: true
      pid: number
      items: MenuItem[]
      partial: boolean
      /** What Windows' helper left out, when it read only a part. */
      skipped?: string
    }
  | { ok: false; reason: string }

/** The application in front; all empty when it isn't known. */
interface MenuFront {
  name: string
  bundle: string
  pid: number
}

type MenuPressResult =
  | {
      ok: true
      /** The helper confirmed that the command was accepted. */
      pressed: boolean
      /** It may have run anyway, so it must not be pressed again blindly. */
      maybeLanded: boolean
      path: string[]
      frontBefore: MenuFront
      frontAfter: MenuFront
      dialogsBefore: number
      dialogsAfter: number
      /** The application was brought forward. */
      activated: boolean
    }
  | {
      ok: false
      reason: string
      /** The title that the menus don't have. */
      missing?: string
    }

interface MenusDeps {
  os: { name: SystemName }
  runHelperOnce: RunHelper
  axControlAllowed(): boolean
  /** Aborted by every stop. */
  inputSignal(): AbortSignal
  appOf(pid: number): Promise<{ name: string; bundle: string }>
  now?(): number
}

export type Menus = ReturnType<typeof createMenus>

function itemsOf({ items }: JsonObject): MenuItem[] {
  if (!Array.isArray(items)) return []
  return items.flatMap((item) => {
    const { path, enabled, checked, keys } = asObject(item) ?? {}
    if (!isPath(path)) return []
    const chord = typeof keys === 'string' && keys ? { keys } : {}
    return [{ path, enabled: enabled === true, checked: checked === true, ...chord }]
  })
}

function frontOf(value: unknown): MenuFront {
  const { name, bundle, exe, pid } = asObject(value) ?? {}
  return {
    name: textOr(name, ''),
    bundle: [bundle, exe].find((each) => typeof each === 'string') ?? '',
    pid: isId(pid) ? pid : 0,
  }
}

function pressOf(reply: JsonObject, path: string[]): Extract<MenuPressResult, { ok: true }> {
  return {
    ok: true,
    pressed: reply.pressed === true,
    maybeLanded: reply.maybeLanded === true,
    path: isPath(reply.path) ? reply.path : path,
    frontBefore: frontOf(reply.frontBefore),
    frontAfter: frontOf(reply.frontAfter),
    dialogsBefore: numberOr(reply.dialogsBefore, 0),
    dialogsAfter: numberOr(reply.dialogsAfter, 0),
    activated: reply.activated === true,
  }
}

/** Lists and runs the commands in applications' menus, except those that quit or destroy something. */
export function createMenus(deps: MenusDeps) {
  const { os, runHelperOnce, axControlAllowed, inputSignal, appOf, now = Date.now } = deps
  const isWindows = os.name === 'win32'
  /** By process, the commands whose shortcut quits it, which their titles may not reveal. */
  const quitPathsByPid = new Map<number, ReadonlySet<string>>()
  /** Slow Windows listings, cached by process. */
  const uiaListings = new Map<number, { at: number; items: MenuItem[]; partial: boolean }>()

  const ask = (request: HelperInputs['menu'], timeout: number, signal?: AbortSignal) =>
    requestHelper(runHelperOnce, 'menu', request, { timeout, signal, allowed: axControlAllowed })

  const quitPathsIn = (items: readonly MenuItem[]) =>
    new Set(items.filter(({ keys }) => menuKeysAreQuit(keys, os.name)).map(({ path }) => pathKey(path)))

  function rememberQuitPaths(pid: number, items: readonly MenuItem[]): void {
    setNewest(quitPathsByPid, pid, quitPathsIn(items), QUIT_PIDS_MAX)
  }

  /** Returns why a request is refused outright. */
  function gateRefusal(isValid: boolean) {
    if (os.name === 'linux') return 'unsupported-platform'
    if (!isValid) return 'invalid-request'
    return axControlAllowed() ? null : 'ax-control-off'
  }

  function refusalIn(answer: HelperAnswer): string | null {
    if (typeof answer === 'string') return answer
    if (answer?.ok === true) return null
    if (answer?.error === 'menu-bar' && isWindows) return 'unsupported-platform'
    return HELPER_REFUSALS.has(answer?.error) ? String(answer?.error) : 'helper-failed'
  }

  /** On Windows, `open` has the menus opened while they are read. */
  async function listMenu(pid: number, { open = false } = {}): Promise<MenuListing> {
    const gate = gateRefusal(isId(pid))
    if (gate) return { ok: false, reason: gate }
    const cached = uiaListings.get(pid)
    if (cached && now() - cached.at < MENU_UIA_CACHE_MS) {
      const { items, partial } = cached
      if (!quitPathsByPid.has(pid)) rememberQuitPaths(pid, items)
      return { ok: true, pid, items, partial }
    }

    const answer = isWindows
      ? await withPidLease(pid, () => ask({ op: 'list', pid, open }, MENU_LIST_TIMEOUT_MS_WIN))
      : await ask({ op: 'list', pid }, MENU_LIST_TIMEOUT_MS)
    const reason = refusalIn(answer)
    if (reason) return { ok: false, reason }
    const reply = answer as JsonObject
    const items = itemsOf(reply)
    if (isWindows && typeof reply.skipped === 'string' && reply.skipped)
      return { ok: true, pid, items, partial: true, skipped: reply.skipped.slice(0, SKIPPED_MAX) }
    const partial = reply.partial === true
    rememberQuitPaths(pid, items)
    if (isWindows && reply.route === 'uia')
      setNewest(uiaListings, pid, { at: now(), items, partial }, QUIT_PIDS_MAX)
    return { ok: true, pid, items, partial }
  }

  async function press(pid: number, path: string[], signal: AbortSignal): Promise<MenuPressResult> {
    const startedAt = now()
    const answer = await ask({ op: 'press', pid, path }, MENU_PRESS_TIMEOUT_MS, signal)
    const log = (end: string) =>
      console.log(
        `[jarn-menu] press pid=${pid} depth=${path.length} -> ${end} ms=${Math.round(now() - startedAt)}`,
      )
    const reason = answer === 'timeout' ? null : refusalIn(answer)
    if (reason) {
      log(reason)
      const missing = asObject(answer)?.missing
      return { ok: false, reason, ...(typeof missing === 'string' && missing && { missing }) }
    }
    // The command may have changed the menus.
    uiaListings.delete(pid)
    if (answer === 'timeout') {
      log('helper-timeout (sent-unconfirmed)')
      return { ...pressOf({}, path), maybeLanded: true }
    }
    const result = pressOf(answer as JsonObject, path)
    const { pressed, dialogsBefore, dialogsAfter, activated } = result
    log(
      `${pressed ? 'pressed' : 'sent-unconfirmed'} dialogs=${dialogsBefore}>${dialogsAfter} activated=${activated}`,
    )
    return result
  }

  /** A model writes "Save As..." for "Save As…". Returns undefined when the menus have no other spelling of the path. */
  async function spelledAsListed(pid: number, path: string[]): Promise<string[] | undefined> {
    const listing = await listMenu(pid)
    const alike = listing.ok ? listing.items.filter((item) => pathKey(item.path) === pathKey(path)) : []
    const [only, ...others] = alike
    return others.length === 0 && only?.path.join('\n') !== path.join('\n') ? only?.path : undefined
  }

  /** Runs the command at the path; `bundleId` saves looking the application up. */
  async function pressMenu(
    pid: number,
    path: readonly string[],
    { bundleId = '' } = {},
  ): Promise<MenuPressResult> {
    const signal = inputSignal()
    const clean = cleanMenuPath(path) ?? []
    const gate = gateRefusal(isId(pid) && clean.length > 0)
    if (gate) return { ok: false, reason: gate }

    const refuse = (reason: string, why = `depth=${clean.length} reason=${reason}`) => {
      console.log(`[jarn-menu] press refused pid=${pid} ${why}`)
      return { ok: false as const, reason }
    }
    const pathRefusal = menuPathRefusal(clean)
    if (pathRefusal) return refuse(pathRefusal)
    const refuseQuitItem = () =>
      refuse('quit-item', `depth=${clean.length} reason=quit-item (key equivalent)`)
    if (quitPathsByPid.get(pid)?.has(pathKey(clean))) return refuseQuitItem()
    const appRefusal = menuAppRefusal(bundleId ? { name: '', bundle: bundleId } : await appOf(pid))
    if (appRefusal) return refuse(appRefusal, `reason=${appRefusal}`)

    if (!quitPathsByPid.has(pid)) {
      const listing = await listMenu(pid)
      if (!listing.ok) return refuse(listing.reason)
      // Checked against this listing, because a partial one is not cached.
      if (quitPathsIn(listing.items).has(pathKey(clean))) return refuseQuitItem()
    }
    const pressed = await withPidLease(pid, () => press(pid, clean, signal))
    if (pressed.ok || pressed.reason !== 'not-found') return pressed
    const listed = await spelledAsListed(pid, clean)
    if (!listed || menuPathRefusal(listed)) return pressed
    return withPidLease(pid, () => press(pid, listed, signal))
  }

  return { listMenu, pressMenu, gateRefusal }
}
