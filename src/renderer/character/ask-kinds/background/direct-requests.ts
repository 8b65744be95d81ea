/*
 * Matches asks about a repository against fixed sentence patterns and turns them into a kind of
 * request and a target. directRequest strips politeness, the background marker and closing riders,
 * takes the first pattern that fits and lets targetOf reject text that holds a second task.
 * reportRequest handles reports on a folder path separately, and hands a report with extra wishes
 * to an agent instead of refusing it.
 */
import { oneLine } from '../../../../shared/util/one-line.ts'
import { phrase } from '../../../../shared/util/phrase-pattern.ts'
import { NOT_GIT_SUBJECT } from '../repos/git-read.ts'
import { BACKGROUND_SUFFIX_RE, POLITE_RE } from './marker.ts'
import type { BackgroundProjectRequest, FixedRequestKind } from './request.ts'

const MAX_REQUEST_CHARS = 1000

const PATH_START = /\/|[a-z]:[\\/]/
const REPORT_RE = phrase`
  ^(?:give me|show me|prepare|generate) (?:a |the )?read[- ]only (?:git|repo|repository) report (?:for|in|on)\s
  (?:"(${PATH_START}[^"]*)"|\x27(${PATH_START}[^\x27]*)\x27|(${PATH_START}[^\s:]*))\s*(:[\s\S]*)?$`
const FIELD = phrase`current branch|uncommitted changes|recent commits`
const GIT_VERB = phrase`fetch|pull|edit|commit|write|push`
const PLAIN_REPORT_RE = phrase`
  ^(?::\s?${FIELD}(?:[, ]+(?:and )?${FIELD})*)?[.!?]?
  (?:\s?(?:do not|don't) ${GIT_VERB}(?:[, ]+(?:and |or )?${GIT_VERB})*[.!?]?)?$`

/** Reads a request for a git report of a folder. One that asks for more than the fixed report needs an agent. */
export function reportRequest(goal: string): Pick<BackgroundProjectRequest, 'kind' | 'target'> | null {
  // At most one of the three path groups is set. The bare form ends at a space or colon, so a path
  // with spaces needs quotes; `rest` starts at the colon, or is empty.
  const [, doubleQuoted, singleQuoted, bare, rest = ''] = REPORT_RE.exec(goal) ?? []
  const target = doubleQuoted ?? singleQuoted ?? bare
  return target
    ? { kind: PLAIN_REPORT_RE.test(oneLine(rest)) ? 'repo-briefing' : 'agent-task', target }
    : null
}

const REPO = phrase`(?:git )?(?:repo|repository|project)`
/** In each pattern, the first group that matched is the target. */
const REQUESTS: [FixedRequestKind, RegExp][] = [
  [
    'branches',
    phrase`^(?:how many branches (?:are (?:there )?)?|(?:list|show(?: me)?) (?:the |all )?(?:git )?branches )(?:in|of|for) (.+)$`,
  ],
  ['branches', phrase`^(?:how many|what|which) branches does (.+) have$`],
  [
    'repo-briefing',
    phrase`^(?:give me|prepare) a (?:git|repo|repository) (?:briefing|report|summary) (?:for|of|on) (.+)$`,
  ],
  ['install-dependencies', phrase`^install (?:the )?(?:dependencies|deps) (?:for|in|of) (.+)$`],
  [
    'build-project',
    phrase`^(?:build (?:the|my|our) (\S+) ${REPO}|build (?:the )?${REPO} (?:at )?(?!for |plan\b)(.+)|run the build (?:for|in|of) (.+))$`,
  ],
]

const READ_ONLY_RE = phrase`\.\s*(?:do not|don't) (?:execute|run) (?:any )?scripts or (?:change|edit) files[.!?]?$`
/**
 * Cuts ", and what is the last one updated" from "how many branches are in api, and what is the
 * last one updated", so that the target is "api" alone.
 */
const LATEST_BRANCH_RE = phrase`
  [?.,]? and (?:what(?: is|'s) )?(?:the )?(?:last|latest|most recent) (?:one|branch) (?:(?:that's|that is|has been) )?(?:been )?(?:touched|updated)$`
const QUOTED_RE = /^(["'`])[^\n]*\1$/
/**
 * "and" counts only before a listed verb: "api and deploy it" is compound, "salt and pepper" may
 * be a name.
 */
const COMPOUND_RE = phrase`
  [;\n?]|\.\s|&&|\bthen\b|\band (?:what|how|which|run|open|close|install|build|test|check|show|fix|write|delete|create|
  commit|push|deploy|review|summarize|find)\b`
const NAME_AT_PATH_RE = phrase`^[^/\\\n]+ at (?:(["\x27])(${PATH_START}.*)\1|(${PATH_START}.*))$`
/** Matches whole words only, so that a project such as "bank-api" is still a target. */
const NOT_A_REPO_RE = phrase`(?:^| )${NOT_GIT_SUBJECT}(?! ${REPO})(?: |$)`

function targetOf(said: string): string | null {
  // Must come before the compound test, because a quoted name may contain words such as "then".
  // The quotes stay on the target.
  if (QUOTED_RE.test(said)) return said
  if (COMPOUND_RE.test(said)) return null
  // "api at /code/api" gives "/code/api"; without such a path the text itself is the target.
  const [, , quotedPath, path] = NAME_AT_PATH_RE.exec(said) ?? []
  return quotedPath ?? path ?? said
}

/** Reads a request that a fixed command answers, such as the branches or the build of a project. */
export function directRequest(ask: string): BackgroundProjectRequest | null {
  if (ask.length > MAX_REQUEST_CHARS) return null
  const said = ask.trim()
  // The read-only sentence goes first, since it is matched at the very end along with its own
  // punctuation. Only then can the last mark and the background suffix be reached.
  const text = said
    .replace(READ_ONLY_RE, '')
    .replace(/[.!?]$/, '')
    .replace(POLITE_RE, '')
    .replace(BACKGROUND_SUFFIX_RE, '')
  const first = text.replace(LATEST_BRANCH_RE, '')
  const [kind, pattern] = REQUESTS.find(([, request]) => request.test(first)) ?? []
  // The two texts differ only when a question about the latest branch was cut off, and that fits
  // no kind but "branches".
  if (!kind || (first !== text && kind !== 'branches')) return null
  // Tested on `said`, because `text` has already lost the sentence. Installing or building could
  // break the ban on scripts and changes.
  if (READ_ONLY_RE.test(said) && (kind === 'build-project' || kind === 'install-dependencies')) return null
  // A pattern with several alternatives leaves the groups of the others undefined, so the first
  // filled group is the target.
  const target = targetOf(pattern!.exec(first)!.slice(1).find(Boolean)!.trim())
  if (!target || (kind === 'branches' && NOT_A_REPO_RE.test(target))) return null
  return { kind, target, ask }
}
