import { existsSync } from 'node:fs'
import { stat } from 'node:fs/promises'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { RiskyRepositoryError } from '../../desktop/toolchain/git/run-git.ts'
import { whyUnreadable } from '../git/why-unreadable.ts'
import { type DoctorGit, linesIn, namesIn } from './doctor-git.ts'
import { issuesOf } from './issues.ts'
import { detectOriginTool, packageManagerOf } from './project-kind.ts'
import { validateProjectPath } from './project-path.ts'
import { emptyReport, type RepoOperation, type RepoRemote, type RepoReport } from './report.ts'
import { isSecretFile } from './secret-files.ts'
import { parseStatus, STATUS } from './status.ts'

const STATUS_TIMEOUT_MS = 20_000
const SECRETS_MAX = 20
const OPERATIONS: readonly [RepoOperation, readonly string[]][] = [
  ['merge', ['MERGE_HEAD']],
  ['rebase', ['rebase-merge', 'rebase-apply']],
  ['cherry-pick', ['CHERRY_PICK_HEAD']],
  ['revert', ['REVERT_HEAD']],
]
/** What git leaves in its folder while such an operation is half finished. */
export const OPERATION_FILES: readonly string[] = OPERATIONS.flatMap(([, files]) => files)
/** So that git lists few files of a large repository. `isSecretFile` decides. */
const SECRET_PATHS = [
  ...['.env*', '.dev.vars', '*.pem', '*.key', '*.p8', '*.p12', '*.pfx', 'id_*'],
  ...['service*account*.json', 'client_secret*.json'],
].map((name) => `:(icase,glob)**/${name}`)

const withoutLogin = (url: string): string => url.replace(/^(\w[\w+.-]*:\/\/)[^/@]*@/, '$1')

/** Reads what `git config --null --get-regexp` prints of the remotes' addresses. */
function parseRemotes(output: string): RepoRemote[] {
  const remotes = new Map<string, RepoRemote>()
  for (const entry of namesIn(output)) {
    const [, name, url] = /^remote\.(.+)\.url\n(.+)$/s.exec(entry) ?? []
    if (name && url && !remotes.has(name)) remotes.set(name, { name, url: withoutLogin(url) })
  }
  return [...remotes.values()]
}

interface DiagnosisDeps {
  os: Pick<OperatingSystem, 'name' | 'path'>
  git: DoctorGit
}

/** Explains the state of a project's repository. It changes nothing and never contacts a remote. */
export function createDiagnosis({ os, git }: DiagnosisDeps) {
  const { path } = os

  async function statusOf(root: string): Promise<Partial<RepoReport>> {
    const options = { timeoutMs: STATUS_TIMEOUT_MS }
    try {
      return parseStatus(await git.run(root, [...STATUS, '--untracked-files=all'], options))
    } catch (error) {
      const output = await git.read(root, [...STATUS, '--untracked-files=no'], {
        ...options,
        withoutFilters: true,
      })
      const riskySetting = error instanceof RiskyRepositoryError ? error.setting : ''
      // Without the filters, every file that they convert would count as changed.
      return { ...parseStatus(output), stagedCount: 0, dirtyCount: 0, riskySetting }
    }
  }

  /** The tracked files that hold keys, in git's order. */
  const trackedSecrets = async (root: string): Promise<string[]> =>
    namesIn(await git.read(root, ['ls-files', '-z', '--', ...SECRET_PATHS], { withoutFilters: true })).filter(
      isSecretFile,
    )

  /** Where git would push to: a repository can name other addresses for that, and several. */
  async function pushAddresses(root: string, remote: string): Promise<string[]> {
    const output = await git.read(root, ['remote', 'get-url', '--push', '--all', remote])
    const addresses = linesIn(output)
    return (addresses.length > 0 ? addresses : [remote]).map(withoutLogin)
  }

  async function repositoryFacts(root: string, gitFolder: string): Promise<Partial<RepoReport>> {
    const [status, remotes, stashes, secrets] = await Promise.all([
      statusOf(root),
      git.read(root, ['config', '--null', '--get-regexp', String.raw`^remote\..*\.url$`]).then(parseRemotes),
      git.read(root, ['log', '-g', '--format=%gd', 'refs/stash', '--']).then(linesIn),
      trackedSecrets(root),
    ])
    const operation = OPERATIONS.find(([, files]) =>
      files.some((file) => existsSync(path.join(gitFolder, file))),
    )
    return {
      ...status,
      remotes,
      hasRemote: remotes.length > 0,
      inProgress: operation?.[0] ?? null,
      stashCount: stashes.length,
      trackedSecrets: secrets.slice(0, SECRETS_MAX),
    }
  }

  /** Never rejects: what can't be read keeps its empty value. */
  async function diagnose(given: unknown): Promise<RepoReport> {
    const folder = validateProjectPath(os, given)
    const report = emptyReport(folder ?? '')
    const stats = await (folder ? stat(folder).catch(() => null) : null)
    if (!folder || !stats?.isDirectory()) {
      const message = stats
        ? 'That path is not a folder I can look inside.'
        : 'I could not find that folder on this Mac.'
      return { ...report, problems: [{ code: 'bad-path', severity: 'blocker', message }] }
    }
    const where = ['rev-parse', '--is-inside-work-tree', '--absolute-git-dir', '--show-toplevel']
    const [version, place] = await Promise.all([
      git.read(folder, ['version']),
      git.run(folder, where).catch(async (error) => {
        report.unreadable = await whyUnreadable(messageOf(error))
        return ''
      }),
    ])
    report.gitVersion = version.trim()
    report.gitInstalled = report.gitVersion !== ''
    const [isInside, gitFolder = '', top = ''] = place.trimEnd().split('\n')
    report.isRepo = report.gitInstalled && isInside === 'true'
    if (report.isRepo) report.root = path.normalize(top)
    const main = report.root || folder
    report.originTool = await detectOriginTool(main)
    report.packageManager = packageManagerOf(main)
    report.missingGitignore = !existsSync(path.join(main, '.gitignore'))
    if (report.isRepo) Object.assign(report, await repositoryFacts(report.root, path.normalize(gitFolder)))
    report.problems = issuesOf(report)
    report.healthy = report.problems.every(({ severity }) => severity === 'info')
    return report
  }

  return { diagnose, trackedSecrets, pushAddresses }
}
