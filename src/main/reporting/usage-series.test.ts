/*
 * Sends task events to a test service through the backend reports and reads them back as daily
 * counts over the same channel that a page would use. Both sides share one session getter, so
 * signing in as somebody else changes whose events are written and whose are read.
 */
import { expect, test, vi } from 'vitest'
import { serviceForTests } from '../../../practice/service/service.testing.ts'
import { soon } from '../../../tests/soon.testing.ts'
import { createIpcClient } from '../../preload/client.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import { configOf, createTestClient, PASSWORD } from '../account/client.testing.ts'
import { createMessageLink } from '../ipc/message-link.testing.ts'
import { createBackendReports } from './analytics/backend-events.ts'
import { registerUsageSeries } from './usage-series.ts'

const service = serviceForTests()

test('counts the tasks of the signed-in user by day', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  const { auth } = createTestClient(service.port)
  const getCurrentSession = () => auth.getCurrentSession()
  const config = configOf(service.port)
  const { messages, connectPage } = createMessageLink()
  registerUsageSeries({ messages, config, getCurrentSession })
  const client = createIpcClient(connectPage().endpoint)
  const series = (days?: number) => client.invokeOp(IPC_DOMAIN.memory, 'jarn:usage:series', days)
  // Nobody has signed in yet, so this is the answer without a token.
  expect(await series()).toEqual({ ok: false, days: [] })

  const storage = { get: async () => undefined, set: async () => {} } as never
  const reports = createBackendReports({ config, storage, getCurrentSession, getDeviceId: async () => 'mac' })
  // The second account must also see 3 and 1: if users were mixed, it would see 6 and 2.
  for (const email of ['bob@example.com', 'ada@example.com']) {
    await service.signUp(email)
    await auth.signInWithPassword(email, PASSWORD)
    for (const mode of ['teach', 'act', 'other']) await reports.reportTask('desktop_task_completed', { mode })
    await reports.reportTask('desktop_task_failed', { mode: 'act' })
    await soon(async () => (await series()).days[0]).toMatchObject({ completed: 3, failed: 1 })
  }
  const date = new Date().toISOString().slice(0, 10)
  // 9000 days is cut to 366 on the way. `teach` counts under `explain`, while the completed `act`
  // and `other` and the failed `act` make up `action: 3`; 1 + 3 equals the 3 completed plus the 1
  // failed.
  expect(await series(9000)).toEqual({
    ok: true,
    days: [{ date, explain: 1, enhance: 0, action: 3, plan: 0, prompt: 0, completed: 3, failed: 1 }],
  })
})
