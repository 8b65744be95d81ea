import './island.css'
import { initSentryRenderer } from '../shared/analytics/error-reporting.ts'
import { createQuietRoot } from '../shared/quiet-root.ts'
import { Island } from './island.tsx'

initSentryRenderer('notch')

// A file dropped on the island would otherwise replace the page.
for (const name of ['dragover', 'drop']) window.addEventListener(name, (event) => event.preventDefault())

const root = document.getElementById('root')
if (root) createQuietRoot(root).render(<Island />)
