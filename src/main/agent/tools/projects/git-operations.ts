import type { GitSince } from '../../../../shared/ipc/project-git.ts'
import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'
import { textOr } from '../../../../shared/util/json.ts'
import { countOf, listWords } from '../../../../shared/util/words.ts'
import { projectSecretMask } from '../../../projects/files/project-secrets.ts'
import { commitLines } from '../../../projects/git/commit-lines.ts'
import { latestCommitAnswer } from '../../../projects/git/latest-commit-lines.ts'
import { changedFilesLine } from '../../../projects/git/repository-answer.ts'
import type { BranchRow, GitRepoState } from '../../../projects/git/repository-state.ts'
import type { Projects } from '../../../projects/install.ts'
import type { ToolReceipt } from '../../loop/tool-contract.ts'
import type { ProjectOperations } from './operation.ts'
import { outsideText } from './outside-text.ts'

const LISTED_MAX = 30
/** Enough to say what a day's small changes do. */
const PATCH_CHARS = 3000

function listed(names: readonly string[]): string {
  const more = names.length - LISTED_MAX
  return names.slice(0, LISTED_MAX).join(', ') + (more > 0 ? ` and ${more} more` : '')
}

function changesLine({ changes, statusSkipped }: GitRepoState): string {
  if (statusSkipped) return 'The uncommitted changes are unknown: reading them would start a program.'
  const paths = changes.map(({ path }) => path)
  return paths.length > 0
    ? `${countOf(paths.length, 'uncommitted file')}: ${listed(paths)}`
    : 'Nothing is uncommitted.'
}

function branchLine({ name, active, merged, agent, ahead, behind, gone }: BranchRow): string {
  const notes = [
    merged && 'merged',
    active && 'active',
    agent && 'made by an agent',
    gone && 'its remote branch was deleted',
    ahead > 0 && `${ahead} ahead`,
    behind > 0 && `${behind} behind`,
  ].filter((note) => note !== false)
  return notes.length > 0 ? `${name} (${notes.join(', ')})` : name
}

function describe(state: GitRepoState, githubRepo?: string): string {
  const { projectName, root, current, upstream, ahead, behind, branches, commits, worktrees } = state
  const distance = upstream && `, ${ahead} ahead and ${behind} behind ${upstream}`
  const others = worktrees.filter(({ path }) => path !== root).map(({ path }) => path)
  return [
    `${projectName} (${root}) is on ${current || 'no branch'}${distance}.`,
    changesLine(state),
    `Branches: ${listed(branches.map(branchLine))}`,
    others.length > 0 && `Other checkouts: ${listWords(others)}`,
    'Commits, the newest first:',
    commitLines(commits, githubRepo),
  ]
    .filter((line) => line !== false)
    .join('\n')
}

interface Patches {
  committed: string
  uncommitted: string
  /** The names of the uncommitted files, as far as they are known. */
  files: string[]
}

function describeChanges(
  folder: string,
  since: string,
  changes: GitSince,
  base: string,
  patches: Patches,
): string {
  const { commits, changedFiles, ahead, dirtyFiles, statusFailed, branch, knowsUser, hasRemote } = changes
  const uncommitted = statusFailed
    ? 'an unknown number of uncommitted files'
    : countOf(dirtyFiles, 'uncommitted file')
  // Without an older commit, only the listed ones are known.
  const found = base
    ? `${countOf(ahead, 'commit')}${since && ` since ${since}`}`
    : `the last ${countOf(commits.length, 'commit')}`
  const rows = commits.map(
    ({ sha, at, subject, files, insertions, deletions, otherAuthor }) =>
      `${sha.slice(0, 7)} ${new Date(at).toISOString().slice(0, 16)}Z ${subject} (${countOf(files, 'file')}, +${insertions} -${deletions}${otherAuthor ? `, by ${otherAuthor}` : ''})`,
  )
  const hasOthers = commits.some(({ otherAuthor }) => otherAuthor)
  const isAllOwn = commits.length > 0 && !hasOthers && knowsUser
  return [
    `${folder}, ${branch || 'no branch'}: ${found}, and ${uncommitted}.`,
    hasOthers && 'The user wrote the commits that name no author.',
    isAllOwn && 'The user wrote all of these commits.',
    hasRemote && 'What others have pushed since the last pull is missing here.',
    ...rows,
    changedFiles.length > 0 && `Files changed by the commits: ${listed(changedFiles)}`,
    patches.committed && `What the commits changed:\n${patches.committed}`,
    patches.files.length > 0 && `Uncommitted files: ${listed(patches.files)}`,
    patches.uncommitted && `What is not committed:\n${patches.uncommitted}`,
  ]
    .filter(Boolean)
    .join('\n')
}

/** Reads of a project's repository. */
export function gitOperations({ git }: Pick<Projects, 'git'>): ProjectOperations {
  const read =
    (latest: boolean, answer: (state: GitRepoState) => string | Promise<string>) =>
    async ({ folder }: { folder: string }): Promise<ToolReceipt> => {
      const state = await git.readState({ latest }, [folder])
      if (state.ok) return { ok: true, out: outsideText('git', await answer(state)) }
      const isPlain = state.reason === 'no-project'
      return { ok: false, error: state.reason, out: isPlain ? `${folder} is no git repository` : state.line }
    }

  async function readPatches(folder: string, base: string): Promise<Patches> {
    const [committed, uncommitted, changed] = await Promise.all([
      base ? git.reads.patch(folder, base, 'HEAD') : '',
      git.reads.patch(folder),
      git.reads.changes(folder),
    ])
    const hideSecrets = projectSecretMask(folder)
    const shown = (patch: string) => cutCharsSafe(hideSecrets(patch).trim(), PATCH_CHARS)
    return {
      committed: shown(committed),
      uncommitted: shown(uncommitted),
      files: Array.isArray(changed) ? changed.map(({ path }) => path) : [],
    }
  }

  return {
    latest: {
      run: read(true, async ({ root, latest, projectName }) => {
        if (!latest) return `${projectName} has no commit yet.`
        const files = changedFilesLine(await git.snapshotOf(root, latest))
        return latestCommitAnswer(latest, Date.now(), files).text
      }),
    },
    changes: {
      async run({ folder, step }) {
        const since = textOr(step.input.since, '').trim()
        const base = await git.commitAt(folder, since)
        if (base === null)
          return {
            ok: false,
            error: 'bad_input',
            out: `"${since}" is neither a date such as 2026-01-31 nor a commit of this repository`,
          }
        const [changes, patches] = await Promise.all([
          git.readChanges(folder, base),
          readPatches(folder, base),
        ])
        if (!changes.ok) return { ok: false, error: 'not_found', out: `${folder} is no git repository` }
        return { ok: true, out: outsideText('git', describeChanges(folder, since, changes, base, patches)) }
      },
    },
    state: { run: read(false, async (state) => describe(state, await git.githubRepo(state.root))) },
  }
}
