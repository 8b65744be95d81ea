/*
 * Mounts the task window's React app, once error reporting has been started.
 */
import { createRoot } from 'react-dom/client'
import { initSentryRenderer } from '../shared/analytics/error-reporting.ts'
import { TaskPipApp } from './task-view.tsx'

initSentryRenderer('task-view')

createRoot(document.getElementById('root')!).render(<TaskPipApp />)
