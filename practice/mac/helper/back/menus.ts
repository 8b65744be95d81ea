/*
 * Lists an app's menu items and runs them by their path of titles. Both first turn the pid into an
 * app's name, which is what the screen's calls take.
 */
import type { Menus } from '../../../../src/helper/program/back.ts'
import { Refusal } from '../../../../src/helper/program/commands/command.ts'
import type { MacForHelper } from '../deps.ts'
import type { Sight } from '../sight.ts'

/** The helper's view of apps' menus. */
export function createMenuBack(mac: Pick<MacForHelper, 'screen'>, sight: Sight): Menus {
  async function menusOf(pid: number) {
    const app = (await sight.apps()).find((each) => each.pid === pid)
    if (!app) throw new Refusal('menu-bar')
    return { app: app.name, items: await mac.screen.call('listMenus', { app: app.name }) }
  }

  return {
    async list(pid) {
      const { items } = await menusOf(pid)
      return { items: items.map((item) => ({ ...item, enabled: true, checked: false })), partial: false }
    },
    async press(pid, path) {
      const { app, items } = await menusOf(pid)
      // The items are needed only for the refusal below, when the command wasn't run.
      if (await mac.screen.call('runCommand', { app, path: [...path] })) return
      const leadsOn = (_: string, at: number) =>
        items.some((item) => path.slice(0, at + 1).every((title, level) => title === item.path[level]))
      // Names the first title at which the path leaves the menus. With an item File > Save, the
      // path File > Print gives "Print". If every title leads on, it is empty.
      throw new Refusal('not-found', { missing: path.find((title, at) => !leadsOn(title, at)) ?? '' })
    },
  }
}
