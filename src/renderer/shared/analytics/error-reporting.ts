import type { PageBreadcrumb, PageFailure } from '../../../shared/ipc/diagnostics.ts'
import { CAP_BAG, CAP_MESSAGE, MAX_DEPTH, scrubBag } from '../../../shared/redaction/scrub/scrub.ts'

const CAP_WHERE = 120
const BREADCRUMBS_MAX = 30
/** The levels of a report's data that are kept. */
const DATA_DEPTH = 3
/** A repeating failure is reported at most once in this time. */
const REPEAT_QUIET_MS = 10_000

export interface FailureContext {
  /** A short dotted name of the failure site. Reports are grouped by it. */
  where?: string
  level?: PageFailure['level']
  /** Short values: phases, counts, durations. */
  data?: Record<string, unknown>
}

let started = false
let enabled = false
let surfaceName = ''
let breadcrumbs: PageBreadcrumb[] = []
let last = { signature: '', at: 0 }

/** Starts error reporting in this page, when the main process has it on. Each page calls it first, and once. */
export function initSentryRenderer(surface: string): void {
  if (started) return
  started = true
  surfaceName = surface
  if (globalThis.window?.jarnSentry?.enabled !== true) return
  try {
    window.addEventListener('error', ({ error, message }) => sendUncaught(error ?? message))
    window.addEventListener('unhandledrejection', ({ reason }) => sendUncaught(reason))
    enabled = true
  } catch (error) {
    console.warn(
      `[jarn-sentry] renderer init FAILED on the '${surface}' surface — error reporting is OFF for this window:`,
      error,
    )
  }
}

/** Reports a failure: an error, or a message about an invalid state. Never throws. */
export function reportError(error: unknown, context: string | FailureContext): void {
  if (!enabled) return
  attempt(() => {
    const { where, level = 'error', data } = typeof context === 'string' ? { where: context } : context
    const place = String(where ?? 'unknown').slice(0, CAP_WHERE)
    send({ ...describe(error), where: place, level, data: slim(data) })
  })
}

/** Notes a step that may explain a later failure. */
export function addBreadcrumb(message: string, { where, level = 'info', data }: FailureContext = {}): void {
  if (enabled) attempt(() => leave({ message, level, data: slim({ ...data, where }) }))
}

const sendUncaught = (error: unknown) => attempt(() => send({ ...describe(error), level: 'error' }))

function describe(error: unknown): Pick<PageFailure, 'name' | 'message' | 'stack'> {
  if (error instanceof Error) {
    const { name, message, stack } = error
    return { name: name || 'Error', message, stack }
  }
  const message = String(error).slice(0, CAP_MESSAGE)
  const here = new Error('here')
  // A message has no stack, so it gets that of the failure site.
  const v8Error: ErrorConstructor & { captureStackTrace?(target: object, above: unknown): void } = Error
  v8Error.captureStackTrace?.(here, reportError)
  return { ...(typeof error !== 'string' && { name: 'Error' }), message, stack: here.stack }
}

const slim = (data: FailureContext['data']) => data && scrubBag(data, CAP_BAG, MAX_DEPTH - DATA_DEPTH + 1)

function send(failure: Omit<PageFailure, 'surface' | 'breadcrumbs'>): void {
  const { where, name, message, stack, level } = failure
  const signature = JSON.stringify([where, name, message, stack])
  if (signature === last.signature && Date.now() - last.at < REPEAT_QUIET_MS) return
  last = { signature, at: Date.now() }
  window.jarn.reportFailure({ ...failure, surface: surfaceName, breadcrumbs })
  leave({ message: name ? `${name}: ${message}` : message, level })
}

function leave(crumb: Omit<PageBreadcrumb, 'timestamp'>): void {
  breadcrumbs = [...breadcrumbs, { ...crumb, timestamp: Date.now() / 1000 }].slice(-BREADCRUMBS_MAX)
}

function attempt(work: () => void): void {
  try {
    work()
  } catch {
    // Reporting a failure must not cause another one.
  }
}
