/*
 * Lists an app's menus or presses the item at a path, and tells which app was in front before and
 * after the press.
 */
import type { HelperInputs } from '../../../shared/desktop/helper/commands.ts'
import type { Apps, Menus } from '../back.ts'
import { type Commands, MAYBE_ACTED, pause, requestOf } from './command.ts'

/** How long a command may take to open a window or a dialog. */
const SETTLE_MS = 150

export const createMenuCommands = (menus: Menus, apps: Apps | undefined): Commands => ({
  async menu({ input, signal }) {
    const asked = requestOf<HelperInputs['menu']>(input)
    const { pid } = asked
    if (asked.op === 'list') return { ok: true, ...(await menus.list(pid, asked.open)) }
    const { path } = asked
    const frontBefore = await apps?.front()
    const pressed = await menus.press(pid, path).then(
      () => true,
      (error: Error) => {
        // Only an unconfirmed press becomes an answer, with `pressed` false and `maybeLanded`
        // true. Other errors are thrown on.
        if (error.message !== MAYBE_ACTED) throw error
        return false
      },
    )
    // Without this wait, the second look could miss an app that comes forward a moment after the
    // press, and `activated` would be false.
    await pause(SETTLE_MS, signal)
    const frontAfter = await apps?.front()
    return {
      ok: true,
      pressed,
      maybeLanded: !pressed,
      path,
      ...(frontBefore && { frontBefore }),
      ...(frontAfter && { frontAfter }),
      activated: frontAfter?.pid === pid && frontBefore?.pid !== pid,
    }
  },
})
