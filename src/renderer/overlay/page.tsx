/*
 * Starts error reporting for the overlay page and then mounts its React tree.
 */
import { createRoot } from 'react-dom/client'
import { initSentryRenderer } from '../shared/analytics/error-reporting.ts'
import { Overlay } from './overlay.tsx'

initSentryRenderer('overlay')

createRoot(document.getElementById('root')!).render(<Overlay bridge={window.jarnOverlay} />)
