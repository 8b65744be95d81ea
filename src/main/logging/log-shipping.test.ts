/*
 * Checks log shipping through a fake `fetch` that records requests, under fake timers. Lines go in
 * through `shipLogLine`, wait in a buffer until a configuration with a token arrives, and leave in
 * batches as OTLP log records. The helpers flatten the recorded requests into one list in sending
 * order, so the tests can compare texts across batches.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

let shipping: typeof import('./log-shipping.ts')
const requests: {
  url: string
  headers: Record<string, string>
  body: ReturnType<typeof shipping.otlpRequest>
}[] = []
const fetchImpl = vi.fn(async (url: unknown, init?: RequestInit) => {
  requests.push({
    url: String(url),
    headers: init?.headers as Record<string, string>,
    body: JSON.parse(String(init?.body)),
  })
  return new Response('{}')
})
let person: string | undefined

const config = () => ({
  token: 'phc_1',
  apiHost: 'https://analytics.test/',
  serviceVersion: '1.2.3',
  osName: 'darwin',
  launchId: 'launch-1',
  personAttributes: () => (person ? [{ key: 'posthogDistinctId', value: { stringValue: person } }] : []),
  fetchImpl,
})
const records = () => requests.flatMap(({ body }) => body.resourceLogs[0]!.scopeLogs[0]!.logRecords)
const texts = () => records().map(({ body }) => body.stringValue)

beforeEach(async () => {
  vi.useFakeTimers({ now: 1_700_000_000_000 })
  // The buffer and the configuration live in the module, so each test imports a fresh copy.
  vi.resetModules()
  shipping = await import('./log-shipping.ts')
  requests.length = 0
  person = undefined
})
afterEach(() => {
  vi.useRealTimers()
})

test('ships warnings and errors masked, with the user and the launch', async () => {
  shipping.shipLogLine('main', 'info', 'nothing')
  shipping.shipLogLine('renderer:overlay', 'warning', 'slow for anna@mail.example.com')
  shipping.shipLogLine('main', 'warn', '')
  shipping.configurePostHogLogs(config())
  // Set after the first warning was logged, yet that record is expected to carry the user too:
  // attributes are read when the batch is built.
  person = 'user-1'
  shipping.shipLogLine('main', 'error', 'broken')
  await vi.advanceTimersByTimeAsync(10_000)

  const text = (stringValue: string) => ({ stringValue })
  // Milliseconds times 1,000,000. The result exceeds what a number holds exactly, hence a string.
  const time = { timeUnixNano: '1700000000000000000', observedTimeUnixNano: '1700000000000000000' }
  const tail = [
    { key: 'posthogDistinctId', value: text('user-1') },
    { key: 'sessionId', value: text('launch-1') },
  ]
  expect(requests).toHaveLength(1)
  expect(requests[0]).toMatchObject({
    url: 'https://analytics.test/i/v1/logs',
    headers: { 'Content-Type': 'application/json', Authorization: 'Bearer phc_1' },
  })
  expect(records()).toEqual([
    {
      ...time,
      severityNumber: 13,
      severityText: 'WARN',
      body: text('slow for [email-redacted]'),
      attributes: [{ key: 'jarn.source', value: text('renderer:overlay') }, ...tail],
    },
    {
      ...time,
      severityNumber: 17,
      severityText: 'ERROR',
      body: text('broken'),
      attributes: [{ key: 'jarn.source', value: text('main') }, ...tail],
    },
  ])
  const resource = requests[0]!.body.resourceLogs[0]!.resource.attributes
  expect(Object.fromEntries(resource.map(({ key, value }) => [key, value.stringValue]))).toEqual({
    'service.name': 'jarn-desktop',
    'service.version': '1.2.3',
    'os.type': 'darwin',
    surface: 'desktop',
    'session.id': 'launch-1',
    launch_id: 'launch-1',
  })
})

test('drops the oldest lines of a full buffer and reports the count', async () => {
  // The buffer holds 500 lines, so 0 and 1 are dropped. The failed batch takes the next 50, 2 to
  // 51, and 52 is the first to arrive.
  for (let i = 0; i < 502; i++) shipping.shipLogLine('main', 'error', `line ${i}`)
  // Replaces the fake for one call, so the failed request is not recorded.
  fetchImpl.mockRejectedValueOnce(new Error('offline'))
  shipping.configurePostHogLogs(config())
  await vi.advanceTimersByTimeAsync(0)
  // The first batch was lost, and the note with it.
  expect(texts()).toEqual(Array.from({ length: 450 }, (_, i) => `line ${i + 52}`))

  shipping.configurePostHogLogs(undefined)
  // Unlike a line logged before the first configuration, one logged after shipping was turned off
  // must not be sent later.
  shipping.shipLogLine('main', 'error', 'while off')
  shipping.configurePostHogLogs({ ...config(), token: '' })
  shipping.configurePostHogLogs(config())
  requests.length = 0
  shipping.shipLogLine('main', 'error', 'again')
  await shipping.flushPostHogLogs()
  expect(texts()).toEqual(['again'])
})

test('appends the note about dropped lines to the next batch', async () => {
  for (let i = 0; i < 501; i++) shipping.shipLogLine('main', 'warn', `line ${i}`)
  shipping.configurePostHogLogs(config())
  // No time has to pass: a full buffer is sent in successive batches without waiting for the
  // interval.
  await vi.advanceTimersByTimeAsync(0)
  expect(texts()[0]).toBe('line 1')
  expect(texts()[50]).toBe('[jarn-logs] 1 warn/error lines dropped (buffer full)')
  expect(texts()).toHaveLength(501)
})
