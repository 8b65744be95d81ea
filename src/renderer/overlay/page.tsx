import { createRoot } from 'react-dom/client'
import { initSentryRenderer } from '../shared/analytics/error-reporting.ts'
import { WindowPicker } from './window-picker.tsx'

initSentryRenderer('overlay')

createRoot(document.getElementById('root')!).render(<WindowPicker overlay={window.jarnOverlay} />)
