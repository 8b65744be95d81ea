/*
 * Starts the search provider first, then the service with the practice parts added, and ties their
 * closing together. The settings, outages, request log and agent sessions are made once here, so
 * the middleware and the endpoints work on the same objects.
 */
import type { ExchangeClient } from '../../service/settings.ts'
import { type RunningService, startService } from '../../service/start.ts'
import { startPracticeSearch } from '../search/server.ts'
import { createAgentSessions } from './agent-sessions.ts'
import { PRACTICE_ENDPOINTS } from './endpoints/table.ts'
import { keepMail, MAIL_TABLES } from './mailbox.ts'
import { createPracticeMiddleware } from './middleware.ts'
import { createOutages } from './outages.ts'
import type { PracticeService } from './practice-service.ts'
import { createRequestLog } from './request-log.ts'
import { DEFAULT_SETTINGS, type PracticeSettings } from './settings.ts'
import { CLIENT_ID, VENDORS_WITH_SECRET } from './vendors/clients.ts'

/** Starts the real service with the practice endpoints, outages, mail page and search provider added. */
export async function startPracticeService(
  options: Pick<PracticeSettings, 'port' | 'folder'> & Partial<PracticeSettings>,
): Promise<RunningService> {
  const search = await startPracticeSearch()
  // A copy, so that the clients added below do not end up in the caller's map.
  const exchange = new Map<string, ExchangeClient>(options.exchange)
  // Later entries win: options may replace the defaults and the search settings, but not the
  // copied map.
  const settings = { ...DEFAULT_SETTINGS, search: search.settings, ...options, exchange }
  const practice = {
    settings,
    outages: createOutages(),
    requests: createRequestLog(),
    agentSessions: createAgentSessions(),
  }
  const service = await startService<PracticeService>(settings, {
    tables: MAIL_TABLES,
    endpoints: PRACTICE_ENDPOINTS,
    contextOf: (service) => ({ ...service, ...practice }),
    middleware: createPracticeMiddleware(practice),
    deliverMail(mail, { sql, address }) {
      keepMail(sql, mail)
      settings.log(`mail to ${mail.recipient}: "${mail.subject}", to be read at ${address()}/mail`)
    },
  }).catch((error) => {
    // A failed start, such as on a taken port, would otherwise leave the search provider running.
    search.close()
    throw error
  })
  const tokenUrl = `http://127.0.0.1:${service.port}/vendor-token`
  // This has to wait for the start, as port 0 becomes a real port only then. Clients passed in by
  // the caller stay.
  for (const name of VENDORS_WITH_SECRET)
    if (!exchange.has(name)) exchange.set(name, { id: CLIENT_ID, secret: 'practice', tokenUrl })
  return { ...service, close: () => service.close().finally(search.close) }
}
