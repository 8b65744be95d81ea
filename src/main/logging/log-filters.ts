/** How long the repeats of a periodic line are counted instead of written. */
export const REPEAT_WINDOW_MS = 10 * 60_000
const REPEAT_KEYS_MAX = 200
const QUOTED_LENGTH = 120

/** Deprecation warnings from the runtime and libraries, which this project can't fix. */
const DROPPED_DEPRECATIONS = new Set(['DEP0040', 'DEP0169'])
const RUNTIME_REJECTION_BOILERPLATE =
  /This error originated either by throwing inside of an async function without a catch block|^\(node:\d+\) (?:UnhandledPromiseRejectionWarning|PromiseRejectionHandledWarning)|^\(Use `\S+ --trace-warnings \.\.\.` to show where the warning was created\)/

/** Returns a function that gives a line's level, or undefined to drop it. */
export function createLevelFilter(): (level: string, message: string) => string | undefined {
  const seenDeprecations = new Set(DROPPED_DEPRECATIONS)
  return (level, message) => {
    const deprecation = /\[(DEP\d{4})\] DeprecationWarning/.exec(message)?.[1]
    if (deprecation) {
      if (seenDeprecations.has(deprecation)) return undefined
      seenDeprecations.add(deprecation)
      return 'info'
    }
    return RUNTIME_REJECTION_BOILERPLATE.test(message) ? undefined : level
  }
}

/** Whether a line comes from a poll or heartbeat, whose repeats are only counted. */
function isPeriodicLine(text: string): boolean {
  return /^\[jarn-(?:a11y|audio|focus-watch|frontmost|helper|latency|mic|tabs|termwatch|windows)\] /.test(
    text,
  )
}

export interface LogLine {
  source: string
  level: string
  text: string
}

interface Repeated extends LogLine {
  since: number
  count: number
}

/** Passes a periodic line once in each window, then reports how often it repeated. */
export class RepeatGate {
  /** In the order in which they were first seen. */
  readonly #seen = new Map<string, Repeated>()

  /** Returns the lines to write for this one. */
  pass(line: LogLine, now: number): LogLine[] {
    const lines = this.#expired(now)
    if (!isPeriodicLine(line.text)) return [...lines, line]
    const key = `${line.source}|${line.level}|${line.text}`
    const repeated = this.#seen.get(key)
    if (repeated) {
      repeated.count++
      return lines
    }
    if (this.#seen.size >= REPEAT_KEYS_MAX) this.#seen.delete(this.#seen.keys().next().value!)
    this.#seen.set(key, { ...line, since: now, count: 0 })
    return [...lines, line]
  }

  #expired(now: number): LogLine[] {
    const notes: LogLine[] = []
    for (const [key, { source, level, text, since, count }] of this.#seen) {
      if (now - since < REPEAT_WINDOW_MS) break
      this.#seen.delete(key)
      if (count === 0) continue
      const minutes = Math.round(REPEAT_WINDOW_MS / 60_000)
      const note = `[jarn-logger] "${text.slice(0, QUOTED_LENGTH)}" repeated ${count} more time(s) in ${minutes} min`
      notes.push({ source, level, text: note })
    }
    return notes
  }
}
