import type { UserBrowsers } from '../../browsers/workers/user-browsers.ts'
import type { CrewBrowsers } from '../contract/browsers.ts'

/** Gives the workers windows of the user's own browser. */
export const createCrewBrowsers = (browsers: UserBrowsers): CrewBrowsers => ({
  probe: browsers.probeUserBrowser,
  async open(context) {
    const opened = await browsers.openUserBrowserSession(context)
    return opened.ok ? { ok: true, window: opened.session } : opened
  },
  closeCrew: browsers.closeCrewBrowserWindows,
  closeAll: browsers.closeAllCrewBrowserWindows,
})
