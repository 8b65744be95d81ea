import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { isOneOf } from '../../../shared/loop/plan/vocabulary.ts'
import { createSerialQueue } from '../../../shared/util/serial-queue.ts'
import { listWords } from '../../../shared/util/words.ts'
import { connectionEnvironment } from '../../desktop/toolchain/git/fetch-origin.ts'
import type { RunGit } from '../../desktop/toolchain/git/run-git.ts'
import type { WriteUserFile } from '../../storage/user-files.ts'
import { createDiagnosis } from './diagnose.ts'
import { createDoctorGit, type DoctorGit } from './doctor-git.ts'
import { putBackIgnoredFiles } from './ignored-files.ts'
import { abortInProgress, createRescueBranch, fixDetached } from './repairs/branches.ts'
import { addRemote, named, pullRebase, push, pushRemoteOf, setUpstream } from './repairs/remotes.ts'
import {
  failed,
  REPAIRS,
  type Repair,
  type RepairName,
  type RepairOptions,
  type RepairOutcome,
  refused,
} from './repairs/repair.ts'
import { resolveConflict } from './repairs/resolve-conflict.ts'
import { checkpoint, init, untrackSecrets } from './repairs/save.ts'
import type { RepoReport } from './report.ts'
import { listRecoveryPoints } from './safety-points.ts'

const REPAIR_OF: Readonly<Record<RepairName, Repair>> = {
  init,
  checkpoint,
  push,
  'add-remote': addRemote,
  'set-upstream': setUpstream,
  'pull-rebase': pullRebase,
  'resolve-conflict': resolveConflict,
  'abort-in-progress': abortInProgress,
  'fix-detached': fixDetached,
  'create-rescue-branch': createRescueBranch,
  'untrack-secrets': untrackSecrets,
}

/** The repairs that start or end a rebase. */
const REBASES: ReadonlySet<RepairName> = new Set(['pull-rebase', 'resolve-conflict', 'abort-in-progress'])

/** Puts back what a pull has kept. Resolves to a sentence for the user about what can't go back, or to an empty text. */
async function putBack(git: DoctorGit, root: string, hasJustPulled: boolean): Promise<string> {
  const left = await putBackIgnoredFiles(git, root, { hasJustPulled }).catch((error) =>
    console.warn('[jarn-projects] ignored files were not put back:', error),
  )
  if (!left) return ''
  const isOne = left.paths.length === 1
  return ` I could not put back ${listWords(named(left.paths))} as ${isOne ? 'it was' : 'they were'} before a pull, so the old ${isOne ? 'one is' : 'ones are'} in ${left.folder}.`
}

export interface GitRepairResult extends RepairOutcome {
  op: string
  /** Null when the repair was refused before the folder was looked at. */
  before: RepoReport | null
}

interface DoctorDeps {
  os: Pick<OperatingSystem, 'name' | 'path' | 'homeFolder'>
  runGit: RunGit
  /** Jarn's own environment: its SSH agent signs the user in. */
  env: NodeJS.ProcessEnv
  writeFile: WriteUserFile
}

export type Doctor = ReturnType<typeof createDoctor>

/** Explains and repairs the repositories of the user's projects. */
export function createDoctor({ os, runGit, env, writeFile }: DoctorDeps) {
  const git = createDoctorGit(runGit, os.homeFolder)
  const { diagnose, trackedSecrets, pushAddresses } = createDiagnosis({ os, git })
  const inTurn = createSerialQueue()

  async function repairNow(
    op: string,
    path: string,
    options: RepairOptions,
    signal?: AbortSignal,
  ): Promise<GitRepairResult> {
    if (!isOneOf(REPAIRS, op))
      return {
        ...refused('That is not a repair I know how to do safely.'),
        op,
        before: null,
        error: 'unknown-op',
      }
    const before = await diagnose(path)
    const refuse = (message: string) => ({ ...refused(message), op, before })
    const badPath = before.problems.find(({ code }) => code === 'bad-path')
    if (badPath) return refuse(badPath.message)
    if (!before.gitInstalled)
      return refuse(
        'Git is not installed on this Mac yet. Once we install it (a one time setup) I can do this for you.',
      )
    if (before.unreadable) return refuse(before.unreadable)
    if (!before.isRepo && op !== 'init')
      return refuse('This folder is not tracked by git yet. Say the word and I will start git here first.')
    const stopped = () => refused('I stopped before anything was changed.')
    if (signal?.aborted) return { ...stopped(), op, before }
    const { root, inProgress } = before
    // The user may have ended the last pull, or Jarn may have quit during it. An open one is a rebase or a merge.
    const isPullOpen = inProgress === 'rebase' || inProgress === 'merge'
    let note = root && !isPullOpen ? await putBack(git, root, false) : ''
    const outcome = await REPAIR_OF[op]({
      git,
      root,
      before,
      options,
      signal,
      writeFile,
      diagnose: () => diagnose(path),
      trackedSecrets: () => trackedSecrets(root),
      connection: () => connectionEnvironment(runGit, env, root),
    }).catch((error) => (signal?.aborted ? stopped() : failed(error, 'Something went wrong, so I stopped.')))
    const isTried = outcome.backup !== undefined
    if (isTried && REBASES.has(op) && !(outcome.after ?? (await diagnose(path))).inProgress)
      note += await putBack(git, root, true)
    return { ...outcome, message: outcome.message + note, op, before }
  }

  return {
    git,
    diagnoseRepo: diagnose,
    /** Where a push with these options would go. */
    pushPlaces: async (report: RepoReport, options: RepairOptions): Promise<string[]> =>
      pushAddresses(report.root, await pushRemoteOf(git, report, options)),
    /** Never rejects. One repair runs at a time. */
    runGitRepair: (op: string, path: string, options: RepairOptions = {}, signal?: AbortSignal) =>
      inTurn(() => repairNow(op, path, options, signal)),
    /** Resolves when the repairs that were asked for so far have ended. */
    untilIdle: () => inTurn(() => {}),
    recoveryPoints: (root: string) => listRecoveryPoints(git, root),
  }
}
