/*
 * Draws the settings picture for the permission named in the URL hash, once at load and again on
 * each hash change, and empties the root when the hash names no rehearsal pane.
 */
import { createRoot } from 'react-dom/client'
import { permissionIn } from '../../shared/setup/permission-fragment.ts'
import { isRehearsalPane } from '../../shared/setup/rehearsal-panes.ts'
import { initSentryRenderer } from '../shared/analytics/error-reporting.ts'
import { SettingsMockup } from './settings-mockup.tsx'

initSentryRenderer('onboarding')

const root = createRoot(document.getElementById('root')!)

function draw() {
  const pane = permissionIn(location.hash)
  if (isRehearsalPane(pane)) {
    root.render(<SettingsMockup pane={pane} />)
    return
  }
  console.warn(`[jarn-mockup] no usable permission in "${location.hash}" — drawing nothing`)
  root.render(null)
}
addEventListener('hashchange', draw)
draw()
