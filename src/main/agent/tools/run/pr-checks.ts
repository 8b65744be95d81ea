import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { asObject, type JsonObject, parseJson } from '../../../../shared/util/json.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { objectsOf } from '../../../../shared/util/present.ts'

const LINE_MAX = 200
const ROWS_MAX = 40
const NAME_MAX = 80
const REPO_RE = /^[a-z\d][\w-]*\/(?!\.+$)[\w.-]+$/i
const ADDRESS =
  /^(?:(?:gh pr )?checks )?(?:https?:\/\/)?github\.com\/([^/\s]+\/[^/\s]+)\/pull\/(\d{1,7})(?:[/?#]\S*)?$/i
const COMMAND =
  /^gh pr (checks|view) #?(\d{1,7})(?: (?:--repo|-R) (\S+))?( --json statusCheckRollup(?:,\w+)*)?(?: (?:--repo|-R) (\S+))?$/i

const WORDS: readonly [RegExp, string][] = [
  [/^SUCCESS$/, 'passed'],
  [/^(?:PENDING|EXPECTED|QUEUED|IN_PROGRESS)$/, 'running'],
  [/^(?:FAILURE|ERROR|TIMED_OUT|STARTUP_FAILURE|ACTION_REQUIRED)$/, 'failed'],
]

/** The pull request whose checks a line asks for. */
export function prChecksFor(given: string): { pr: string; repo?: string } | undefined {
  const line = oneLine(given)
  if (line.length > LINE_MAX) return undefined
  const [, addressRepo, addressNumber] = ADDRESS.exec(line) ?? []
  const [, verb, number, firstRepo, json, secondRepo] = COMMAND.exec(line) ?? []
  const [pr, repo] = [addressNumber ?? number, addressRepo ?? firstRepo ?? secondRepo]
  if (!pr || (verb?.toLowerCase() === 'view' && !json) || (repo && !REPO_RE.test(repo))) return undefined
  return { pr, repo }
}

function wordOf({ conclusion, state, status }: JsonObject): string {
  const result = (trimmedText(conclusion) || trimmedText(state)).toUpperCase()
  if (!result) return trimmedText(status).toUpperCase() === 'COMPLETED' ? 'unknown' : 'running'
  return WORDS.find(([pattern]) => pattern.test(result))?.[1] ?? result.toLowerCase()
}

/** Undefined when the output is not JSON. */
export function prChecksText(json: string, pr: string, repo: string): string | undefined {
  const view = asObject(parseJson(json))
  if (!view) return undefined
  const rows = objectsOf(view.statusCheckRollup)
  if (rows.length === 0) return `${repo} PR #${pr}: no checks reported`
  const tally = [...Map.groupBy(rows, wordOf)].map(([word, { length }]) => `${length} ${word}`)
  const lines = rows
    .slice(0, ROWS_MAX)
    .map((row) => `${trimmedText(row.name || row.context, NAME_MAX) || 'check'}: ${wordOf(row)}`)
  return [`${repo} PR #${pr} checks: ${tally.join(', ')}`, ...lines].join('\n')
}
