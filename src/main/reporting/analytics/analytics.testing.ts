import { afterEach, beforeEach } from 'vitest'
import { serviceForTests } from '../../../../practice/service/service.testing.ts'
import { soon } from '../../../../tests/soon.testing.ts'
import { createTestStorage } from '../../account/client.testing.ts'
import { createKeyValueStores, type KeyValueStore } from '../../storage/key-value-store.ts'
import { currentClient } from '../../telemetry/analytics/client.ts'
import { configureAnalytics } from './start.ts'

interface ReceivedEvent {
  event: string
  properties: Record<string, unknown>
}

/** Analytics with a separate service for each test, and timers that the test runs. */
export function analyticsForTests() {
  const service = serviceForTests()
  let timers: { run(): void; ms: number }[] = []
  const test = {
    service,
    storage: createTestStorage(),
    /** Replaced before each test. */
    stores: createKeyValueStores(''),
    unsentStore: (): KeyValueStore => test.stores.open('jarn-unsent-events'),

    /** Starts the application (again) on the same install. */
    launch: (posthogKey = 'jarn-practice-analytics-key') =>
      configureAnalytics({
        config: { posthogKey, posthogHost: `http://127.0.0.1:${service.port}/` },
        storage: test.storage,
        unsentStore: test.unsentStore(),
        version: '1.2.3',
        packaged: false,
        osName: 'darwin',
        timers: {
          setTimeout(run, ms) {
            const timer = { run, ms }
            timers.push(timer)
            return timer
          },
          clearTimeout: (timer) => {
            timers = timers.filter((other) => other !== timer)
          },
        },
      }),

    /** The pending timers' delays in ms. Running the timers clears them. */
    waits: () => timers.map(({ ms }) => ms),
    runTimers() {
      for (const { run } of timers.splice(0)) run()
    },

    /** Flushes, then returns the events that the service received, oldest first. */
    async received(name = ''): Promise<ReceivedEvent[]> {
      await soon.passes(() => {
        test.runTimers()
        if (currentClient()?.delivery.held().length) throw new Error('not everything is sent')
      })
      const records = await service.control.records({ kind: 'event', name })
      return records.reverse().map(({ name, body }) => ({
        event: name,
        properties: body.properties as ReceivedEvent['properties'],
      }))
    },
  }

  beforeEach(async () => {
    test.stores = createKeyValueStores(service.folder)
    test.storage = createTestStorage()
    await test.storage.set('installTracked', true)
    timers = []
  })
  afterEach(() => configureAnalytics({ ...OFF, storage: test.storage, unsentStore: test.unsentStore() }))
  return test
}

const OFF = {
  config: { posthogKey: '', posthogHost: '' },
  version: '',
  packaged: false,
  osName: 'darwin',
} as const
