/*
 * Checks the readers of git and pull request asks at two levels. The lower tests call the
 * classifiers, `extractPrTarget` and `isRepoQuestion` directly, while the last two tables go
 * through `repositoryQuestion` and `pullRequestQuestion`, which refuse more. An ask may therefore
 * be read by a classifier and still be null there. One further test covers the greeting handling
 * of `askForms`.
 */
import { expect, test } from 'vitest'
import { askForms } from '../../../../shared/asks/ask-forms.ts'
import { writeEnvelope } from '../../../../shared/asks/envelope.ts'
import { classifyGitReadAsk, commitQuestionGitText } from './git-read.ts'
import { classifyGhReadAsk, extractPrTarget } from './pull-request-read.ts'
import { isRepoQuestion } from './repo-question.ts'
import { pullRequestQuestion, repositoryQuestion } from './repository-question.ts'

test.each([
  ['is the billing-svc repo ahead?', { kind: 'sync', project: 'billing-svc', weak: false }],
  [
    'what branches does the api repo have on origin',
    { kind: 'branches', project: 'api', remote: true, weak: false },
  ],
  ['show recent commits of billing-svc', { kind: 'commits', project: 'billing-svc', weak: true }],
  ['list what i committed on in payments', { kind: 'commits', project: 'payments', weak: true }],
  [
    "api's commits on release/2.1 branch",
    { kind: 'commits', project: 'api', ref: 'release/2.1', weak: true },
  ],
  ['commits on the current branch', { kind: 'commits', project: '', weak: true }],
])('reads the git ask %j', (ask, expected) => {
  // The spread comes second, so a row states `remote` only when it is true. `toEqual` ignores
  // undefined properties, so it would not tell a missing `ref` from an undefined one.
  expect(classifyGitReadAsk(ask)).toEqual({ remote: false, ...expected })
})

// Each row is refused for its own reason: a write verb, an everyday sense of "branch", an
// "owner/name", and no project or other sign of a repository.
test.each([
  'delete the old branches in api',
  'branches of government',
  'branches of team-x/web',
  'show branches',
])('%j is no git read', (ask) => {
  expect(classifyGitReadAsk(ask)).toBeNull()
})

test('a commit question becomes a git read, also as one sentence of a refused text', () => {
  expect(commitQuestionGitText('What did I commit today?')).toBe('What did I commit today in this repo')
  expect(commitQuestionGitText('Push later. What did I commit?')).toBe('What did I commit in this repo')
})

// A trailing ".git" or full stop is dropped from the name. "And/or" is excluded by the pattern,
// and the owner of 40 letters is one longer than the 39 it allows.
test.each([
  ['prs in team-x/web-app.git', 'team-x/web-app'],
  ['prs in team-x/web-app.', 'team-x/web-app'],
  ['open and/or closed prs', undefined],
  [`prs in ${'a'.repeat(40)}/web`, undefined],
])('the repository of %j is %j', (text, repo) => {
  expect(extractPrTarget(text).repo).toBe(repo)
})

// Every row runs with 9 as the only number of the last list. Plain "is it ready?" therefore means
// 9, while a number in an earlier turn or in the referent goes before it. "Is 42 ready" is null
// because nothing marks 42 as a pull request.
test.each([
  ['my latest PRs', { kind: 'pr-list', author: '@me', state: 'all', ready: false }],
  [
    'my open pull requests in the api repo',
    { kind: 'pr-list', project: 'api', author: '@me', state: 'open', ready: false },
  ],
  ['is #42 ready to merge?', { kind: 'pr-status', number: 42, ready: true }],
  ['what about pr 7', { kind: 'pr-status', number: 7, ready: false }],
  ['is it ready?', { kind: 'pr-status', number: 9, ready: true }],
  [
    writeEnvelope(['is it ready?'], { referent: 'PR #5 is open.' }),
    { kind: 'pr-status', number: 5, ready: true },
  ],
  [
    writeEnvelope(['pr 3', 'no, pr 4', 'is it ready?'], { referent: '#5' }),
    { kind: 'pr-status', number: 4, ready: true },
  ],
  ['merge pr 42', null],
  ['is 42 ready', null],
  ['which prs did I merge last week', null],
])('reads the pull request ask %j', (ask, expected) => {
  // The `&&` keeps an expected null as null; otherwise an empty project is filled in unless the
  // row names one.
  expect(classifyGhReadAsk(ask, { lastPrs: [9] })).toEqual(expected && { project: '', ...expected })
})

