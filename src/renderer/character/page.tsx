import { createRoot } from 'react-dom/client'
import { initSentryRenderer } from '../shared/analytics/error-reporting.ts'
import { installDiagDetailBridge } from './diagnostics/detail-ring.ts'
import { App } from './window/app.ts'
import { Root } from './window/root.tsx'

initSentryRenderer('character')
installDiagDetailBridge()

const app = new App(window)
addEventListener('pagehide', () => app.dispose())

createRoot(document.getElementById('root')!).render(<Root task={app.controller.task} />)
