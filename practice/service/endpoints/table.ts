import type { EndpointTable } from '../../../service/http/endpoint.ts'
import type { PracticeService } from '../practice-service.ts'

/** The endpoints that stand in for outside services, and the controls for tests. */
export const PRACTICE_ENDPOINTS: EndpointTable<PracticeService> = {
  '/auth/v1/authorize': () => import('./auth/authorize.ts'),

  '/functions/v1/desktop-answer': () => import('./functions/desktop-answer.ts'),
  '/functions/v1/desktop-worker-session': () => import('./functions/desktop-worker-session.ts'),

  '/api/*': () => import('./telemetry/error-envelope.ts'),
  '/batch/': () => import('./telemetry/analytics-batch.ts'),
  '/i/v1/logs': () => import('./telemetry/logs.ts'),

  '/': () => import('./pages/start.ts'),
  '/mail': () => import('./pages/mail.ts'),
  '/provider': () => import('./pages/provider.ts'),
  '/records': () => import('./pages/records.ts'),
  '/s2/favicons': () => import('./favicons.ts'),
  '/site': () => import('./pages/site.ts'),
  '/vendor-token': () => import('./vendor-token.ts'),
  '/updates/*': () => import('./updates.ts'),

  '/control/access-tokens': () => import('./control/access-tokens.ts'),
  '/control/atlas': () => import('./control/atlas.ts'),
  '/control/mail': () => import('./pages/mail.ts'),
  '/control/outages': () => import('./control/outages.ts'),
  '/control/records': () => import('./pages/records.ts'),
  '/control/requests': () => import('./control/requests.ts'),
  '/control/reset': () => import('./control/reset.ts'),
}
