/*
 * Lists the menu items of a running app or runs one of them by its path. Both begin by finding the
 * app by its pid and fetching its items, since a failed run needs them too, to tell which title is
 * missing. A run sits between two looks at the front app and the windows, with a pause before the
 * second, and the reply compares them.
 */
import type { Back } from '../../../../src/helper/program/back.ts'
import { type Commands, pause, Refusal, requestOf } from '../../../../src/helper/program/commands/command.ts'
import type { HelperInputs } from '../../../../src/shared/desktop/helper/commands.ts'
import type { MacForHelper } from '../deps.ts'
import type { App, ReadWindow, Sight } from '../sight.ts'

/** How long a command may take to open a window or a dialog. */
const SETTLE_MS = 150

/**
 * Counts windows, not elements: a window with several elements in an alert dialog counts once.
 */
const dialogsIn = (windows: ReadWindow[]) =>
  windows.filter(({ alert, elements }) => alert || elements.some(({ group }) => group.role === 'alertdialog'))
    .length

const told = ({ name, bundle, pid }: App) => ({ name, bundle, pid })

/** What the helper reads and presses in apps' menus. */
export const createMenuCommands = (mac: MacForHelper, sight: Sight, system: Back['system']): Commands => ({
  async menu({ input, signal }) {
    const asked = requestOf<HelperInputs['menu']>(input)
    const { pid } = asked
    const app = (await sight.apps()).find((each) => each.pid === pid)
    if (!app) throw new Refusal('not-running')
    const items = await mac.screen.call('listMenus', { app: app.name })
    if (asked.op === 'list') {
      return {
        ok: true,
        items: items.map(({ path, keys }) => ({
          path,
          enabled: true,
          checked: false,
          ...(keys ? { keys } : {}),
        })),
        partial: false,
        ...(system === 'win32' ? { route: 'uia' } : {}),
      }
    }
    const { path } = asked
    const [frontBefore, before] = await Promise.all([sight.front(), sight.read()])
    const ran = await mac.screen.call('runCommand', { app: app.name, path })
    if (!ran) {
      // A title leads on if some item shares the path up to and including it. With only File >
      // Save in the menus, the path File > Export > PDF fails first at "Export", which becomes
      // `missing`. If each title leads on, `missing` is empty.
      const leadsOn = (_: string, at: number) =>
        items.some((item) => path.slice(0, at + 1).every((title, level) => title === item.path[level]))
      throw new Refusal('not-found', { missing: path.find((title, at) => !leadsOn(title, at)) ?? '' })
    }
    await pause(SETTLE_MS, signal)
    const [frontAfter, after] = await Promise.all([sight.front(), sight.read()])
    // `activated` is true only if the app came to the front during the command, not if it was
    // there already.
    return {
      ok: true,
      pressed: true,
      maybeLanded: false,
      path,
      frontBefore: told(frontBefore),
      frontAfter: told(frontAfter),
      dialogsBefore: dialogsIn(before),
      dialogsAfter: dialogsIn(after),
      activated: frontAfter.pid === pid && frontBefore.pid !== pid,
    }
  },
})
