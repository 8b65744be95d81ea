/*
 * Builds a note of up to two sentences: one on commits made in the project since the task began,
 * one on how far its branch is behind the remote default. Both counts come from git commands whose
 * failure reads as empty text, so a repository without a remote or a commit yields no sentence
 * instead of an error. Only when the project has moved is the task's patch written and tried
 * against it.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { countOf } from '../../../shared/util/words.ts'
import type { FetchOrigin } from '../../desktop/toolchain/git/fetch-origin.ts'
import type { RunGit } from '../../desktop/toolchain/git/run-git.ts'
import type { TaskWorkspace } from '../contract/project-copies.ts'
import { fitChanges } from './apply/fit-changes.ts'
import { isBlank } from './apply/scratch.ts'
import type { Patches } from './patch/write-patch.ts'

const READ_TIMEOUT_MS = 8000
const FETCH_TIMEOUT_MS = 12_000
const STILL_APPLY = "the task's changes still apply cleanly"

interface BaseNoteDeps {
  runGit: RunGit
  fetchOrigin: FetchOrigin
  patches: Patches
}

/** Tells how far the project has moved on since a task began. */
export function createBaseNote({ runGit, fetchOrigin, patches }: BaseNoteDeps) {
  const read = async (cwd: string, ...args: string[]) =>
    (await runGit(cwd, args, { timeoutMs: READ_TIMEOUT_MS }).catch(() => '')).trim()

  // Counts commits that `to` reaches and `from` does not, so a project that was only reset to an
  // older commit counts 0. Empty output from a failed read also becomes 0.
  const commitsBetween = async (root: string, from: string, to: string): Promise<number> =>
    Number(await read(root, 'rev-list', '--count', `${from}..${to}`)) || 0

  async function commitsSince({ path, base, sourceRoot, startHead }: TaskWorkspace): Promise<number> {
    const head = await read(sourceRoot, 'rev-parse', '--verify', '--quiet', 'HEAD')
    // Without a recorded start, the parent of the base commit stands in for it. A base that has no
    // parent gives empty text, and the count is then 0.
    const started = startHead || (await read(path, 'rev-parse', '--verify', '--quiet', `${base}^`))
    return head && started && head !== started ? commitsBetween(sourceRoot, started, head) : 0
  }

  async function behindDefault(root: string): Promise<{ branch: string; behind: number }> {
    const named = await read(root, 'symbolic-ref', '--quiet', '--short', 'refs/remotes/origin/HEAD')
    const hasMain =
      named || (await read(root, 'rev-parse', '--verify', '--quiet', 'refs/remotes/origin/main'))
    if (!hasMain) return { branch: '', behind: 0 }
    const branch = named || 'origin/main'
    const isFetched = await fetchOrigin(root, {
      branch: branch.slice('origin/'.length),
      timeoutMs: FETCH_TIMEOUT_MS,
    })
    // After a failed fetch the count uses the remote branch as this repository last saw it, so it
    // may be too low.
    const fetched = isFetched && (await read(root, 'rev-parse', '--verify', '--quiet', 'FETCH_HEAD^{commit}'))
    return { branch, behind: await commitsBetween(root, 'HEAD', fetched || `refs/remotes/${branch}`) }
  }

  /** Completes a sentence on the project's new commits. Empty when the project has the task's changes already. */
  async function applies(workspace: TaskWorkspace, folder: string): Promise<string> {
    try {
      const path = await patches.write(workspace, folder)
      if (isBlank(await readFile(path))) return STILL_APPLY
      const { state } = await fitChanges({ git: runGit, workspace, path, folder: join(folder, '.base-note') })
      if (state === 'there') return ''
      return state === 'fits'
        ? STILL_APPLY
        : "the task's changes no longer apply cleanly, so review them against your current code before applying"
    } catch {
      return "whether the task's changes still apply could not be checked"
    }
  }

  return async (workspace: TaskWorkspace, folder: string): Promise<string> => {
    const [moved, { branch, behind }] = await Promise.all([
      commitsSince(workspace),
      behindDefault(workspace.sourceRoot),
    ])
    // With no new commits the patch is not even written. An empty answer from `applies` drops the
    // whole first sentence, although the project did move.
    const fit = moved > 0 && (await applies(workspace, folder))
    return [
      fit && `Your project moved on by ${countOf(moved, 'commit')} since this task started; ${fit}.`,
      behind > 0 &&
        `Your branch is ${countOf(behind, 'commit')} behind ${branch}: the fix was made on the older code, so pull first if the change touches recent work.`,
    ]
      .filter(Boolean)
      .join(' ')
  }
}
