import type { UserBrowsers } from '../../browsers/workers/user-browsers.ts'
import type { CrewBrowsers } from '../contract/browsers.ts'

/** These change nothing in the page. */
const READS = ['list', 'inspect', 'screenshot']

/** Gives the workers windows of the user's own browser. */
export const createCrewBrowsers = (browsers: UserBrowsers): CrewBrowsers => ({
  probe: browsers.probeUserBrowser,
  async open(context) {
    const opened = await browsers.openUserBrowserSession(context)
    if (!opened.ok) return opened
    const { tool, close } = opened.session
    const isReadOnly = ({ action }: { action?: unknown }) => READS.includes(String(action))
    return { ok: true, window: { tool: { isReadOnly, run: tool }, close } }
  },
  closeCrew: browsers.closeCrewBrowserWindows,
  closeAll: browsers.closeAllCrewBrowserWindows,
})
