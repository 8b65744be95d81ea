import type { GhReadAsk, RepositoryQuestion } from '../../../../shared/ipc/project-git.ts'
import { phrase } from '../../../../shared/util/phrase-pattern.ts'
import { classifyGitReadAsk, commitQuestionGitText } from './git-read.ts'
import { NAME } from './project-token.ts'
import { classifyGhReadAsk } from './pull-request-read.ts'
import { isRepoQuestion } from './repo-question.ts'

const ONE_COMMIT = /\b(?:last|latest|newest|most recent) commit\b/i
/** No answer is limited to an author, a subject or a day, and none counts. */
const NEEDS_PLANNER = phrase`
  \b(?:who|whose|by|(?<!\b(?:what|how|me) )about|how many|why|commands?|since|before|after|today|yesterday|ago|this (?:week|month|morning)|did (?:i|we)|
  last (?:week|month|night)|(?:mon|tues|wednes|thurs|fri|satur|sun)day)\b`
const OWN_PROJECT = phrase`\b(?:i|my|we|our|this|here)\b`
/** The list has all pull requests of a state. */
const NARROWED_LIST = phrase`\b(?:with(?:out)?|draft|assigned|waiting|conflict\w*|fail\w*|need\w*|ready|review\w*|approved)\b`
/** The status says nothing of what a pull request changes, and tells nobody else. */
const NOT_STATUS = phrase`
  \b(?:diff|comments?|files?|chang(?:es?|ed)|summar\w+|explain|describe)\b|\b(?:tell|remind|ask) (?!(?:me|us)\b)`
/** Only the planner can look into more than one project. */
const SEVERAL_PROJECTS = phrase`
  \b(?:projects|repos|repositories|codebases|both|each|every)\b|\b(?:in|on|of|for) (?:the |my )?${NAME}(?:,| (?:and|or)) (?:the |my )?${NAME}`
/** More than a second name after "and". */
const SECOND_CLAUSE = /(?:,|\band\b|\bthen\b)\s+(?:\S+\s+)+\S/i
/** A word before the number, such as in "order #42", names what is numbered. */
const OTHER_NUMBERED =
  /(?<![\w'’./-])(?!(?:is|are|was|has|does|did|can|of|on|for|about|and|with|merge|what['’]?s|how['’]?s|prs?|requests?)\b)[a-z]+ #\d/i

/** Reads an ask that is nothing but a question about a repository on this computer. */
export function repositoryQuestion(ask: string): RepositoryQuestion | null {
  if ([NEEDS_PLANNER, SEVERAL_PROJECTS, SECOND_CLAUSE].some((pattern) => pattern.test(ask))) return null
  const found = classifyGitReadAsk(ask) ?? classifyGitReadAsk(commitQuestionGitText(ask) ?? '')
  // A branch on the remote needs the planner, and so does a question that may be about something else.
  if (!found || found.remote || (found.weak && !isRepoQuestion(ask))) return null
  const { kind, project, ref } = found
  if (!project && !OWN_PROJECT.test(ask)) return null
  return {
    kind: kind === 'commits' && !ref && ONE_COMMIT.test(ask) ? 'latest' : kind,
    project,
    ...(ref && { ref }),
  }
}

/**
 * Reads an ask that is nothing but a question about pull requests. `lastPrs` are the numbers of the last list shown, of
 * which a single one can be meant by "it".
 */
export function pullRequestQuestion(ask: string, lastPrs: readonly number[]): GhReadAsk | null {
  if ([NEEDS_PLANNER, SEVERAL_PROJECTS, SECOND_CLAUSE, OTHER_NUMBERED].some((pattern) => pattern.test(ask)))
    return null
  const found = classifyGhReadAsk(ask, { lastPrs })
  if (found?.kind === 'pr-list') return NARROWED_LIST.test(ask) ? null : found
  // Only the planner can find out which pull request belongs to the user's work.
  return found?.number && !NOT_STATUS.test(ask) ? found : null
}
