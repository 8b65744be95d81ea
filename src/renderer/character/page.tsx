/*
 * Starts the character page: limits connections, sets up error reporting and diagnostics, then
 * creates the app and renders its state.
 */
import { createRoot } from 'react-dom/client'
import { initSentryRenderer } from '../shared/analytics/error-reporting.ts'
import { installDiagDetailBridge } from './diagnostics/detail-ring.ts'
import { App } from './window/app.ts'
import { limitConnections } from './window/content-policy.ts'
import { Root } from './window/root.tsx'

// Comes before the app is created, so the limits are already set when it starts.
limitConnections(document, [window.jarnSpeech.sttStreamUrl, window.jarnSpeech.voiceCallsUrl])
initSentryRenderer('character')
installDiagDetailBridge()

const app = new App(window)
addEventListener('pagehide', () => app.dispose())

createRoot(document.getElementById('root')!).render(
  <Root
    task={app.controller.task}
    capture={app.listening.state}
    line={app.line.pose}
    onWorkActivity={window.jarn.onWorkActivity}
  />,
)
