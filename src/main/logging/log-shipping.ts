import type { LogAttribute, LogBatch, LogRecord } from '../../shared/backend/protocol/telemetry.ts'
import { redactText } from '../../shared/redaction/scrub/scrub.ts'

const LINE_CAP = 8192
const BUFFER_MAX = 500
const BATCH_MAX = 50
const FLUSH_EVERY_MS = 10_000
const POST_TIMEOUT_MS = 10_000
const SOURCE_LENGTH = 64

export interface LogShippingConfig {
  /** The bearer token of the logs endpoint; without it, nothing is shipped. */
  token: string
  apiHost: string
  serviceVersion: string
  osName: string
  launchId?: string
  /** The attributes of the person known now; empty while nobody is. */
  personAttributes: () => LogAttribute[]
  fetchImpl?: typeof fetch
}

const WARNING = { severityNumber: 13, severityText: 'WARN' }
const SEVERITIES = new Map([
  ['warn', WARNING],
  ['warning', WARNING],
  ['error', { severityNumber: 17, severityText: 'ERROR' }],
])

let config: LogShippingConfig | undefined
// Lines logged during start-up are buffered until the configuration arrives.
let disabled = false
let buffer: LogRecord[] = []
let dropped = 0
let timer: NodeJS.Timeout | undefined

const attribute = (key: string, value: string): LogAttribute => ({ key, value: { stringValue: value } })

function recordOf(severity: typeof WARNING, body: string, attributes: LogAttribute[]): LogRecord {
  const time = `${Date.now()}000000`
  return {
    timeUnixNano: time,
    observedTimeUnixNano: time,
    ...severity,
    body: { stringValue: body },
    attributes,
  }
}

/** Starts shipping to the analytics service. Without a token or a host, it stops and drops the buffer. */
export function configurePostHogLogs(settings: LogShippingConfig | undefined): void {
  clearInterval(timer)
  if (!settings?.token || !settings.apiHost) {
    config = undefined
    disabled = true
    buffer = []
    dropped = 0
    return
  }
  disabled = false
  config = { ...settings, apiHost: settings.apiHost.replace(/\/$/, '') }
  timer = setInterval(() => void flushPostHogLogs(), FLUSH_EVERY_MS).unref()
  if (buffer.length >= BATCH_MAX) void flushPostHogLogs()
}

/** Buffers the log's warnings and errors for the analytics service. */
export function shipLogLine(source: string, level: string, text: string): void {
  const severity = SEVERITIES.get(level)
  if (disabled || !severity) return
  try {
    const body = redactText(text, LINE_CAP)
    if (!body) return
    if (buffer.length >= BUFFER_MAX) {
      buffer.shift()
      dropped++
    }
    const from = attribute('jarn.source', redactText(source).slice(0, SOURCE_LENGTH))
    buffer.push(recordOf(severity, body, [from, ...(config?.personAttributes() ?? [])]))
    if (config && buffer.length >= BATCH_MAX) void flushPostHogLogs()
  } catch {
    // Ignored: reporting this failure would go through the log again.
  }
}

/** Sends the buffered lines. A batch that can't be delivered is dropped. */
export async function flushPostHogLogs(): Promise<void> {
  while (config && buffer.length > 0) {
    const batch = buffer.splice(0, BATCH_MAX)
    if (dropped > 0) {
      const text = `[jarn-logs] ${dropped} warn/error lines dropped (buffer full)`
      batch.push(recordOf(WARNING, text, [attribute('jarn.source', 'main')]))
      dropped = 0
    }
    const { apiHost, token, fetchImpl = fetch } = config
    try {
      const response = await fetchImpl(`${apiHost}/i/v1/logs`, {
        method: 'POST',
        headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${token}` },
        body: JSON.stringify(otlpRequest(config, batch)),
        signal: AbortSignal.timeout(POST_TIMEOUT_MS),
      })
      await response.body?.cancel()
    } catch {
      // As above.
    }
  }
}

export function otlpRequest(
  { serviceVersion, osName, launchId, personAttributes }: LogShippingConfig,
  records: readonly LogRecord[],
): LogBatch {
  const person = personAttributes()
  const launch = launchId ? [attribute('sessionId', launchId)] : []
  return {
    resourceLogs: [
      {
        resource: {
          attributes: [
            attribute('service.name', 'jarn-desktop'),
            attribute('service.version', serviceVersion),
            attribute('os.type', osName),
            attribute('surface', 'desktop'),
            ...(launchId ? [attribute('session.id', launchId), attribute('launch_id', launchId)] : []),
          ],
        },
        scopeLogs: [
          {
            scope: { name: 'jarn-desktop.logger' },
            logRecords: records.map((record) => {
              const known = record.attributes.some(({ key }) => key === 'posthogDistinctId')
              return { ...record, attributes: [...record.attributes, ...(known ? [] : person), ...launch] }
            }),
          },
        ],
      },
    ],
  }
}
