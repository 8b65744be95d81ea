/*
 * Starts error reporting for the page, then renders Connections into the root element.
 */
import { createRoot } from 'react-dom/client'
import { initSentryRenderer } from '../shared/analytics/error-reporting.ts'
import { Connections } from './connections.tsx'

initSentryRenderer('connections')

createRoot(document.getElementById('root')!).render(<Connections />)
