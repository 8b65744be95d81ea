/*
 * Lets pages list and press the menu items of other applications. Both operations take unknown
 * input, check its shape, the gate and the application, and only then call the menu service.
 * Refusals come back as values with an `error` word. Items that the path rules refuse are left out
 * of the list and refused again when pressed, because a page can send any path.
 */
import type { SystemName } from '../../../platform/operating-system.ts'
import { asObject } from '../../../shared/util/json.ts'
import { isId } from '../helper/system-id.ts'
import { menuAppRefusal } from './menu-apps.ts'
import { cleanMenuPath, menuKeysAreQuit, menuPathRefusal } from './menu-path.ts'
import type { Menus } from './menus.ts'

const MENU_BRIDGE_MAX_ROWS = 400
const MENU_BRIDGE_MAX_TITLE = 80
const KEYS_MAX = 40

interface MenuRow {
  path: string[]
  enabled: boolean
  keys?: string
}

interface MenuRows {
  ok: boolean
  rows: MenuRow[]
  partial: boolean
  /**
   * Comes with `ok` and no rows, so an empty list with this field does not mean that the
   * application has no menus.
   */
  skipped?: string
  error?: string
}

type MenuDelivery = { ok: true; delivery: 'pressed' | 'sent-unconfirmed' } | { ok: false; error: string }

interface MenuBridgeDeps {
  os: { name: SystemName }
  menus: Pick<Menus, 'listMenu' | 'pressMenu' | 'gateRefusal'>
  appOf(pid: number): Promise<{ name: string; bundle: string }>
}

/** The menu operations for pages, which validate every request. */
export function createMenuBridge({ os, menus, appOf }: MenuBridgeDeps) {
  return {
    async menuListBridge(input: unknown): Promise<MenuRows> {
      const refuse = (error: string): MenuRows => ({ ok: false, rows: [], partial: false, error })
      const { pid, open } = asObject(input) ?? {}
      if (!isId(pid)) return refuse('invalid-request')
      // The application is looked up only if the gate gives no refusal.
      const refusal = menus.gateRefusal(true) ?? menuAppRefusal(await appOf(pid))
      if (refusal) return refuse(refusal)
      const listing = await menus.listMenu(pid, { open: open === true })
      if (!listing.ok) return refuse(listing.reason)
      if (listing.skipped) return { ok: true, rows: [], partial: true, skipped: listing.skipped }

      // An item with too long a title is dropped, not shortened, because its path is what a later
      // press is asked for. The shown keys can be cut, as pressing does not use them.
      const rows = listing.items.flatMap(({ path, enabled, keys }) => {
        const clean = cleanMenuPath(path)
        if (!clean || clean.some((title) => title.length > MENU_BRIDGE_MAX_TITLE)) return []
        if (menuPathRefusal(clean) || menuKeysAreQuit(keys, os.name)) return []
        return [{ path: clean, enabled, ...(keys && { keys: keys.slice(0, KEYS_MAX) }) }]
      })
      // Compared before the cut: 401 rows give 400 and `partial`, while exactly 400 stay complete
      // unless the listing itself was partial.
      const partial = listing.partial || rows.length > MENU_BRIDGE_MAX_ROWS
      return { ok: true, rows: rows.slice(0, MENU_BRIDGE_MAX_ROWS), partial }
    },

    async menuPressBridge(input: unknown): Promise<MenuDelivery> {
      const request = asObject(input) ?? {}
      const { pid } = request
      const path = cleanMenuPath(request.path)
      if (!isId(pid) || !path) return { ok: false, error: 'invalid-request' }
      const gate = menus.gateRefusal(true)
      if (gate) return { ok: false, error: gate }
      // Logs the depth of a refused path but not its titles.
      const refuse = (error: string, facts = '') => {
        console.log(`[jarn-menu] bridge press refused pid=${pid}${facts} reason=${error}`)
        return { ok: false as const, error }
      }
      const pathRefusal = menuPathRefusal(path)
      if (pathRefusal) return refuse(pathRefusal, ` depth=${path.length}`)
      const app = await appOf(pid)
      const appRefusal = menuAppRefusal(app)
      if (appRefusal) return refuse(appRefusal)

      const press = await menus.pressMenu(pid, path, { bundleId: app.bundle })
      if (!press.ok) return { ok: false, error: press.reason }
      // A press can succeed without being confirmed, and the caller must not take that for a
      // failure and repeat it.
      return { ok: true, delivery: press.pressed ? 'pressed' : 'sent-unconfirmed' }
    },
  }
}
