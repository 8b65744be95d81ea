/*
 * Runs the install report over several launches that share one storage, with a test service in
 * place of the real one and timers that fire on demand. The replies are cut off first, to show the
 * backoff and the event kept in storage. Then a lost reply is imitated by restoring the stored
 * state, and the repeated event must still count as one install.
 */
import { expect, it } from 'vitest'
import { soon } from '../../../../tests/soon.testing.ts'
import { analyticsForTests } from './analytics.testing.ts'

const analytics = analyticsForTests()
const posts = async () =>
  (await analytics.service.control.requests()).filter(({ path }) => path === '/batch/')

it('reports an install once, resending the same event in each run until it is acknowledged', async () => {
  await analytics.storage.remove('installTracked')
  await analytics.service.control.begin({ path: '/batch/', answer: 'cut' })
  await analytics.launch()
  const waits: number[] = []
  for (let attempt = 1; attempt <= 5; attempt++) {
    await soon.passes(async () => expect(await posts()).toHaveLength(attempt))
    // The fifth attempt is the last of a run, so no further timer is set.
    if (attempt === 5) break
    await soon.passes(() => expect(analytics.waits()).toHaveLength(1))
    waits.push(...analytics.waits())
    analytics.runTimers()
  }
  expect(waits).toEqual([30_000, 60_000, 120_000, 240_000])
  const pending = await analytics.storage.get('installPending')
  expect(pending).toMatchObject({
    event: 'app_installed',
    properties: { app_version: '1.2.3', platform: 'darwin' },
  })

  // The service received the event, but its reply is lost.
  await analytics.service.control.end()
  await analytics.launch()
  await soon.passes(async () => expect(await analytics.storage.get('installTracked')).toBe(true))
  // With the event back and the flag gone, storage looks as if no acknowledgement had arrived, so
  // the next launch sends the same `$insert_id` again.
  await analytics.storage.set('installPending', pending)
  await analytics.storage.remove('installTracked')
  await analytics.launch()
  await soon.passes(async () => expect(await analytics.storage.get('installTracked')).toBe(true))
  expect(await analytics.storage.has('installPending')).toBe(false)
  await analytics.launch()
  expect(await analytics.received('app_installed')).toHaveLength(1)
  // Five cut attempts, one accepted and one repeat make seven; the last launch finds the flag set
  // and posts nothing.
  expect(await posts()).toHaveLength(7)
})
