import { initSentryRenderer } from '../shared/analytics/error-reporting.ts'

initSentryRenderer('overlay')
