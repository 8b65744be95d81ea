/*
 * Brings a project into the projects folder, either by copying a folder, unpacking a zip or
 * cloning from GitHub. The returned function checks the paths and the access to them before
 * anything is written, then hands over to one of two routes. Files are gathered in a temporary
 * folder and moved into place at the end, and git runs there only after the project's own git
 * settings have been looked at. A clone goes straight to its destination and then has its secret
 * files taken out of git. Expected failures come back as results with a sentence for the user.
 */
import { cp, lstat, mkdir, mkdtemp, readdir, rename, rm, rmdir, stat } from 'node:fs/promises'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import type { ProjectContribution } from '../../../shared/ipc/registry.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { connectionEnvironment } from '../../desktop/toolchain/git/fetch-origin.ts'
import type { RunGit } from '../../desktop/toolchain/git/run-git.ts'
import { LIST_SETTINGS, riskySetting } from '../../desktop/toolchain/git/settings.ts'
import type { GuardedFolders } from '../../safety/blocked-folders/guarded-folders.ts'
import type { Doctor } from '../doctor/doctor.ts'
import { detectOriginTool } from '../doctor/project-kind.ts'
import { isRepositoryRoot } from '../doctor/repairs/save.ts'
import type { OriginTool } from '../doctor/report.ts'
import { ensureSecretsIgnored } from '../doctor/secret-files.ts'
import { type GitHubSource, githubSource } from './github-source.ts'
import { unzip } from './unzip.ts'

/** Counted from git's last progress. */
const CLONE_TIMEOUT_MS = 180_000
const CLONE_OUTPUT_BYTES = 16 * 1024 * 1024
/**
 * Counts the plain name too: shop, then shop-2 up to shop-9.
 */
const COPIES_MAX = 9
const NAME_CHARS = 100
/** Git runs this program at every status. Jarn turns it off, but the user's own git does not. */
const MONITOR_PROGRAM =
  /(?:^|\0)(?:local|worktree)\0core\.fsmonitor\n(?!(?:true|false|yes|no|on|off|0|1)?\0)/i

export interface ProjectImportRequest {
  /** The path of a folder or a zip file, or a GitHub repository's address. */
  source: string
  /** The folder for the new project's folder. */
  into: string
  name?: string
  /** False leaves a project without a repository as it is. */
  initGit?: boolean
  /** False saves no first checkpoint. */
  checkpoint?: boolean
  /** Stops the import while it copies. A project that has arrived is kept. */
  signal?: AbortSignal
}

export interface ProjectImportResult {
  ok: boolean
  /** For the user. */
  message: string
  /** Empty when nothing was imported. */
  path: string
  originTool: OriginTool | null
  /** The same repository was here before. */
  alreadyExisted: boolean
  /**
   * True only when the import itself started the repository, so a clone has false here.
   */
  gitInitialized: boolean
  /**
   * For a clone, true only when taking secret files out of git led to a commit.
   */
  checkpointed: boolean
  /** A code, or the error's text. */
  error?: string
  /** Of a clone. */
  remoteUrl?: string
  /** What the project records learn from the import. */
  contribution?: ProjectContribution
}

interface ImportDeps {
  os: Pick<OperatingSystem, 'name' | 'path'>
  runGit: RunGit
  /** Jarn's own environment: its SSH agent signs the user in. */
  env: NodeJS.ProcessEnv
  doctor: Doctor
  guarded: GuardedFolders
  isBlockedPath(path: string): boolean
}

/**
 * A path is passed only when a folder already stands at the destination, which is why
 * alreadyExisted can be read from it.
 */
const refused = (error: string, message: string, path = ''): ProjectImportResult => ({
  ok: false,
  message,
  path,
  error,
  originTool: null,
  alreadyExisted: path !== '',
  gitInitialized: false,
  checkpointed: false,
})

const stopped = () => refused('cancelled', 'I stopped the import, and kept nothing of it.')

