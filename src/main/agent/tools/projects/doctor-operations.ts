import { isOneOf } from '../../../../shared/loop/plan/vocabulary.ts'
import { textOr } from '../../../../shared/util/json.ts'
import { definedFields } from '../../../../shared/util/present.ts'
import { listWords } from '../../../../shared/util/words.ts'
import { branchOf, remoteOf } from '../../../projects/doctor/repairs/remotes.ts'
import {
  CONFLICT_STRATEGIES,
  type ConflictStrategy,
  REPAIRS,
  type RepairName,
  type RepairOptions,
} from '../../../projects/doctor/repairs/repair.ts'
import type { RepoReport } from '../../../projects/doctor/report.ts'
import type { Projects } from '../../../projects/install.ts'
import type { Home } from '../files/paths/home.ts'
import type { ProjectOperations, ProjectStep } from './operation.ts'

const KEPT: Record<ConflictStrategy, string> = {
  ours: ', keeping your version of the lines that both changed',
  theirs: ', keeping the incoming version of the lines that both changed',
  union: ', keeping both versions',
  auto: '',
}

const repairOf = ({ step }: ProjectStep): RepairName | undefined =>
  isOneOf(REPAIRS, step.input.repair) ? step.input.repair : undefined

function optionsOf({ step }: ProjectStep): RepairOptions {
  const { strategy, files, commit, force, ...texts } = step.input
  const text = (name: string) => textOr(texts[name], undefined)
  return definedFields<RepairOptions>({
    url: text('url'),
    remote: text('remote'),
    branch: text('branch'),
    message: text('message'),
    sha: text('sha'),
    name: text('name'),
    strategy: isOneOf(CONFLICT_STRATEGIES, strategy) ? strategy : 'auto',
    files: Array.isArray(files) ? files.filter((file) => typeof file === 'string') : undefined,
    commit: commit !== false,
    force: force === true,
  })
}

/** Asks for a repair in words that say what it does, and where. `pushedTo` are the addresses that a push reaches. */
function questionOf(
  repair: RepairName,
  options: RepairOptions,
  tilde: Home['tilde'],
  report: RepoReport,
  pushedTo: readonly string[],
): string {
  const folder = tilde(report.root || report.path)
  const name = remoteOf(report, options.remote)
  const shown = (address: string) => (address.startsWith('/') ? tilde(address) : address)
  const known = report.remotes.find((each) => each.name === name)?.url
  const remote = shown(known ?? name)
  const target = pushedTo.length > 0 ? listWords(pushedTo.map(shown)) : remote
  const branch = branchOf(report, options.branch)
  const replaced = report.remotes.find((each) => each.name === (options.remote ?? 'origin'))?.url
  const [secret] = report.trackedSecrets
  const questions: Record<RepairName, string> = {
    init:
      report.root === report.path
        ? `Add a .gitignore to ${folder}?`
        : `Start tracking ${tilde(report.path)} with git?`,
    'add-remote': `Connect ${folder} to ${options.url ?? 'that address'}${replaced ? ` instead of ${shown(replaced)}` : ''}?`,
    'set-upstream': `Link the branch of ${folder} to ${remote}?`,
    checkpoint: `Save all changes in ${folder} as a commit?`,
    'pull-rebase': `Pull the latest commits from ${remote} into ${folder}?`,
    'resolve-conflict': `Resolve the conflicts in ${folder}${KEPT[options.strategy ?? 'auto']}?`,
    'abort-in-progress': `Back out of the half-finished ${report.inProgress ?? 'merge'} in ${folder}?`,
    'fix-detached': `Move the loose commits in ${folder} onto a new branch?`,
    'create-rescue-branch': `Put the commit ${options.sha ?? ''} of ${folder} onto a new branch?`,
    push: options.force
      ? `Overwrite ${branch} at ${target} with yours from ${folder}? Commits that are only there are lost.`
      : `Push ${branch} from ${folder} to ${target}?${secret ? ` The secret file ${secret} is part of it.` : ''}`,
    'untrack-secrets': `Stop tracking the secret files of ${folder} with git?`,
  }
  return questions[repair]
}

/** Explains and repairs a project's repository. */
export function doctorOperations(
  { doctor }: Pick<Projects, 'doctor'>,
  { tilde }: Pick<Home, 'tilde'>,
): ProjectOperations {
  return {
    diagnose: {
      async run({ folder }) {
        const { problems, branch, packageManager, root } = await doctor.diagnoseRepo(folder)
        const made = packageManager && ` It uses ${packageManager}.`
        const lines = problems.map(({ code, message }) => `${code}: ${message}`)
        return {
          ok: true,
          out: [
            `${root || folder} is on ${branch || 'no branch'}.${made}`,
            ...(lines.length > 0 ? lines : ['Everything is in order.']),
          ].join('\n'),
        }
      },
    },
    backups: {
      async run({ folder }) {
        const { backups, reflog, stashes } = await doctor.recoveryPoints(folder)
        return {
          ok: true,
          out: [
            'Safety points that were taken before repairs:',
            ...backups.map(({ sha, ref }) => {
              const at = new Date(Number(ref.split('/').at(-1)))
              return `${sha} ${at.toISOString()}`
            }),
            'Earlier positions of HEAD:',
            ...reflog.map(({ sha, subject }) => `${sha} ${subject}`),
            'Stashes:',
            ...stashes,
          ].join('\n'),
        }
      },
    },
    repair: {
      async question(step) {
        const repair = repairOf(step)
        if (!repair) return ''
        const options = optionsOf(step)
        const report = await doctor.diagnoseRepo(step.folder)
        const pushedTo = repair === 'push' && report.isRepo ? await doctor.pushPlaces(report, options) : []
        return questionOf(repair, options, tilde, report, pushedTo)
      },
      async run(step) {
        const repair = repairOf(step)
        if (!repair)
          return { ok: false, error: 'bad_input', out: `input.repair must be one of ${REPAIRS.join(', ')}` }
        const { ok, message, error, backup } = await doctor.runGitRepair(
          repair,
          step.folder,
          optionsOf(step),
          step.signal,
        )
        const out = [message, error && `Git said: ${error}`, backup && `Safety point: ${backup.sha}`]
        return { ok, ...(!ok && { error: 'repair_failed' }), out: out.filter(Boolean).join('\n') }
      },
    },
  }
}
