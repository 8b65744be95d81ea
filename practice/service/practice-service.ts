import { type Endpoint, open, type Service } from '../../service/http/endpoint.ts'
import { Refusal } from '../../service/http/refusal.ts'
import type { AgentSessions } from './agent-sessions.ts'
import type { Outages } from './outages.ts'
import type { RequestLog } from './request-log.ts'
import type { PracticeSettings } from './settings.ts'

/** What the practice endpoints work with. */
export interface PracticeService extends Service {
  settings: PracticeSettings
  outages: Outages
  requests: RequestLog
  agentSessions: AgentSessions
}

/** An endpoint for tests and tools. It refuses web pages, which are known by their Origin header. */
export const control = (answer: Endpoint<PracticeService>['answer']) =>
  open<PracticeService>((call, service) => {
    if (call.headers.origin) throw new Refusal(403, 'not_for_pages', 'Web pages have no say here.')
    return answer(call, service)
  })
