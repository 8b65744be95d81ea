/*
 * Shows the switch that lets Jarn work directly in web pages, with one sentence on how that stands
 * in the browsers found. The sentence is worked out from the status alone, by a function that
 * needs no component. Turning on brings a whole new status, while turning off changes the one that
 * is known.
 */
import { useState } from 'react'
import type { BrowserPageStatus, PageJsState } from '../../../../../shared/ipc/browser-page.ts'
import { pageScriptsHelp } from '../../../permission/wording.ts'
import { SwitchRow } from '../../rows/switch-row.tsx'
import { useFetched } from '../../rows/use-fetched.ts'

export const BROWSER_PAGE_COPY = {
  rowTitle: 'Web pages',
  rowAbout: 'Jarn reads and clicks in web pages directly, which is quicker than the mouse.',
  noBrowser: 'No browser here lets Jarn into its pages. It uses the mouse.',
}

/**
 * States without a line here, such as `unknown`, end up as "Could not check." when a sentence has
 * to name them.
 */
const STATE_LINES: Partial<Record<PageJsState, string>> = {
  off: 'Off',
  'no-window': 'Open a browser window, then try again.',
  'not-running': 'Not open. Turn it on from its menu bar later.',
  'needs-develop-menu':
    'In Safari’s settings, under Advanced, show the features for web developers. Then turn on “Allow JavaScript from Apple Events” under Developer.',
  denied: 'Allow Jarn for this browser in System Settings, Privacy and Security, Automation.',
}

/**
 * Picks one sentence, the most general case first. With Safari off and no browser on, it gives
 * "Safari: Off"; the trim removes the space that the empty first part leaves.
 */
export function browserPageStateLine(status: BrowserPageStatus | null): string {
  if (!status) return BROWSER_PAGE_COPY.rowAbout
  if (!status.enabled) return 'Off. Jarn uses the mouse in web pages.'
  if (status.browsers.length === 0) return BROWSER_PAGE_COPY.noBrowser
  const on = status.browsers.filter(({ state }) => state === 'on').map(({ app }) => app)
  const others = status.browsers.filter(({ state }) => state !== 'on')
  const onLine = on.length > 0 ? `On in ${on.join(', ')}.` : ''
  // This also holds when there are no others, so a list in which all browsers are on ends here
  // with "On in …".
  if (others.every(({ state }) => state === 'unknown')) return onLine || BROWSER_PAGE_COPY.rowAbout
  // The list has an entry here, since an empty one returned above. Only the first is named, to
  // keep to one line.
  const [{ app, state }] = others as [BrowserPageStatus['browsers'][number]]
  // Only Safari hides that menu.
  const line =
    state === 'needs-develop-menu' && app !== 'Safari' ? `${pageScriptsHelp(app)}.` : STATE_LINES[state]
  return `${onLine} ${app}: ${line ?? 'Could not check.'}`.trim()
}

export function BrowserPageRow() {
  const bridge = window.jarnBrowserPage
  // Until the status is read the switch shows as on, with the general sentence.
  const { value: status, set } = useFetched<BrowserPageStatus | null>(bridge.state, null)
  const [isSaving, setIsSaving] = useState(false)

  async function change(on: boolean): Promise<void> {
    setIsSaving(true)
    try {
      if (on) set(await bridge.enable())
      else {
        await bridge.setEnabled(false)
        // Built by hand from the browsers known so far, or from none if no status was read yet.
        set({ browsers: status?.browsers ?? [], enabled: false })
      }
    } catch {
      // The row keeps what it showed.
    }
    setIsSaving(false)
  }
  return (
    <SwitchRow
      icon="pointer"
      tint="teal"
      title={BROWSER_PAGE_COPY.rowTitle}
      about={browserPageStateLine(status)}
      checked={status?.enabled ?? true}
      disabled={isSaving}
      onChange={(on) => void change(on)}
    />
  )
}
