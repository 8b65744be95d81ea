import { redactText } from '../../shared/redaction/scrub/scrub.ts'
import type { ErrorEvent, ErrorLevel, StackFrame } from './error-event.ts'

const DATA_VALUE_CAP = 120
const DATA_MAX_KEYS = 20
const DATA_KEY_LENGTH = 48
const FRAMES_MAX = 50
const STACK_LINE_MAX = 1000

const INSTALLED_OR_BUILT_IN = /^node:|[\\/]node_modules[\\/]/

/** A stack frame in the analytics service's format. */
interface AnalyticsFrame
  extends Pick<StackFrame, 'filename' | 'abs_path' | 'function' | 'module' | 'lineno' | 'colno'> {
  platform: 'node:javascript'
  lang: 'javascript'
  in_app: boolean
}

interface AnalyticsExceptionItem {
  type: string
  value: string
  mechanism: { type: string; handled: boolean; synthetic: boolean }
  stacktrace?: { type: 'raw'; frames: AnalyticsFrame[] }
}

export interface AnalyticsException {
  exceptionList: AnalyticsExceptionItem[]
  level: ErrorLevel
  fingerprint?: string
  tags: Record<string, unknown>
}

/** The frames of an error's stack text, the oldest call first. */
export function parseStackText(stack: string | undefined): StackFrame[] {
  const frames: StackFrame[] = []
  for (const line of (stack ?? '').split('\n').slice(1, FRAMES_MAX + 1)) {
    if (line.length > STACK_LINE_MAX) continue
    const match = /^\s*at (?:async )?(?:(.+?) \()?(.+?):(\d+):(\d+)\)?\s*$/.exec(line)
    if (!match) continue
    const [, name = '<anonymous>', file = '', lineno, colno] = match
    frames.push({
      function: name,
      filename: file,
      abs_path: file,
      lineno: Number(lineno),
      colno: Number(colno),
      in_app: !INSTALLED_OR_BUILT_IN.test(file),
    })
  }
  return frames.reverse()
}

function toFrames(frames: unknown): AnalyticsFrame[] {
  if (!Array.isArray(frames)) return []
  return frames.slice(-FRAMES_MAX).map((frame: StackFrame) => {
    const kept: AnalyticsFrame = {
      platform: 'node:javascript',
      lang: 'javascript',
      in_app: frame.in_app !== false,
    }
    for (const key of ['filename', 'abs_path', 'function', 'module'] as const) {
      if (typeof frame[key] === 'string') kept[key] = frame[key]
    }
    for (const key of ['lineno', 'colno'] as const) {
      if (typeof frame[key] === 'number') kept[key] = frame[key]
    }
    return kept
  })
}

function exceptionListFromEvent(event: ErrorEvent): AnalyticsExceptionItem[] {
  const exceptions = event.exception?.values ?? []
  const message = event.message || event.logentry?.message
  if (exceptions.length === 0 && message) {
    return [{ type: 'Error', value: message, mechanism: { type: 'generic', handled: true, synthetic: true } }]
  }
  return exceptions
    .map(({ type = 'Error', value = '', mechanism, stacktrace }) => {
      const frames = toFrames(stacktrace?.frames)
      return {
        type,
        value,
        mechanism: {
          type: mechanism?.type ?? 'generic',
          handled: mechanism?.handled ?? true,
          synthetic: false,
        },
        ...(frames.length > 0 && { stacktrace: { type: 'raw' as const, frames } }),
      }
    })
    .reverse()
}

/** Converts a report's short values to analytics properties. Free text is left out. */
function dataPropsFromEvent({ extra = {} }: ErrorEvent): Record<string, unknown> {
  const kept: [string, unknown][] = []
  for (const [name, value] of Object.entries(extra)) {
    if (kept.length === DATA_MAX_KEYS) break
    const key = name.replace(/[^A-Za-z0-9_]/g, '_').slice(0, DATA_KEY_LENGTH)
    const clean = typeof value === 'string' ? redactText(value, DATA_VALUE_CAP) : value
    const small =
      typeof clean === 'string' ? /^\S+$/.test(clean) : typeof clean === 'boolean' || Number.isFinite(clean)
    if (key && small) kept.push([`jarn_data_${key}`, clean])
  }
  return Object.fromEntries(kept)
}

const LEVELS: ErrorLevel[] = ['fatal', 'error', 'warning', 'log', 'info', 'debug']

/** Converts a scrubbed event for analytics. Returns undefined when it describes no failure. */
export function analyticsExceptionOf(event: ErrorEvent): AnalyticsException | undefined {
  const exceptionList = exceptionListFromEvent(event)
  if (exceptionList.length === 0) return undefined
  const { fingerprint = [], tags = {} } = event
  const where = tags['jarn.where']
  const process = tags['event.process']
  return {
    exceptionList,
    level: LEVELS.find((level) => level === event.level) ?? 'error',
    ...(fingerprint.length > 0 &&
      !fingerprint.includes('{{ default }}') && { fingerprint: fingerprint.join(':') }),
    tags: {
      ...dataPropsFromEvent(event),
      ...(where !== undefined && { jarn_where: where }),
      ...(process !== undefined && { jarn_process: process }),
      ...(event.release && { release: event.release }),
      exception_source: 'sentry_parallel',
    },
  }
}
