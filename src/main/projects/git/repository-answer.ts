/*
 * Turns a repository state that has already been read into one answer, as a text to show and a
 * text to speak. Nothing here runs git or reads the clock: the state, the snapshot and the time
 * are all passed in. The latest commit and the list of commits have separate wordings for eye and
 * ear, while the other kinds of question get one sentence that serves as both.
 */
import type { RepositoryAnswer, RepositoryQuestion } from '../../../shared/ipc/project-git.ts'
import { countOf, listWords } from '../../../shared/util/words.ts'
import type { CommitSnapshot } from './last-commit.ts'
import { spokenCommit } from './last-commit.ts'
import { agoPhrase, latestCommitAnswer } from './latest-commit-lines.ts'
import type { GitRepoState } from './repository-state.ts'

const NAMED_MAX = 5
const COMMITS_MAX = 5

function named(names: readonly string[]): string {
  // Seven names give five and "and 2 more"; exactly five leave nothing over and are listed whole.
  const more = names.length - NAMED_MAX
  return more > 0 ? `${names.slice(0, NAMED_MAX).join(', ')} and ${more} more` : listWords(names)
}

/** "It changed 2 files (+10 -3 lines): a.ts and b.ts." */
export function changedFilesLine(snapshot: CommitSnapshot | null): string {
  // An empty string lets the caller append the result unchecked, which is also why the sentence
  // below starts with a space.
  if (!snapshot?.totalFiles) return ''
  const { totalFiles, additions, deletions, files } = snapshot
  const names = files.slice(0, NAMED_MAX).map(({ path }) => path)
  // Counted from the total, not from the length of `files`: a total of 8 with five names shown
  // gives "and 3 more".
  const more = totalFiles > names.length ? ` and ${totalFiles - names.length} more` : ''
  const list = more ? names.join(', ') + more : listWords(names)
  return ` It changed ${countOf(totalFiles, 'file')} (+${additions} -${deletions} lines): ${list}.`
}

function commitsAnswer({ projectName, commits }: GitRepoState, now: number): Omit<RepositoryAnswer, 'ok'> {
  const [first] = commits
  if (!first) return { text: `${projectName} has no commits yet.`, say: `${projectName} has no commits yet.` }
  const rows = commits
    .slice(0, COMMITS_MAX)
    .map(({ subject, author, at }) => `- ${subject} (${author}, ${agoPhrase(at, now)})`)
  return {
    text: `The latest commits in ${projectName}:\n\n${rows.join('\n')}`,
    say: spokenCommit(first.subject),
  }
}

function branchesLine({ projectName, branches, current }: GitRepoState): string {
  const active = branches.filter((branch) => branch.active && !branch.current).map(({ name }) => name)
  const others = active.length > 0 ? ` The other active branches are ${named(active)}.` : ''
  // The pattern is tied to the end, so "3 branchs" is mended and "1 branch" stays as it is.
  const count = `It has ${countOf(branches.length, 'branch').replace(/branchs$/, 'branches')}.`
  return `${projectName} is on ${current || 'no branch'}. ${count}${others}`
}

function statusLine({ projectName, changes, statusSkipped }: GitRepoState): string {
  // This must come first: skipped changes arrive as an empty list, which would otherwise be told
  // as "committed".
  if (statusSkipped)
    return `I did not look for changes in ${projectName}, because its settings would make git start another program.`
  const paths = changes.map(({ path }) => path)
  return paths.length > 0
    ? `${projectName} has ${countOf(paths.length, 'uncommitted file')}: ${named(paths)}.`
    : `Everything in ${projectName} is committed.`
}

function syncLine({ projectName, upstream, ahead, behind }: GitRepoState): string {
  if (!upstream) return `The branch of ${projectName} is not linked to a remote one.`
  // With 2 ahead and 1 behind, both parts share the upstream's name that follows them; with
  // neither, "up to date with" takes their place.
  const distance = [
    ahead > 0 && `${countOf(ahead, 'commit')} ahead of`,
    behind > 0 && `${countOf(behind, 'commit')} behind`,
  ].filter((part) => part !== false)
  return `${projectName} is ${distance.length > 0 ? listWords(distance) : 'up to date with'} ${upstream}, as of the last fetch.`
}

function worktreesLine({ projectName, root, worktrees }: GitRepoState): string {
  // The checkout that was asked about is itself among the worktrees, and is recognized by its
  // exact path.
  const others = worktrees.filter(({ path }) => path !== root)
  const rows = others.map(({ path, branch }) => `${path} (${branch || 'no branch'})`)
  return rows.length > 0
    ? `${projectName} has ${countOf(rows.length, 'other checkout')}: ${named(rows)}.`
    : `${projectName} has no other checkouts.`
}

const LINES = { branches: branchesLine, status: statusLine, sync: syncLine, worktrees: worktreesLine }

/** Answers a question from the state of the repository, to show and to speak. */
export function repositoryAnswer(
  { kind }: RepositoryQuestion,
  state: GitRepoState,
  snapshot: CommitSnapshot | null,
  now: number,
): Omit<RepositoryAnswer, 'ok'> {
  if (kind === 'latest' && state.latest)
    return latestCommitAnswer(state.latest, now, changedFilesLine(snapshot))
  // A "latest" question lands here too when no latest commit was found, and then gets the list or
  // "no commits yet".
  if (kind === 'latest' || kind === 'commits') return commitsAnswer(state, now)
  const line = LINES[kind](state)
  return { text: line, say: line }
}
