/*
 * Turns the steps of a task into a short list of what was run and how it ended. Each step goes
 * through evidenceOf, which tries to read its output as a JSON record, then picks the process,
 * page or plain command form, or drops the step. The remaining key and item pairs go into a Map,
 * where a later result overwrites an earlier one with the same key, and the end of that list is
 * shown.
 */
import type { BackgroundTask, BackgroundTaskStep } from '../../../../shared/tasks/task.ts'
import { ellipsize } from '../../../../shared/util/cut-text.ts'
import { asObject, type JsonObject, parseJson, textOr } from '../../../../shared/util/json.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'

export interface TaskEvidenceItem {
  label: string
  detail: string
  warning: boolean
}

const SHOWN_ITEMS = 6
const LABEL_CHARS = 140
const RECORD_CHARS = 128_000
const FIRST_LINE_CHARS = 100
const TRIVIAL_RUN = /^(?:mkdir|cd|pwd|echo|printf)\b/
const COMMAND = /^(?:npm|pnpm|yarn|bun|git|npx|node|python|swift|cargo|go|supabase)\s/
const LEVELS = ['critical', 'high', 'moderate', 'low']
const NO_EXIT = 'No exit result recorded'

/**
 * An entry for the Map. The prefixes process:, browser: and command: keep equal texts of different
 * origin apart.
 */
type Keyed = [key: string, item: TaskEvidenceItem]

const clipped = (text: string) => ellipsize(oneLine(text.replace(/\s+/g, ' ')), LABEL_CHARS)

/**
 * Output over the limit is not parsed and counts as having no record: 200,000 characters give
 * null.
 */
const recordOf = ({ output }: BackgroundTaskStep): JsonObject | null =>
  output.length <= RECORD_CHARS ? asObject(parseJson(output)) : null

/** What a package audit found: "3 vulnerabilities (1 high, 2 low)". */
function auditLine(report: JsonObject | null): string | undefined {
  const found = asObject(asObject(report?.metadata)?.vulnerabilities)
  if (typeof found?.total !== 'number') return undefined
  // The order comes from LEVELS, not from the report, and levels at zero are left out.
  const levels = LEVELS.filter((level) => Number(found[level]) > 0).map((level) => `${found[level]} ${level}`)
  return `${found.total} vulnerabilities${levels.length > 0 ? ` (${levels.join(', ')})` : ''}`
}

/** Says in front of the exit code what the command printed, where that is short. */
function resultLine(output: string): string | undefined {
  const report = parseJson(output)
  // Output that parses as JSON is never quoted raw: without audit totals it gives no line.
  if (report !== undefined) return auditLine(asObject(report))
  const first = output.split('\n', 1)[0]!.trim()
  return first && first.length <= FIRST_LINE_CHARS && !/[{}]/.test(first) ? first : undefined
}

/** How a command ended, after what it printed. */
function endOf(exit: number | undefined, output: string, unknown: string): string {
  if (exit === undefined) return unknown
  const result = output && resultLine(output)
  return result ? `${result} · Exit ${exit}` : `Exit ${exit}`
}

function processItem(record: JsonObject, title: string): Keyed | undefined {
  if (TRIVIAL_RUN.test(title.trim())) return undefined
  const exit = typeof record.exitCode === 'number' ? record.exitCode : undefined
  const output = textOr(record.output, '').trim()
  const state = record.status === 'running' ? 'Started; no exit result recorded' : NO_EXIT
  // Runs without an id are matched by title, so a second "npm test" overwrites the first; runs
  // with different ids stay apart.
  return [
    `process:${textOr(record.id, '') || title}`,
    {
      label: clipped(title),
      detail: endOf(exit, output, state),
      warning: exit !== undefined && exit !== 0,
    },
  ]
}

function pageItem(address: string, failed: boolean): Keyed | undefined {
  const url = URL.parse(address)
  if (!url || !/^https?:$/.test(url.protocol)) return undefined
  return [
    `browser:${address}`,
    {
      label: clipped(url.host + (url.pathname === '/' ? '' : url.pathname)),
      detail: failed ? 'Browser request failed' : 'Page opened',
      warning: failed,
    },
  ]
}

function evidenceOf(step: BackgroundTaskStep): Keyed | undefined {
  const { command, status, exitCode } = step
  const failed = status === 'failed'
  const record = recordOf(step)
  if (record?.kind === 'process' && typeof record.title === 'string') return processItem(record, record.title)
  if (command === 'browser' && typeof record?.url === 'string') return pageItem(record.url, failed)
  // From here on the command must itself be a command line such as "npm install"; a bare tool name
  // like terminal fails the pattern.
  if (command === 'run_command' || !COMMAND.test(command)) return undefined
  // A null exit code means no known result, so only a failed status can raise the warning then.
  return [
    `command:${command}`,
    {
      label: clipped(command),
      detail: endOf(exitCode ?? undefined, step.output.trim(), NO_EXIT),
      warning: failed || (exitCode !== null && exitCode !== 0),
    },
  ]
}

/** What the task really ran, newest last. A repeated run replaces the earlier one in its place. */
export function backgroundTaskEvidence({ steps }: Pick<BackgroundTask, 'steps'>): TaskEvidenceItem[] {
  const items = new Map(steps.map(evidenceOf).filter((item) => item !== undefined))
  // Cutting after the merge keeps repeated runs from using up the six places.
  return [...items.values()].slice(-SHOWN_ITEMS)
}