/** The name of a single folder on every system. */
export function safeName(given: string): string {
  // For example, "..\my:site.zip" loses its ending, becomes "..-my-site" and then "my-site". A run
  // of forbidden characters gives a single dash. A name of dots alone ends up empty and becomes
  // "project".
  const name = given
    .replace(/\.(?:zip|git)$/i, '')
    .replace(/[\\/:*?"<>|\p{Cc}]+/gu, '-')
    .replace(/^[.\s-]+|[.\s]+$/g, '')
    .slice(0, NAME_CHARS)
  return name || 'project'
}

/** Sockets and pipes belong to a running program, such as the one by which git watches a folder. */
async function isCopied(path: string, signal?: AbortSignal): Promise<boolean> {
  // The copy asks this for each entry, so throwing here is what ends a long copy midway.
  signal?.throwIfAborted()
  // Looks at a link itself and not at its target, so a broken link is copied like any other.
  const stats = await lstat(path)
  return stats.isFile() || stats.isDirectory() || stats.isSymbolicLink()
}

/** Brings projects onto this computer. */
export function createImporter({ os, runGit, env, doctor, guarded, isBlockedPath }: ImportDeps) {
  const { path } = os

  /** Whether nothing would be overwritten there. */
  async function isFree(folder: string): Promise<boolean> {
    // A missing folder and an empty one are both free. Any other error, such as a file of that
    // name, gives null and counts as taken.
    const names = await readdir(folder).catch((error) => (error.code === 'ENOENT' ? [] : null))
    return names?.length === 0
  }

  /** A sentence that asks for access, when a folder is not open to Jarn. */
  async function accessLine(paths: readonly string[]): Promise<string> {
    const folders = new Set(paths.map((each) => guarded.folderOf(each)).filter(Boolean))
    // A set may lose entries while it is walked, so what remains afterwards are the folders that
    // still need access.
    for (const folder of folders) if (await guarded.isGranted(folder)) folders.delete(folder)
    return folders.size > 0 ? guarded.requestLine([...folders]) : ''
  }

  /** Why git must not run in an imported folder, as a sentence. Undefined when it may. */
  async function distrusted(folder: string): Promise<string | undefined> {
    const own = path.join(folder, '.git')
    // A link named .git is no directory here, even when it points to one, and so it is refused
    // below like a .git file.
    const stats = await lstat(own).catch(() => null)
    if (!stats) return undefined
    // A commit would go into the repository that it names, which may be another project of the user.
    if (!stats.isDirectory() || (await lstat(path.join(own, 'commondir')).catch(() => null)))
      return 'Its history belongs to another repository, so I left it alone and saved no checkpoint.'
    const listing = await runGit(folder, LIST_SETTINGS).catch(() => null)
    // Settings that cannot be read are a reason as well. For core.fsmonitor a plain yes or no
    // value passes, while anything else is taken for a program.
    const program =
      listing === null
        ? 'they cannot be read'
        : (riskySetting(listing) ?? (MONITOR_PROGRAM.test(listing) ? 'core.fsmonitor' : undefined))
    return (
      program &&
      `Its own git settings can start other programs (${program}), so I ran none of them and saved no checkpoint. Remove them before you use git there.`
    )
  }

  const contributionOf = (
    folder: string,
    originTool: OriginTool | null,
    slug?: string,
  ): ProjectContribution => ({
    names: [path.basename(folder)],
    folder,
    ...(originTool && { originTool }),
    ...(slug && { repo: { service: 'GitHub', url: `https://github.com/${slug}` } }),
    provenance: { source: 'import', at: Date.now(), feeder: 'project-import' },
  })

  /** Fills the destination in one step, so that a failure leaves nothing half copied. */
  async function bring(
    source: string,
    isFolder: boolean,
    into: string,
    destination: string,
    signal?: AbortSignal,
  ): Promise<void> {
    await mkdir(into, { recursive: true })
    // Lies inside the target folder so that the later rename stays on one file system, where it is
    // a single step.
    const temporary = await mkdtemp(path.join(into, '.jarn-import-'))
    try {
      const content = path.join(temporary, 'content')
      let top = content
      if (isFolder)
        await cp(source, content, {
          recursive: true,
          preserveTimestamps: true,
          verbatimSymlinks: true,
          filter: (path) => isCopied(path, signal),
        })
      else {
        await mkdir(content)
        await unzip(source, content, signal)
        // A zip that holds just one folder, such as shop/, yields that folder as the project
        // instead of a folder within a folder. With a second entry beside it, or a lone file, the
        // whole content is the project.
        const [only, ...others] = await readdir(content, { withFileTypes: true })
        if (only?.isDirectory() && others.length === 0) top = path.join(content, only.name)
      }
      // The last point at which a stop has an effect: after the rename the project has arrived and
      // is kept.
      signal?.throwIfAborted()
      // Removes an empty folder only. If files have appeared there since isFree looked, they stay
      // and the rename fails.
      await rmdir(destination).catch(() => {})
      await rename(top, destination)
    } finally {
      // Also runs after success, when the temporary folder is left without the project. A failure
      // to tidy up does not change the outcome.
      await rm(temporary, { recursive: true, force: true }).catch(() => {})
    }
  }

  async function importFiles(request: ProjectImportRequest): Promise<ProjectImportResult> {
    const { source, into, name, initGit = true, checkpoint = true, signal } = request
    const stats = await stat(source).catch(() => null)
    if (!stats) return refused('missing-source', 'I could not find that folder or zip to import.')
    if (!stats.isDirectory() && !/\.zip$/i.test(source))
      return refused('not-importable', 'That is not a folder or a zip I can import.')
    // A given name wins; without one, shop.zip becomes the folder shop.
    const folderName = safeName(name || path.basename(source))
    const destination = path.join(into, folderName)
    if (!(await isFree(destination)))
      return refused(
        'exists',
        `A project called ${folderName} is already in your projects folder. I did not overwrite it.`,
        destination,
      )
    try {
      await bring(source, stats.isDirectory(), into, destination, signal)
    } catch (error) {
      // Asks the signal and not the error, because a stop can surface as various errors from the
      // copy or the unpacking.
      if (signal?.aborted) return stopped()
      return refused(messageOf(error), 'I could not copy the project onto this Mac.')
    }

    // Has to come before the doctor's git commands below, since those could start a program that
    // the project's settings name.
    const reason = await distrusted(destination)
    const originTool = await detectOriginTool(destination)
    let gitInitialized = false
    let checkpointed = false
    let leftOut: string | undefined
    if (!reason) {
      // Whether the folder is the root of a repository itself. Lying somewhere inside a repository
      // is not enough.
      const isOwn = await isRepositoryRoot(await doctor.diagnoseRepo(destination))
      gitInitialized = initGit && !isOwn && (await doctor.runGitRepair('init', destination)).ok
      // A project that lies inside another repository must not commit that one.
      if (checkpoint && (isOwn || gitInitialized)) {
        const message = `Imported ${folderName} into Jarn`
        const saved = await doctor.runGitRepair('checkpoint', destination, { message })
        checkpointed = saved.ok
        leftOut = saved.leftOut
      }
    }
    return {
      ok: true,
      path: destination,
      originTool,
      alreadyExisted: false,
      gitInitialized,
      checkpointed,
      contribution: contributionOf(destination, originTool),
      message: [
        `I brought ${folderName} onto this Mac`,
        gitInitialized && ' and started tracking it with git',
        checkpointed && ' and saved a first checkpoint',
        '.',
        reason && ` ${reason}`,
        leftOut && ` ${leftOut}`,
        originTool && ` It looks like a ${originTool} project.`,
      ]
        .filter(Boolean)
        .join(''),
    }
  }

  // Finds a free folder name, clones into it and then keeps secret files out of git. A folder
  // already linked to the same repository is returned untouched instead of being cloned again.
  async function cloneFromGitHub(
    { slug, name: repository, address }: GitHubSource,
    { into, name, checkpoint = true, signal }: ProjectImportRequest,
  ): Promise<ProjectImportResult> {
    const base = safeName(name || repository)
    const place = `your ${path.basename(into)} folder`
    let destination = ''
    // Stops at the first free name. A taken name is skipped unless its origin is the wanted
    // repository: if shop belongs to another one, shop-2 is tried next.
    for (let copy = 1; copy <= COPIES_MAX && !destination; copy++) {
      const candidate = path.join(into, copy === 1 ? base : `${base}-${copy}`)
      if (await isFree(candidate)) destination = candidate
      else {
        const report = await doctor.diagnoseRepo(candidate)
        const origin = report.remotes.find((remote) => remote.name === 'origin')?.url ?? ''
        // Compares slugs and not addresses, so an SSH origin matches an https address of the same
        // repository. GitHub ignores case in these names. A folder without an origin never
        // matches.
        if (githubSource(origin)?.slug.toLowerCase() !== slug.toLowerCase()) continue
        return {
          ok: true,
          path: candidate,
          originTool: report.originTool,
          alreadyExisted: true,
          gitInitialized: false,
          checkpointed: false,
          remoteUrl: origin,
          contribution: contributionOf(candidate, report.originTool, slug),
          message: `${path.basename(candidate)} is already on this Mac in ${place}, linked to GitHub. I left it as it is.`,
        }
      }
    }
    if (!destination)
      return refused(
        'exists',
        `There are already several folders called ${base} in ${place}, so I did not copy it again.`,
      )
    try {
      await mkdir(into, { recursive: true })
      // The two dashes end git's options, so the address cannot be read as one. Progress is asked
      // for explicitly because git leaves it out when no terminal is attached, and the time limit
      // counts from the last sign of it.
      await runGit(into, ['clone', '--progress', '--', address, destination], {
        timeoutMs: CLONE_TIMEOUT_MS,
        isSilenceLimited: true,
        maxBytes: CLONE_OUTPUT_BYTES,
        environment: await connectionEnvironment(runGit, env, into),
        signal,
      })
    } catch (error) {
      if (signal?.aborted) {
        // Git was ended before it could tidy up.
        await rm(destination, { recursive: true, force: true }).catch(() => {})
        return stopped()
      }
      return refused(
        messageOf(error),
        'I could not copy it from GitHub. If the repo is private, sign in to GitHub on this Mac first, then ask me again.',
      )
    }

    // The ignore rules come first, then the untracking, and the commit last, so that one
    // checkpoint can hold both changes.
    const added = await ensureSecretsIgnored(destination).catch(() => false)
    const { trackedSecrets } = await doctor.diagnoseRepo(destination)
    const untracked =
      trackedSecrets.length > 0 && (await doctor.runGitRepair('untrack-secrets', destination)).ok
    // Without a change from either step there is nothing to commit, and the clone keeps the
    // history it came with.
    const saved =
      checkpoint &&
      (added || untracked) &&
      (
        await doctor.runGitRepair('checkpoint', destination, {
          message: 'Keep secret files like .env out of git',
        })
      ).ok
    const { originTool } = await doctor.diagnoseRepo(destination)
    const hasKeys = (await stat(path.join(destination, '.env')).catch(() => null)) !== null
    // Only the first tracked file is named to the user. With none, the name is empty and one of
    // the last two sentences applies.
    const [secret = ''] = trackedSecrets
    // With a tracked .env, the first sentence follows when untracking worked and the second when
    // it did not. Otherwise the choice depends on whether a .env file exists in the clone.
    const secretLine = untracked
      ? `Your ${secret} file was being saved to git, so I stopped that. The file is still on your Mac. The next time you push, it will be removed from GitHub, and a builder synced to that repo (like Lovable) will lose it too, so add those keys in the builder's own settings first. If those keys were ever private, rotate them.`
      : secret
        ? `Your ${secret} file is saved to git, and I could not stop that.`
        : hasKeys
          ? 'Your .env file with your keys stays private and is never saved to git.'
          : 'I set it up so a .env file with your keys will never be saved to git.'
    return {
      ok: true,
      path: destination,
      originTool,
      alreadyExisted: false,
      gitInitialized: false,
      checkpointed: saved,
      remoteUrl: address,
      contribution: contributionOf(destination, originTool, slug),
      message: `I copied ${path.basename(destination)} from GitHub into ${place}. ${secretLine} It is still linked to GitHub, so you can pull and push from here.`,
    }
  }

  /** Copies a folder, unpacks a zip file or clones a repository. Never overwrites anything, and never rejects. */
  return async (request: ProjectImportRequest): Promise<ProjectImportResult> => {
    const github = githubSource(request.source)
    // A GitHub address is no local path, so only the target folder is checked for it.
    const paths = github ? [request.into] : [request.source, request.into]
    // Takes the first path that fails. The source stands first, so it is the one reported when
    // both are unusable.
    const closed = paths.find((each) => !path.isAbsolute(each) || isBlockedPath(each))
    if (closed === request.into) return refused('bad-dest', 'The projects folder location is not valid.')
    if (closed) return refused('bad-source', 'I could not find that folder or zip to import.')
    const access = await accessLine(paths)
    if (access) return refused('folder-access', access)
    const normal = { ...request, into: path.normalize(request.into) }
    return github
      ? cloneFromGitHub(github, normal)
      : importFiles({ ...normal, source: path.normalize(request.source) })
  }
}
