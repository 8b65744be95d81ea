import './island.css'
import { createRoot } from 'react-dom/client'
import { initSentryRenderer } from '../shared/analytics/error-reporting.ts'
import { Island } from './island.tsx'

initSentryRenderer('notch')

// A file dropped on the island would otherwise replace the page.
for (const name of ['dragover', 'drop']) window.addEventListener(name, (event) => event.preventDefault())

const root = document.getElementById('root')
if (root) createRoot(root).render(<Island />)
