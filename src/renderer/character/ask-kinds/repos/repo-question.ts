/*
 * Answers yes or no to whether an ask is a question about pull requests, checks, commits or
 * branches. The ask must first have the form of a question or a request to look something up, and
 * must not be a how-to or about planning the day. After that one topic rule is enough, and the
 * rules for ambiguous words demand a second sign of code beside them.
 */
import { stripRequestWords } from '../../../../shared/asks/lead-ins.ts'
import { hasVerbHead } from '../../../../shared/asks/verbs.ts'
import { isPlanDayAsk } from '../../../../shared/daily/plan/plan-day-ask.ts'
import { phrase } from '../../../../shared/util/phrase-pattern.ts'
import { isCommitQuestion } from './git-read.ts'
import { slugIn } from './project-token.ts'
import { PR_WORD, READY_RE } from './pull-request-read.ts'

const MAX_ASK_CHARS = 400

const BARE_OPEN_LIST_RE = /^open (?:prs|pull requests)$/i
const READ_HEAD_RE = /^(?:check|look|see|show|list|tell|do (?:i|we))\b/i
const QUESTION_RE = phrase`
  ^(?:what(?:'s)?|which|who|when|where|why|how(?:'s)?|is|are|was|were|did|do|does|has|have|can|am|any|my|our|status|prs?|pull requests?)\b`
const HOW_TO_RE = phrase`\b(?:how (?:do|can|would|should) (?:i|we|you)|how to|explain|difference between)\b|^what(?:'s| is) an? `
const OTHER_PROJECT_RE = phrase`\b(?:linux kernel|open[ -]source projects|popular repos\w*|trending)\b`

const STRONG_PR_RE = /\bpull requests?\b|\bpr ?#?\d|\b(?:open|draft|my|our) prs\b/i
const HASH_NUMBER_RE = /(?:^|\s)#\d/
const REPO_WORD_RE = /\b(?:repo|repository|github|issues|commits?|prs?|branch(?:es)?)\b/i
const PR_CODE_RE = /\b(?:merged?|review\w*|repo|github|branch|checks|ci|open|approved|conflicts?|status)\b/i
const READY_PRONOUN_RE = /\b(?:it|that|this)(?: one)? (?:ready|good|safe) to merge\b/i
const MERGE_RE = /\bmerged?\b/i
const MERGE_CONTEXT_RE = /\b(?:prs?|branch|main|master|fix|repo|conflicts?)\b/i
/**
 * Three patterns must hold together, but one word may serve two of them: "is ci green" passes, as
 * "ci" is also a scope, while "are the tests green" needs something like "on main".
 */
const CI_RE = /\b(?:ci|build|checks|pipeline|tests|github actions)\b/i
const CI_STATE_RE = /\b(?:green|red|pass(?:ing|ed)?|fail(?:ing|ed)?|broken|running|status)\b/i
const CI_SCOPE_RE = /\b(?:ci|main|master|prs?|branch|repo|github)\b/i
const REVIEW_RE = /\b(?:review(?:s|ed|ers?|ing)?|approved?|comments?)\b/i
const POINTED_PR_RE = phrase`${HASH_NUMBER_RE}|\b(?:my|the|this|that) ${PR_WORD}`
const BRANCH_RE = /\bbranch(?:es)?\b/i
const BRANCH_SCOPE_RE =
  /\b(?:git|repo|repository|main|master|origin|remote|stale|am i on|(?:my|our) branch(?:es)?)\b/i

/** Whether an ask is a question about the state of the user's code: pull requests, checks, commits or branches. */
export function isRepoQuestion(ask: string): boolean {
  // An ask over the limit becomes an empty body, which none of the topic patterns match, so the
  // answer is false.
  const body = ask.length <= MAX_ASK_CHARS ? stripRequestWords(ask) : ''
  if (BARE_OPEN_LIST_RE.test(body)) return true
  const has = (...patterns: RegExp[]) => patterns.every((pattern) => pattern.test(body))
  // Reading words such as "show" are tested before the verb check, so they count even where they
  // are verbs. The question mark is sought in the raw ask, not in the stripped body.
  const asks = has(READ_HEAD_RE) || (!hasVerbHead(body) && (has(QUESTION_RE) || ask.trimEnd().endsWith('?')))
  if (!asks || has(HOW_TO_RE) || has(OTHER_PROJECT_RE) || isPlanDayAsk(body)) return false

  // Words like "input/output" also have the shape of a repository, hence the extra word.
  const slug = slugIn(body) !== undefined && has(REPO_WORD_RE)
  const pointsAtCode = slug || has(HASH_NUMBER_RE)
  return (
    has(STRONG_PR_RE) ||
    (has(PR_WORD) && (slug || has(PR_CODE_RE))) ||
    (has(READY_RE) && (pointsAtCode || has(PR_WORD) || has(BRANCH_RE) || has(READY_PRONOUN_RE))) ||
    (has(MERGE_RE) && (pointsAtCode || has(MERGE_CONTEXT_RE))) ||
    has(CI_RE, CI_STATE_RE, CI_SCOPE_RE) ||
    has(REVIEW_RE, POINTED_PR_RE) ||
    isCommitQuestion(body) ||
    (has(BRANCH_RE) && (slug || has(BRANCH_SCOPE_RE)))
  )
}
