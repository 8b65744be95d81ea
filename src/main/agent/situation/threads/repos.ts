import { basename, dirname, join, normalize } from 'node:path'
import type { FolderReader } from '../../../desktop/folder-reader.ts'
import { githubSlug } from '../../../world/readers/projects/git-info.ts'
import { type PlanDoc, planDocOf, readmeAbout } from './documents.ts'

export const WINDOW_DAYS = 21
const GIT_TIMEOUT_MS = 5000
const PLANS_MAX = 12
const WORKSPACE_FROM_REPOS = 3
const PLAN_PATH = /(?:^|[/_-])(?:plans?|roadmap|todo|milestones)(?:[/_-].*)?\.md$/i
const DEFAULT_REFS = ['origin/main', 'origin/master', 'main', 'master', 'HEAD']

/** Resolves to git's trimmed output, which is empty when git fails. */
export type Git = (cwd: string, ...args: string[]) => Promise<string>

export interface Repo {
  /** For a linked worktree, the main repository's top folder. */
  root: string
  name: string
}

export interface RepoReading extends Repo {
  /** Of the default branch, the newest first. */
  commits: { subject: string; at: number }[]
  plans: PlanDoc[]
  branch?: string
  about?: string
}

export const gitThrough =
  (folders: FolderReader): Git =>
  async (cwd, ...args) =>
    (await folders.git(cwd, args, { timeoutMs: GIT_TIMEOUT_MS })).trim()

/** Whether a folder is a workspace of several repositories. */
export async function holdsRepos(folders: FolderReader, folder: string): Promise<boolean> {
  let found = 0
  for (const entry of await folders.entries(folder)) {
    const isRepo =
      entry.isDirectory() &&
      !entry.name.startsWith('.') &&
      (await folders.exists(join(folder, entry.name, '.git')))
    if (isRepo && ++found === WORKSPACE_FROM_REPOS) return true
  }
  return false
}

export async function repoOf(git: Git, folder: string): Promise<Repo | null> {
  const folders = await git(folder, 'rev-parse', '--path-format=absolute', '--git-dir', '--git-common-dir')
  const [own, common] = folders.split('\n')
  if (!common) return null
  // A submodule's git folder, and one that was set apart, lie outside the working files.
  const top = await git(own === common ? folder : common, 'rev-parse', '--show-toplevel')
  const root = normalize(top || (basename(common) === '.git' ? dirname(common) : common))
  return {
    root,
    name: githubSlug(await git(folder, 'config', '--get', 'remote.origin.url')) ?? basename(root),
  }
}

async function defaultRef(git: Git, root: string): Promise<string | null> {
  const named = await git(root, 'symbolic-ref', '--quiet', '--short', 'refs/remotes/origin/HEAD')
  // Git would take a name that begins with a dash for an option.
  if (/^[^-]/.test(named)) return named
  for (const ref of DEFAULT_REFS) if (await git(root, 'rev-parse', '--verify', '--quiet', ref)) return ref
  return null
}

/** The plan documents in a log of changed files, each with the time of its newest commit. */
function planPaths(log: string): [path: string, at: number][] {
  const times = new Map<string, number>()
  for (const commit of log.split('\x1e')) {
    const [seconds, ...paths] = commit.split('\n').map((line) => line.trim())
    for (const path of paths)
      if (PLAN_PATH.test(path) && !times.has(path)) times.set(path, Number(seconds) * 1000)
  }
  return [...times].slice(0, PLANS_MAX)
}

/** Resolves to null for a repository without a default branch. */
export async function readRepo(git: Git, { root, name }: Repo, now: number): Promise<RepoReading | null> {
  const ref = await defaultRef(git, root)
  if (!ref) return null
  const log = (...args: string[]) => git(root, 'log', ref, `--since=${WINDOW_DAYS}.days.ago`, ...args, '--')
  const show = async (path: string, max: number) => (await git(root, 'show', `${ref}:${path}`)).slice(0, max)

  const commits = (await log('--no-merges', '--format=%ct%x1f%s', '-n', '200'))
    .split('\n')
    .map((line) => line.split('\x1f'))
    .map(([seconds, subject = '']) => ({ subject, at: Number(seconds) * 1000 }))
    .filter(({ subject, at }) => subject && now - at <= WINDOW_DAYS * 86_400_000)
  const plans: PlanDoc[] = []
  for (const [path, at] of planPaths(await log('--name-only', '--format=%x1e%ct', '-n', '300'))) {
    const text = await show(path, 120_000)
    if (text) plans.push(planDocOf(path, text, at))
  }
  const branch = (await git(root, 'branch', '--show-current')) || undefined
  return {
    root,
    name,
    commits,
    plans,
    branch,
    about: readmeAbout(await show('README.md', 8000), basename(name)),
  }
}
