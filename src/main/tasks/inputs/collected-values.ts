import { isFinished } from '../../../shared/tasks/states.ts'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import type { CollectedValues } from '../manager/deps.ts'

/** The line on which a worker reports a value that it was told to collect. Models also write it as Markdown. */
const VALUE_LINE =
  /^[ \t]*(?:(?:[-*>]|\d{1,3}[.)])[ \t]+)*([`*_]*)JARN_VALUE[ \t]+([A-Za-z_]\w{0,99})[ \t]*=[ \t]*(.*?)[ \t]*\1[ \t]*$/gm
const QUOTED = /^(['"])(.*)\1$/s
const VALUE_CHARS = 10_000
/** Shorter ones occur in ordinary text. */
const SCRUBBED_CHARS = 4
const PLACEHOLDER = /^(?:none|n\/a|\[redacted\])?$/i
/** What a model writes when it has no value, or has only seen it masked. */
const NO_VALUE = /\[redacted|(?:^|\s)none(?=$|[\s.,;(])/i

const longestFirst = (values: readonly string[]) => [...values].sort((a, b) => b.length - a.length)

const replaceAny = (text: string, values: readonly string[], replacement: string): string =>
  longestFirst(values).reduce(
    (masked, value) => (value.length >= SCRUBBED_CHARS ? masked.replaceAll(value, replacement) : masked),
    text,
  )

/** The value as commands, addresses and stored texts may hold it. */
function formsOf(value: string): string[] {
  const bytes = Buffer.from(value)
  const forms = [
    value,
    JSON.stringify(value).slice(1, -1),
    encodeURIComponent(value),
    ...(['base64', 'base64url', 'hex'] as const).map((encoding) => bytes.toString(encoding)),
  ]
  return [...new Set(forms)]
}

interface TakenValues {
  text: string
  /** The first value of each wanted name. */
  values: Record<string, string>
  /** Every value, also one that was not wanted. */
  secrets: string[]
}

/** Takes the value lines out of a worker's answer. */
function takeSetupValues(answer: string, names: readonly string[]): TakenValues {
  const values: Record<string, string> = {}
  const secrets: string[] = []
  const rest = answer.replace(VALUE_LINE, (_line, _mark, name: string, given: string) => {
    const value = QUOTED.exec(given)?.[2] ?? given
    if (PLACEHOLDER.test(value)) return ''
    secrets.push(value)
    if (names.includes(name) && value.length <= VALUE_CHARS && !NO_VALUE.test(value)) values[name] ??= value
    return ''
  })
  const text = replaceAny(rest, secrets, '[collected]')
  return { text: text.replace(/\n{3,}/g, '\n\n').trim(), values, secrets }
}

/** What the application finds and orders tasks by. A short value may occur in it. */
const OWN_FIELD = /^(?:id|kind|status)$|(?:Id|At|Path)$/

/** Replaces the values in every text of the record that may come from the worker. */
function scrubValuesDeep(node: object, values: readonly string[]): void {
  const fields = node as Record<string, unknown>
  for (const [key, member] of Object.entries(fields)) {
    if (OWN_FIELD.test(key)) continue
    if (typeof member === 'string') fields[key] = replaceAny(member, values, '[redacted]')
    else if (typeof member === 'object' && member !== null) scrubValuesDeep(member, values)
  }
}

/** Hands collected values to the setup step that waits for them, and keeps them off the disk. */
export function createCollectedValues(): CollectedValues {
  const sinks = new Map<string, Parameters<CollectedValues['expect']>[1]>()
  const collected = new Map<string, string[]>()

  return {
    expect: (taskId, wanted) => void sinks.set(taskId, wanted),

    /** Also when nobody waits any more: a restart has lost the setup step, and the answer must not keep the value. */
    take(taskId, answer) {
      const sink = sinks.get(taskId)
      const { text, values, secrets } = takeSetupValues(answer, sink?.names ?? [])
      if (secrets.length > 0) collected.set(taskId, [...(collected.get(taskId) ?? []), ...secrets])
      if (Object.keys(values).length > 0) sink?.take(values)
      return text
    },

    purgeCollectedValues(task: BackgroundTask) {
      const { id, status } = task
      // A failed task can be tried again, and one that has asked the user goes on.
      const isOver = Boolean(task.dismissedAt) || (isFinished(task) && status !== 'failed')
      const wasExpected = isOver && task.collectsValues === true
      if (wasExpected) {
        sinks.delete(id)
        delete task.collectsValues
        // A command may have printed a value that the worker did not report.
        for (const step of task.steps) step.output = ''
      }
      const secrets = collected.get(id)
      if (secrets) scrubValuesDeep(task, secrets.flatMap(formsOf))
      collected.delete(id)
      // What the worker has read may hold a value that it did not report.
      return wasExpected || secrets !== undefined
    },
  }
}
