import { createRoot } from 'react-dom/client'
import { initSentryRenderer } from '../shared/analytics/error-reporting.ts'
import { Character } from './character.tsx'
import { installDiagDetailBridge } from './diagnostics/detail-ring.ts'

initSentryRenderer('character')
installDiagDetailBridge()

createRoot(document.getElementById('root')!).render(<Character />)
