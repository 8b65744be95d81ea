import { type RunningService, startService } from '../../service/start.ts'
import { startPracticeSearch } from '../search/server.ts'
import { PRACTICE_ENDPOINTS } from './endpoints/table.ts'
import { keepMail, MAIL_TABLES } from './mailbox.ts'
import { createPracticeMiddleware } from './middleware.ts'
import { createOutages } from './outages.ts'
import type { PracticeService } from './practice-service.ts'
import { createRequestLog } from './request-log.ts'
import { DEFAULT_SETTINGS, type PracticeSettings } from './settings.ts'

/** Starts the real service with the practice endpoints, outages, mail page and search provider added. */
export async function startPracticeService(
  options: Pick<PracticeSettings, 'port' | 'folder'> & Partial<PracticeSettings>,
): Promise<RunningService> {
  const search = await startPracticeSearch()
  const settings = { ...DEFAULT_SETTINGS, search: search.settings, ...options }
  const practice = { settings, outages: createOutages(), requests: createRequestLog() }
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
    search.close()
    throw error
  })
  return { ...service, close: () => service.close().finally(search.close) }
}
