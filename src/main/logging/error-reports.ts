import { redactText } from '../../shared/redaction/scrub/scrub.ts'
import { type AnalyticsException, analyticsExceptionOf, parseStackText } from './analytics-exceptions.ts'
import { type ErrorEvent, type ErrorLevel, scrubEvent } from './error-event.ts'
import { createErrorService } from './error-service.ts'

const CAP_PLACE = 120

export interface ErrorReportingOptions {
  /** The error-reporting service's address; empty leaves reporting to analytics alone. */
  dsn: string
  version: string
  packaged: boolean
  /** Facts that go with each report, such as { os: { name: 'darwin', version: '15.1' } }. */
  contexts: Record<string, Record<string, unknown>>
  captureExceptionEvent: (exception: AnalyticsException) => void
  fetchImpl?: typeof fetch
}

export interface ErrorContext {
  /** A short dotted name of the failure site ("updater.error"). Reports are grouped by it. */
  where?: string
  level?: ErrorLevel
  /** Short values: phases, counts, versions. */
  data?: Record<string, unknown>
  handled?: boolean
}

let options: ErrorReportingOptions | undefined
let send: ReturnType<typeof createErrorService> | undefined
let initError: unknown
let listening = false

const environment = (packaged: boolean) => (packaged ? 'production' : 'development')

export function initSentryMain(settings: ErrorReportingOptions): void {
  options = settings
  if (settings.dsn) {
    try {
      const { dsn, version, fetchImpl } = settings
      send = createErrorService({ dsn, client: { name: 'jarn-desktop', version }, fetchImpl })
    } catch (error) {
      initError = error
      console.error(`[jarn-sentry] error reporting did not start: ${error}`)
    }
  }
  installPostHogCrashListeners()
}

export function sentryEnabled(): boolean {
  return send !== undefined
}

export function describeSentryRuntime(): string {
  if (!options) return 'sentry runtime NOT INITIALISED — initSentryMain() never ran (should be impossible)'
  if (send) {
    const { version, packaged } = options
    return `sentry runtime STARTED — reporting is live for jarn-desktop@${version} (${environment(packaged)})`
  }
  return initError
    ? `sentry runtime FAILED TO START — a DSN resolved but the SDK did not load, so error reporting is OFF and every crash from here on is DISCARDED: ${initError}`
    : 'sentry runtime OFF — no DSN resolved, nothing was loaded (expected on a build that ships without one)'
}

/** Reports one failure: to the error-reporting service when it runs, and to analytics. Never throws. */
export function reportError(error: unknown, context: string | ErrorContext): void {
  const details = typeof context === 'string' ? { where: context } : context
  if (send) sendEvent(() => serviceEventOf(error, { ...details, where: details.where || 'unknown' }))
  else capturePostHogException(error, details)
}

/** Reports a failure to analytics alone. */
export function capturePostHogException(error: unknown, context: ErrorContext): void {
  try {
    capturePostHogExceptionFromEvent(scrubEvent(eventOf(error, context)))
  } catch {
    // Reporting a failure must not cause another one.
  }
}

export function capturePostHogExceptionFromEvent(event: ErrorEvent): void {
  try {
    const exception = analyticsExceptionOf(event)
    if (exception) options?.captureExceptionEvent(exception)
  } catch {
    // As above.
  }
}

/** Forwards an error that a page caught. Pages know neither the service's address nor the release. */
export function reportPageEvent(event: ErrorEvent, pageAddress: string): void {
  const process = rendererName(pageAddress) ?? 'renderer'
  sendEvent(() => ({ ...event, tags: { ...event.tags, 'event.process': process } }))
}

const PAGE_NAMES = new Map([
  ['index.html', 'character'],
  ['overlay.html', 'overlay'],
  ['island.html', 'notch'],
  ['onboarding.html', 'onboarding'],
  ['sketch.html', 'sketch'],
  ['update.html', 'update'],
])

/** The name of the surface that a page of this address draws. */
export function rendererName(pageAddress: string): string | undefined {
  return PAGE_NAMES.get(/[^/]*$/.exec(pageAddress.replace(/[?#].*$/s, ''))![0])
}

export function installPostHogCrashListeners(): void {
  if (listening) return
  listening = true
  const capture = (error: unknown, level: ErrorLevel) => {
    if (send) sendEvent(() => serviceEventOf(error, { level, handled: false }))
    else capturePostHogException(error, { level, handled: false })
  }
  process.on('uncaughtException', (error) => capture(error, 'fatal'))
  process.on('unhandledRejection', (reason) => capture(reason, 'error'))
}

function eventOf(error: unknown, { where, level = 'error', data, handled = true }: ErrorContext): ErrorEvent {
  const place = where && redactText(where, CAP_PLACE)
  const event: ErrorEvent = { level, extra: data }
  if (place) {
    event.tags = { 'jarn.where': place }
    event.fingerprint = ['jarn', place]
  }
  if (!(error instanceof Error)) return { ...event, message: String(error) }
  const { name, message, stack } = error
  const exception = {
    type: name || 'Error',
    value: message,
    mechanism: { type: 'generic', handled },
    stacktrace: { frames: parseStackText(stack) },
  }
  return { ...event, exception: { values: [exception] } }
}

/** Only a string is sent as a message. Any other thrown value is an exception, even without a stack. */
function serviceEventOf(error: unknown, context: ErrorContext): ErrorEvent {
  if (typeof error === 'string' || error instanceof Error) return eventOf(error, context)
  return eventOf(Object.assign(new Error(String(error)), { stack: undefined }), context)
}

function sendEvent(build: () => ErrorEvent): void {
  try {
    if (!send || !options) return
    const event = build()
    const sent = scrubEvent({
      platform: 'node',
      ...event,
      tags: { 'event.process': 'main', ...event.tags },
      contexts: { ...options.contexts, ...event.contexts },
      release: `jarn-desktop@${options.version}`,
      environment: environment(options.packaged),
    })
    capturePostHogExceptionFromEvent(sent)
    send(sent).catch(() => {})
  } catch {
    // As above.
  }
}
