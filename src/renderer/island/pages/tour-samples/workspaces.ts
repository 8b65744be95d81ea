/*
 * Builds two fixed workspace records whose dates count back from the given time, so they look
 * recent whenever they are shown.
 */
import type { SavedWorkspace, WorkspaceApp } from '../../../../shared/workspaces/workspaces.ts'
import { CALENDAR_PAGE, DATABASE_PAGE, DAY, INBOX_PAGE } from './places.ts'

const CHROME = 'Google Chrome'

const app = (name: string, bundle = ''): WorkspaceApp => ({
  name,
  bundle,
  role: name === CHROME ? 'browser' : 'app',
  windows: [],
})
/**
 * Both workspaces hold this same object, so a change made to it in place would show in both.
 */
const chrome = app(CHROME, 'com.google.Chrome')

/** The sample workspaces. */
export function tourDemoWorkspaces(now: number): SavedWorkspace[] {
  // The browser is spelled exactly as the app's name, because the editor's app list counts a
  // browser's tabs by that match.
  const tabs = (...urls: string[]) => urls.map((url) => ({ browser: CHROME, url }))
  const common = { geometryCaptured: true, terminals: [], displays: [] }
  return [
    {
      ...common,
      id: 'tour-demo-ws-streaks',
      name: 'Streaks dev',
      createdAt: now - 5 * DAY,
      updatedAt: now - DAY,
      apps: [app('Xcode', 'com.apple.dt.Xcode'), app('Cursor'), app('Simulator'), chrome],
      tabs: tabs(DATABASE_PAGE),
    },
    {
      ...common,
      id: 'tour-demo-ws-morning',
      name: 'Morning',
      createdAt: now - 3 * DAY,
      updatedAt: now - 3 * DAY,
      apps: [chrome, app('ChatGPT', 'com.openai.chat')],
      tabs: tabs(INBOX_PAGE, CALENDAR_PAGE),
    },
  ]
}
