import { createRoot } from 'react-dom/client'
import { initSentryRenderer } from '../shared/analytics/error-reporting.ts'
import { Island } from './island.tsx'

initSentryRenderer('notch')

const { jarn, jarnIsland, jarnOnboarding } = window

createRoot(document.getElementById('root')!).render(
  <Island jarn={jarn} jarnIsland={jarnIsland} jarnOnboarding={jarnOnboarding} />,
)
