/*
 * Renders the banner into one root again for each state that `window.jarnUpdate` reports, and
 * nothing before the first.
 */
import { createRoot } from 'react-dom/client'
import { initSentryRenderer } from '../shared/analytics/error-reporting.ts'
import { UpdateBanner } from './update-banner.tsx'

initSentryRenderer('update')

const { jarnUpdate } = window
const root = createRoot(document.getElementById('root')!)

jarnUpdate.onState((state) =>
  root.render(<UpdateBanner state={state} accept={jarnUpdate.accept} dismiss={jarnUpdate.dismiss} />),
)
