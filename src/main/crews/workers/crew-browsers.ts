import type { Browsers } from '../../browsers/install.ts'
import type { CrewBrowsers } from '../contract/browsers.ts'

/** A closed browser counts as well: it is started for the workers. */
export const createCrewBrowsers = ({
  workers,
  taskWindows,
}: Pick<Browsers, 'workers' | 'taskWindows'>): CrewBrowsers => ({
  async probe() {
    const probe = await workers.probeUserBrowser()
    const closed = probe.ok ? undefined : await taskWindows.closedUserBrowser()
    return closed ? { ok: true, app: closed.app } : probe
  },
  closeCrew: workers.closeCrewBrowserWindows,
  closeAll: workers.closeAllCrewBrowserWindows,
})
