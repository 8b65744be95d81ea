import { type RunningService, startService } from '../../service/start.ts'
import { PRACTICE_ENDPOINTS } from './endpoints/table.ts'
import { keepMail, MAIL_TABLES } from './mailbox.ts'
import { createPracticeMiddleware } from './middleware.ts'
import { createOutages } from './outages.ts'
import type { PracticeService } from './practice-service.ts'
import { createRequestLog } from './request-log.ts'
import { DEFAULT_SETTINGS, type PracticeSettings } from './settings.ts'

/** Starts the real service with the practice endpoints, outages and mail page added. */
export function startPracticeService(
  options: Pick<PracticeSettings, 'port' | 'folder'> & Partial<PracticeSettings>,
): Promise<RunningService> {
  const settings = { ...DEFAULT_SETTINGS, ...options }
  const practice = { settings, outages: createOutages(), requests: createRequestLog() }
  return startService<PracticeService>(settings, {
    tables: MAIL_TABLES,
    endpoints: PRACTICE_ENDPOINTS,
    contextOf: (service) => ({ ...service, ...practice }),
    middleware: createPracticeMiddleware(practice),
    deliverMail(mail, { sql, address }) {
      keepMail(sql, mail)
      settings.log(`mail to ${mail.recipient}: "${mail.subject}", to be read at ${address()}/mail`)
    },
  })
}
