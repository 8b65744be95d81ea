/*
 * Recognises a line that asks for the checks of one pull request, and words the JSON that answers
 * it. prChecksFor takes a github.com address or a gh command and gives the number, with the
 * repository if the line names one. prChecksText needs a repository in any case, for its heading.
 */
import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'
import { asObject, parseJson } from '../../../../shared/util/json.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { parseChecks } from '../../../projects/github/checks.ts'

const LINE_MAX = 200
const ROWS_MAX = 40
const NAME_MAX = 80
/**
 * The owner cannot start with a hyphen and the name cannot consist of dots alone.
 */
const REPO_RE = /^[a-z\d][\w-]*\/(?!\.+$)[\w.-]+$/i
const ADDRESS =
  /^(?:(?:gh pr )?checks )?(?:https?:\/\/)?github\.com\/([^/\s]+\/[^/\s]+)\/pull\/(\d{1,7})(?:[/?#]\S*)?$/i
const COMMAND =
  /^gh pr (checks|view) #?(\d{1,7})(?: (?:--repo|-R) (\S+))?( --json statusCheckRollup(?:,\w+)*)?(?: (?:--repo|-R) (\S+))?$/i

const WORDS = { pass: 'passed', fail: 'failed', pending: 'running', skipping: 'skipped' }

/** The pull request whose checks a line asks for. */
export function prChecksFor(given: string): { pr: string; repo?: string } | undefined {
  const line = oneLine(given)
  if (line.length > LINE_MAX) return undefined
  const [, addressRepo, addressNumber] = ADDRESS.exec(line) ?? []
  const [, verb, number, firstRepo, json, secondRepo] = COMMAND.exec(line) ?? []
  const [pr, repo] = [addressNumber ?? number, addressRepo ?? firstRepo ?? secondRepo]
  // A plain "gh pr view 42" asks for more than the checks, so view counts only with --json
  // statusCheckRollup. In "--repo --web" the option lands in the repository's place and is refused
  // here.
  if (!pr || (verb?.toLowerCase() === 'view' && !json) || (repo && !REPO_RE.test(repo))) return undefined
  return { pr, repo }
}

/** Undefined when the output is not JSON. */
export function prChecksText(json: string, pr: string, repo: string): string | undefined {
  const view = asObject(parseJson(json))
  if (!view) return undefined
  const checks = parseChecks(view.statusCheckRollup)
  if (checks.length === 0) return `${repo} PR #${pr}: no checks reported`
  // The tally covers all checks, though only the first 40 are listed below. Its words stand in the
  // order in which they first occur.
  const tally = [...Map.groupBy(checks, ({ bucket }) => WORDS[bucket])].map(
    ([word, { length }]) => `${length} ${word}`,
  )
  const lines = checks
    .slice(0, ROWS_MAX)
    .map(({ name, bucket }) => `${cutCharsSafe(name, NAME_MAX)}: ${WORDS[bucket]}`)
  return [`${repo} PR #${pr} checks: ${tally.join(', ')}`, ...lines].join('\n')
}
