/*
 * Starts error reporting for the stage before it renders the app.
 */
import { createRoot } from 'react-dom/client'
import { initSentryRenderer } from '../shared/analytics/error-reporting.ts'
import { StageApp } from './app/stage-app.tsx'

initSentryRenderer('stage')

createRoot(document.getElementById('root')!).render(<StageApp />)