test('"is it ready" names no pull request after a list of several', () => {
  expect(classifyGhReadAsk('is it ready?', { lastPrs: [1, 2] })).toBeNull()
})

// The "PR campaign" row guards the exception in `PR_WORD`, without which the question would count
// as one about code.
test.each([
  ['open PRs?', true],
  ['is CI green on main', true],
  ['who reviewed my PR', true],
  ['who reviewed my PR campaign', false],
  ['how do I open a pull request', false],
  ['close the pull request', false],
  ['what should I work on today given my pull requests', false],
])('isRepoQuestion(%j) is %j', (ask, expected) => {
  expect(isRepoQuestion(ask)).toBe(expected)
})

test('askForms drops greeting sentences, then one greeting word at a time', () => {
  // The forms run from the longest to the shortest, in lower case and without punctuation, and the
  // hyphen has become a space.
  expect(askForms("Good morning! Hey Jarn, what's up-next?")).toEqual([
    'hey jarn whats up next',
    'jarn whats up next',
    'whats up next',
  ])
  expect(askForms('Hi. Hello!')).toEqual([])
})

// `latest` appears here and not in the classifier's own kinds: it replaces `commits` when the ask
// speaks of a single commit and names no branch. The null rows ask for more than the answer holds,
// such as an author, a count, a subject, several projects or a second question. An empty project
// passes only with a word like "my" or "I" in the ask.
test.each([
  ["What's the latest commit in shop?", { kind: 'latest', project: 'shop' }],
  ['which branch am I on?', { kind: 'branches', project: '' }],
  ['are there unpushed commits in shop?', { kind: 'sync', project: 'shop' }],
  ['which of my projects has uncommitted work?', null],
  ['uncommitted work in shop and blog?', null],
  ['is anything uncommitted in my repo?', { kind: 'status', project: '' }],
  ['is anything uncommitted in shop?', { kind: 'status', project: 'shop' }],
  ['who made the last commit in shop?', null],
  ["what's the latest commit in shop, and is it pushed?", null],
  ['how many commits does shop have?', null],
  ['show the commits by Anna in shop', null],
  ['show my last commits about the login', null],
  ['what is the latest commit on facebook/react?', null],
])('answers %j from the repository: %j', (ask, question) => {
  expect(repositoryQuestion(ask)).toEqual(question)
})

// The null rows fall at different steps. "Order #42" numbers something else, "why" and "by" need
// the planner, "assigned" narrows a list, and "comments" or telling another person goes beyond a
// status. "And close the oldest one" is a second clause.
test.each([
  ['is it ready to merge?', { kind: 'pr-status', number: 9, project: '', ready: true }],
  ['my open PRs in shop', { kind: 'pr-list', project: 'shop', author: '@me', state: 'open', ready: false }],
  ['why does PR 7 fail?', null],
  ['is my pull request ready to merge?', { kind: 'pr-status', number: 9, project: '', ready: true }],
  ['show my open prs and close the oldest one', null],
  ['is #42 ready?', { kind: 'pr-status', number: 42, project: '', ready: true }],
  ['is order #42 ready?', null],
  ['what about PR 7', { kind: 'pr-status', number: 7, project: '', ready: false }],
  ['any open PRs by Anna?', null],
  ['which PRs are assigned to me', null],
  ['tell Ben PR 12 is ready', null],
  ['read me the comments on PR 12', null],
])('answers %j from the pull requests: %j', (ask, question) => {
  // The 9 is what "it" and "my pull request" resolve to in the rows without a number of their own.
  expect(pullRequestQuestion(ask, [9])).toEqual(question)
})
