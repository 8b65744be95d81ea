/*
 * Mounts the onboarding page into `#root`, once error reporting has been started.
 */
import { createRoot } from 'react-dom/client'
import { initSentryRenderer } from '../shared/analytics/error-reporting.ts'
import { Onboarding } from './onboarding.tsx'

initSentryRenderer('onboarding')

const root = document.getElementById('root')
if (root) createRoot(root).render(<Onboarding />)
