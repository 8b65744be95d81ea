/*
 * Turns a question about a local repository into its kind, project and branch, or null.
 * `classifyGitReadAsk` picks the kind first, refuses writes and other subjects, and then looks for
 * a project name; without one, the text itself must point to git. `commitQuestionGitText` serves
 * looser questions about commits by offering rewritten texts to that same classifier until one
 * passes.
 */
import { stripRequestWords } from '../../../../shared/asks/lead-ins.ts'
import { splitAtSentenceMarks } from '../../../../shared/asks/offer-task.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { phrase } from '../../../../shared/util/phrase-pattern.ts'
import { trimEndChars } from '../../../../shared/util/trim-chars.ts'
import { firstProject, NAME, projectToken, slugIn } from './project-token.ts'

export interface GitReadAsk {
  kind: 'worktrees' | 'sync' | 'status' | 'commits' | 'branches'
  project: string
  remote: boolean
  /** The branch whose commits are asked for. */
  ref?: string
  /** The ask does not say outright that it is about a repository. */
  weak: boolean
}

const MAX_ASK_CHARS = 300

const REPO = phrase`repo|repository|project`
const STATE_FORM_RE = phrase`\b(?:is|are) (?:the )?(${NAME})(?: ${REPO})? (?:ahead|behind|clean|dirty|up to date|in sync|even)\b`
const POSSESSIVE_FORM_RE = phrase`
  (?<![\w.-])(${NAME})(?:'s)? (?:(?:git )?${REPO} )?(?:git )?(?:(?:active|recent|latest|local|remote) )?
  (?:branches|commits|worktrees|status|uncommitted)\b`
/**
 * The name sits in a lookahead, so it isn't consumed and may itself be the next preposition. In
 * "list what i committed on in payments", "on" is followed by the common word "in", and the search
 * then still finds "in payments". A name right before "branch" is left out, as it isn't a project.
 */
const PLACE_FORM_RE = phrase`\b(?:in|on|of|for|from|inside|at) (?=(?:the |my )?(${NAME})(?![\w./-]| branch\b))`
const NAMED_REPO_RE = phrase`\b(?:the|my|our) (${NAME}) (?:repo|repository)\b`

/**
 * An empty result moves on to the next form. In "what branches does the api repo have on origin"
 * the possessive form finds "what" and the place form "origin", both common words, and the last
 * form finds "api".
 */
function extractGitProject(text: string): string {
  return (
    projectToken(STATE_FORM_RE.exec(text)?.[1]) ||
    projectToken(POSSESSIVE_FORM_RE.exec(text)?.[1]) ||
    firstProject(text, PLACE_FORM_RE) ||
    firstProject(text, NAMED_REPO_RE)
  )
}

const WRITE_RE = phrase`
  (?:^|\b(?:and|then) )(?:git )?(?:commit|push|pull|merge|rebase|create|make|delete|remove|rename|check\s?out|switch|reset|
  revert|stash|squash|cherry-pick|prune|clean up|discard|undo|amend)\b`
/** Subjects in which "branch" or "commit" has its everyday meaning. */
export const NOT_GIT_SUBJECT = phrase`bank|trees?|government|military|science|mathematics|philosophy|crimes?|near me`
const OTHER_RE = phrase`
  \b(?:how (?:do|to|can)|what (?:is|are) (?:an? |git )(?!status)|(?:what|how) does git \S+ (?:do|mean|work)|explain|prs?|
  pull requests?|${NOT_GIT_SUBJECT})\b`
/**
 * The first match wins: "unpushed commits" is `sync`, because that entry stands before `commits`.
 */
const KIND_PATTERNS: [GitReadAsk['kind'], RegExp][] = [
  ['worktrees', /\bworktrees?\b/i],
  ['sync', phrase`\b(?:is|are|am i) .*\b(?:ahead|behind|up to date|in sync|even with)\b|\bunpushed\b`],
  [
    'status',
    phrase`\b(?:uncommitted|unstaged|untracked|(?:git|${REPO}) status)\b|\b(?:is|are) .*\b(?:clean|dirty)$`,
  ],
  [
    'commits',
    phrase`\b(?:commits|(?:last|latest|recent) commit|git log|(?:i|we|who|was) (?:\w+ )?commit(?:ted)?)\b`,
  ],
  ['branches', phrase`\b(?:branches|(?:which|what|current) branch)\b`],
]
const SAYS_REPO_RE = phrase`\b(?:git|repo|repository|codebase|worktrees?|uncommitted|unpushed|unstaged)\b`
const GIT_SCOPE_RE = phrase`${SAYS_REPO_RE}|\b(?:this project|am i on|branch)\b|\b(?:my|our) (?:\w+ )?(?:branches|commits?)\b`
const OUTSIDE_OBJECT_RE = phrase`\b(?:calendar|email|inbox|photos?|document|spreadsheet|store|office|company|river)\b`
/**
 * The refused words keep "the current branch" from giving a ref called "current". "The" is among
 * them because the optional "the" before the name can be skipped in backtracking.
 */
const REF_RE = phrase`\b(?:on|in|to) (?:the )?(?!(?:the|my|this|that|current|same|other|git) )([a-z\d][\w./-]*) branch\b`

/** Reads a question about the branches, commits or state of a local repository. */
export function classifyGitReadAsk(ask: string): GitReadAsk | null {
  if (ask.length > MAX_ASK_CHARS) return null
  const text = stripRequestWords(ask)
  const kind = KIND_PATTERNS.find(([, pattern]) => pattern.test(text))?.[0]
  // An "owner/name" is refused as well, since this reads local repositories.
  if (!kind || WRITE_RE.test(text) || OTHER_RE.test(text) || slugIn(text)) return null
  const project = extractGitProject(text)
  if (!project && (!GIT_SCOPE_RE.test(text) || OUTSIDE_OBJECT_RE.test(text))) return null
  const ref = kind === 'commits' ? REF_RE.exec(text)?.[1] : undefined
  return {
    kind,
    project,
    remote: kind === 'branches' && /\b(?:remote|origin|github)\b/i.test(text),
    ...(ref && { ref }),
    weak: !SAYS_REPO_RE.test(text),
  }
}

const COMMIT_QUESTION_RE = phrase`
  \b(?:(?:what(?:'s)?|which|when|who|how many|show|list|any)\b.{0,60}\b(?:commits|(?:last|latest|recent) commit)|
  (?:what|when|who) (?:did|have|has|was) (?:\w+ ){0,2}commit(?:ted)?(?! to\b))\b`

export const isCommitQuestion = (text: string): boolean =>
  COMMIT_QUESTION_RE.test(text) && !OTHER_RE.test(text)

/** Rewrites a question about commits into a text that `classifyGitReadAsk` accepts. */
export function commitQuestionGitText(latest: string): string | undefined {
  const text = oneLine(latest)
  if (!isCommitQuestion(text)) return undefined
  const inRepo = (question: string) => `${trimEndChars(question, '.!?')} in this repo`
  const sentences = splitAtSentenceMarks(text).filter(
    (sentence) => sentence !== text && isCommitQuestion(sentence),
  )
  return [inRepo(text), ...sentences.flatMap((sentence) => [sentence, inRepo(sentence)])].find(
    classifyGitReadAsk,
  )
}
