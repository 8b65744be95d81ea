import { isPageAddress } from '../../platform/page-scheme.ts'
import {
  CAP_BAG,
  CAP_MESSAGE,
  isToken,
  redactKey,
  redactText,
  scrubBag,
} from '../../shared/redaction/scrub/scrub.ts'

const CAP_TAG = 200
const CAP_FRAME = 256
const CAP_USER = 64
const BREADCRUMBS_MAX = 30
const CONTEXT_LINES_MAX = 10
const ALLOWED_CONTEXTS = ['app', 'browser', 'chrome', 'device', 'electron', 'node', 'os', 'runtime']
/** Automatic breadcrumbs from pages that reveal nothing that the user wrote or read. */
const ALLOWED_BREADCRUMB_CATEGORIES = new Set([
  'electron',
  'fetch',
  'http',
  'navigation',
  'sentry.event',
  'xhr',
])

export type ErrorLevel = 'fatal' | 'error' | 'warning' | 'log' | 'info' | 'debug'

export interface StackFrame {
  filename?: string
  abs_path?: string
  function?: string
  module?: string
  platform?: string
  lineno?: number
  colno?: number
  in_app?: boolean
  context_line?: string
  pre_context?: unknown[]
  post_context?: unknown[]
}

interface EventException {
  type?: string
  value?: string
  mechanism?: { type?: string; handled?: boolean; data?: Record<string, unknown> }
  stacktrace?: { frames?: StackFrame[] }
}

interface Breadcrumb {
  type?: string
  category?: string
  level?: string
  timestamp?: number
  message?: string
  data?: Record<string, unknown>
}

/** An event in the error-reporting service's format. */
export interface ErrorEvent {
  level?: ErrorLevel
  release?: string
  environment?: string
  platform?: string
  message?: string
  logentry?: { message?: string; params?: unknown }
  exception?: { values?: EventException[] }
  transaction?: string
  fingerprint?: string[]
  tags?: Record<string, unknown>
  extra?: Record<string, unknown>
  contexts?: Record<string, Record<string, unknown> | undefined>
  breadcrumbs?: Breadcrumb[]
  user?: { id?: unknown }
  request?: unknown
  server_name?: unknown
  threads?: unknown
}

function scrubUrl(url: unknown): string | undefined {
  if (typeof url !== 'string' || !URL.canParse(url)) return undefined
  const { protocol, host, pathname } = new URL(url)
  if (protocol === 'file:' || isPageAddress(url)) return pathname.slice(pathname.lastIndexOf('/') + 1)
  return /^https?:$/.test(protocol) ? redactText(`${protocol}//${host}${pathname}`, CAP_TAG) : undefined
}

export function scrubBreadcrumb(crumb: Breadcrumb | undefined): Breadcrumb | undefined {
  if (!crumb || !ALLOWED_BREADCRUMB_CATEGORIES.has(crumb.category ?? '')) return undefined
  const data = scrubBag(crumb.data, CAP_BAG)
  for (const key of ['url', 'from', 'to']) {
    if (!crumb.data || !(key in crumb.data)) continue
    const url = scrubUrl(crumb.data[key])
    if (url) data[key] = url
    else delete data[key]
  }
  const { type, category, level, timestamp, message } = crumb
  return {
    type,
    category,
    level,
    timestamp,
    ...(typeof message === 'string' && { message: redactText(message, CAP_TAG) }),
    ...(Object.keys(data).length > 0 && { data }),
  }
}

function scrubFrame(frame: StackFrame): StackFrame {
  const clean: StackFrame = {}
  for (const key of ['filename', 'abs_path', 'function', 'module', 'platform', 'context_line'] as const) {
    if (typeof frame[key] === 'string') clean[key] = redactText(frame[key], CAP_FRAME)
  }
  for (const key of ['lineno', 'colno'] as const) {
    if (Number.isFinite(frame[key])) clean[key] = frame[key]
  }
  if (typeof frame.in_app === 'boolean') clean.in_app = frame.in_app
  for (const key of ['pre_context', 'post_context'] as const) {
    if (!Array.isArray(frame[key])) continue
    clean[key] = frame[key]
      .slice(0, CONTEXT_LINES_MAX)
      .map((line) => (typeof line === 'string' ? redactText(line, CAP_FRAME) : ''))
  }
  return clean
}

function scrubException(exception: EventException): void {
  if (exception.type) exception.type = redactText(exception.type, CAP_TAG)
  if (exception.value) exception.value = redactText(exception.value, CAP_MESSAGE)
  if (exception.mechanism?.data) exception.mechanism.data = scrubBag(exception.mechanism.data, CAP_BAG)
  if (exception.stacktrace?.frames) {
    exception.stacktrace.frames = exception.stacktrace.frames.map(scrubFrame)
  }
}

function scrubTags(tags: Record<string, unknown>): Record<string, string> {
  const kept = Object.entries(tags)
    .filter(([, value]) => value !== undefined && value !== null)
    .map(([name, value]) => [redactKey(name), redactText(String(value), CAP_TAG)] as const)
    .filter(([, value]) => isToken(value))
  return Object.fromEntries(kept)
}

function scrubContexts(
  contexts: NonNullable<ErrorEvent['contexts']>,
): Record<string, Record<string, unknown>> {
  const kept: Record<string, Record<string, unknown>> = {}
  for (const name of ALLOWED_CONTEXTS) {
    const facts = scrubBag(contexts[name], CAP_TAG, 0, false)
    if (Object.keys(facts).length > 0) kept[name] = facts
  }
  delete kept.device?.name
  return kept
}

/** Leaves in the event only what is needed to find the fault, masked and bounded. */
export function scrubEvent(event: ErrorEvent): ErrorEvent {
  delete event.request
  delete event.server_name
  delete event.threads
  if (typeof event.user?.id === 'string') event.user = { id: redactText(event.user.id, CAP_USER) }
  else delete event.user
  if (event.extra) event.extra = scrubBag(event.extra, CAP_BAG)
  if (event.tags) event.tags = scrubTags(event.tags)
  if (event.contexts) event.contexts = scrubContexts(event.contexts)
  if (event.message) event.message = redactText(event.message, CAP_MESSAGE)
  if (event.logentry) {
    if (event.logentry.message) event.logentry.message = redactText(event.logentry.message, CAP_MESSAGE)
    delete event.logentry.params
  }
  if (event.transaction) event.transaction = redactText(event.transaction, CAP_TAG)
  event.fingerprint = event.fingerprint?.map((part) => redactText(String(part), CAP_TAG))
  event.exception?.values?.forEach(scrubException)
  event.breadcrumbs = event.breadcrumbs
    ?.map(scrubBreadcrumb)
    .filter((crumb) => crumb !== undefined)
    .slice(-BREADCRUMBS_MAX)
  return event
}
