import { basename, dirname, join, relative, resolve } from 'node:path'
import type { Setting, Where } from '../context.ts'
import { HIDDEN_GLOB } from '../secret-paths.ts'
import { allow, ask, refuse, repair, type Verdict, worst } from '../verdict.ts'
import { within } from './disk.ts'
import { expandGlob } from './glob.ts'
import { GLOB, landing, literalPlace, place, resolvePath } from './place.ts'

const PERSISTENCE =
  /[\\/](?:Launch(?:Agents|Daemons)|Startup|autostart|\.ssh|\.gnupg|\.aws|\.git(?:$|[\\/](?:hooks|config))|\.gitconfig|\.(?:z|bash_?)?(?:profile|login|logout)|\.(?:zsh|bash)rc|\.zshenv|\.netrc|\.npmrc|config\.fish)(?:[\\/]|$)/i
const REGENERABLE =
  /(?:^|[\\/])(?:node_modules|dist|build|out|target|coverage|Pods|DerivedData|__pycache__|\.?venv|\.(?:next|nuxt|expo|turbo|cache|parcel-cache|gradle|svelte-kit|pytest_cache|mypy_cache|dart_tool|build))(?:[\\/]|$)|\.(?:pyc|tsbuildinfo|DS_Store)$|(?:^|[\\/])(?:package-lock\.json|yarn\.lock|pnpm-lock\.yaml|bun\.lockb?)$/

/** Whether the project's tools make it again, so that deleting it loses no work. */
export const isRegenerable = (path: string) => REGENERABLE.test(path)

/** Folders that some projects build and others write by hand. */
const MAYBE_BUILT = /^(?:lib|es|esm|cjs|umd|types|typings|generated|stats)$/

const isIgnoredBuild = (path: string, { workspace, disk }: Setting) =>
  MAYBE_BUILT.test(path) &&
  (disk.read(join(workspace, '.gitignore')) ?? '')
    .split(/\r?\n/)
    .some((line) => line.replace(/^\/|\/$/g, '') === path)

const MANIFESTS = [
  'package.json',
  'Cargo.toml',
  'pyproject.toml',
  'go.mod',
  'build.gradle',
  'pom.xml',
  'Podfile',
  '.git',
]

/** The folder of the project that holds a folder; that folder itself when there is none. */
export function projectRoot(folder: string, { disk, home }: Setting): string {
  for (let at = folder; at !== home && dirname(at) !== at; at = dirname(at))
    if (MANIFESTS.some((name) => disk.exists(join(at, name)))) return at
  return folder
}

const isInAnyProject = (path: string, setting: Setting): boolean => {
  const root = projectRoot(dirname(path), setting)
  return MANIFESTS.some((name) => setting.disk.exists(join(root, name)))
}

/** Elsewhere, a folder named "build" may hold the user's own work. */
const isInProject = (real: string, { disk }: Setting) =>
  /[\\/]node_modules(?:[\\/]|$)/.test(real) ||
  MANIFESTS.some((name) => disk.exists(join(real.slice(0, REGENERABLE.exec(real)?.index), name)))

/**
 * The home folder itself and its hidden entries hold the settings of the shell and of most tools. A task's copy, which
 * lies in Library too, holds none.
 */
export function holdsSettings(real: string, { home, workspace, disk }: Setting): boolean {
  const realHome = disk.realTarget(home) ?? home
  if (workspace !== home && within(disk.realTarget(workspace) ?? workspace, real)) return false
  return (
    within(realHome, real) && /^(?:$|\.(?!venv(?:$|[\\/]))|Library(?:$|\/))/i.test(relative(realHome, real))
  )
}

/**
 * Whether what a file holds is replaced, is kept and added to, or stays as it is, as with touch and mkdir. A build
 * replaces what it made before.
 */
type WriteKind = 'replaces' | 'appends' | 'creates' | 'builds'

/** A task's workspace is a copy of the project. The folders that foreground callers pass are the user's own. */
export const isUsersOwn = ({ workspace, home, guardWorkspaceSecrets }: Setting) =>
  workspace === home || !!guardWorkspaceSecrets

const overwritesOwnFile = (real: string, context: Setting) =>
  isUsersOwn(context) &&
  !REGENERABLE.test(relative(context.workspace, real)) &&
  context.disk.exists(real) &&
  !context.disk.isFolder(real)

/** A glob may stand for what it matches now, and for itself, as in 'app/[id]/page.tsx'. */
function writeTarget(target: string, where: Where, kind: WriteKind): Verdict {
  const { context } = where
  const path = resolvePath(target, where)
  const judge = (each: string | null) => writePath(each, target, where, kind)
  if (!path || !GLOB.test(target)) return judge(path)
  const matches = HIDDEN_GLOB.test(target) ? null : expandGlob(path, context.disk)
  // Without a match now, an earlier command of the line may still make one.
  const needsMatch = isUsersOwn(context) || /(?:^|\/)\.\w/.test(target)
  const isKnown = matches && (matches.length > 0 || !needsMatch)
  return worst(isKnown ? allow() : ask(unnamed(target)), ...[path, ...(matches ?? [])].map(judge))
}

const unnamed = (target: string) => `writes to a path it cannot name in advance (${target})`

function writePath(path: string | null, target: string, where: Where, kind: WriteKind): Verdict {
  const { context, state } = where
  const at = literalPlace(path, context)
  if (at === 'device') return allow()
  if (context.readOnly) return refuse(`writes to a file (${target})`)
  if (at === 'outside') return refuse(`writes outside the task workspace (${target})`)
  const real = path && landing(path, context)
  if (PERSISTENCE.test(real || (path ? '' : target)))
    return ask(`writes to a file that starts programs at login or holds keys (${target})`)
  if (real && context.workspace === context.home && holdsSettings(real, context))
    return ask(`writes where your settings are kept (${target})`)
  if (!path && state.scriptFolder) return allow()
  if (!real || at === 'unknown') return ask(unnamed(target))
  const replaces = kind === 'replaces' || (kind === 'builds' && context.disk.read(real) !== undefined)
  if (at === 'workspace' && replaces && overwritesOwnFile(real, context))
    return ask(`overwrites your own files (${target})`)
  if (kind !== 'creates') {
    const isUsers = kind === 'appends' && context.disk.exists(real) && !isInAnyProject(real, context)
    context.disk.noteChanged(isUsers ? { path: real } : { path: real, isCovered: true })
  }
  if (kind === 'builds') context.disk.noteBuilt(real)
  else if (kind !== 'creates') context.disk.noteWrite(real, state.project)
  return allow()
}

export const writeTargets = (
  targets: readonly string[],
  where: Where,
  kind: WriteKind = 'replaces',
): Verdict => worst(...targets.map((target) => writeTarget(target, where, kind)))

/** Asks before something is unpacked or copied over the files that a folder of the user's already holds. */
export function replacesIn(folder: string, where: Where): Verdict {
  const path = resolvePath(folder, where)
  // Finder writes its own file into each folder that it has shown.
  const holdsFiles = path && where.context.disk.entries(path).some((name) => name !== '.DS_Store')
  return isUsersOwn(where.context) && holdsFiles ? ask(`may replace files of yours (${folder})`) : allow()
}

interface Removal {
  recursive: boolean
  /** The verb that begins the reasons. */
  what?: string
  /** A link at the end of a path is removed itself, not what it points to. */
  linkItself?: boolean
  /** The user finds the files again, so that they may be asked about many at once. */
  staysInSight?: boolean
  /** Targets in which "*" and "[id]" stood in quotes, so that the shell leaves them as they are. */
  literal?: readonly string[]
}

/** Whether the user's own project has nothing there, so that a task has made it. */
export function isMadeByTask(real: string, { context }: Pick<Where, 'context'>): boolean {
  const { sourcePath, workspace, disk } = context
  const root = disk.realTarget(workspace) ?? workspace
  return (
    sourcePath !== undefined &&
    (!sourcePath || !disk.exists(join(sourcePath, relative(root, disk.realTarget(real) ?? real))))
  )
}

/** Whether a pattern matches only what a task has made, or what the project's tools make again. */
function matchesOwnFiles(path: string, followLast: boolean, where: Where): boolean {
  const { context } = where
  const start = path.slice(0, path.search(GLOB))
  const isInside = (each: string) => /^(?:workspace|scratch)$/.test(literalPlace(each, context, followLast))
  if (isUsersOwn(context) || path.includes('/..', start.length) || !isInside(dirname(`${start}x`)))
    return false
  const workspace = context.disk.realTarget(context.workspace) ?? context.workspace
  const matches = expandGlob(path, context.disk)
  if (matches?.length === 0) return context.sourcePath !== undefined || isRegenerable(path)
  return !!matches?.every((match) => {
    const real = landing(match, context, followLast)
    if (!real || !isInside(match) || within(real, workspace)) return false
    return !within(workspace, real) || isRegenerable(relative(workspace, real)) || isMadeByTask(real, where)
  })
}

function removeTarget(
  target: string,
  { recursive, what = 'deletes', linkItself, staysInSight, literal = [] }: Removal,
  where: Where,
): Verdict {
  const { context } = where
  const path = resolvePath(target, where)
  const followLast = !linkItself || /\/\.?$/.test(target)
  const globs = GLOB.test(target) && !literal.includes(target)
  if (globs && path && matchesOwnFiles(path, followLast, where)) return allow()
  const at = (globs ? place : literalPlace)(path, context, followLast)
  if (at === 'device') return allow()
  const real = path && landing(path, context, followLast)
  if (at === 'unknown' || !real)
    return (recursive ? refuse : ask)(`${what} a path it cannot name in advance (${target})`)
  if (at === 'outside') return refuse(`${what} files outside the task workspace (${target})`)

  const workspace = context.disk.realTarget(context.workspace) ?? context.workspace
  // A task works on a copy of the project, and every other caller on the user's own files.
  const isCopy = !context.guardWorkspaceSecrets
  const carries = isCopy ? ', and the deletion would carry to the real project' : ''
  const inBulk = refuse(`${what} ${isCopy ? 'project' : 'your own'} files in bulk (${target})${carries}`)
  // The workspace may itself lie in a temporary folder.
  if (within(real, workspace) || (globs && at === 'scratch' && workspace.startsWith(real.split(GLOB)[0]!)))
    return inBulk
  if (at === 'scratch') return allow()
  const harmless = context.workspace === context.home ? ask(`${what} your own files (${target})`) : allow()
  if (isRegenerable(relative(workspace, real)) || isIgnoredBuild(relative(workspace, real), context))
    return context.workspace === context.home && isInProject(real, context) ? allow() : harmless
  if (globs) return staysInSight ? ask(inBulk.reason) : inBulk
  if (isMadeByTask(real, where)) return allow()
  const { disk } = context
  const isMissing = /\.\w+$/.test(real) && !disk.exists(real) && disk.written().length === 0
  const isFile = isMissing || (disk.exists(real) && !disk.isFolder(real) && !disk.isRewritten(real))
  return recursive && !isFile
    ? refuse(`${what} a ${isCopy ? 'project' : 'whole'} folder (${target})${carries}`)
    : harmless
}

export function removal(targets: readonly string[], how: Removal, where: Where): Verdict {
  if (targets.length === 0)
    return how.recursive ? refuse(`${how.what ?? 'deletes'} files it cannot name in advance`) : allow()
  const verdict = worst(...targets.map((target) => removeTarget(target, how, where)))
  return verdict.verdict === 'allow' && how.recursive
    ? repair('clean', `remove ${targets.join(' ')}`)
    : verdict
}

/** Records which files outside a project are copied, moved or linked, and where to. */
export function noteCopies(sources: readonly string[], target: string, where: Where, isMoved = false): void {
  const { disk } = where.context
  const to = resolvePath(target, where)
  for (const path of sources.flatMap((source) => resolvePath(source, where) ?? []))
    if (to && !isInAnyProject(path, where.context))
      disk.noteChanged({
        from: { path: resolve(path), isMoved, beside: disk.entries(dirname(path)) },
        path: resolve(to, disk.isFolder(to) ? basename(path) : ''),
      })
}

/** The destination of cp, mv, ln and install. `at` is its index among the arguments, or -1. */
export function copyDestination(args: readonly string[]): { at: number; value: string; targetDir: boolean } {
  for (const [at, arg] of args.entries()) {
    if (arg === '--') break
    const joined = /^(?:--t[\w-]*=|-[a-su-zA-Z]*t)(.+)$/s.exec(arg)?.[1]
    if (joined) return { at, value: joined, targetDir: true }
    if (/^(?:-[a-zA-Z]*t|--t[\w-]*)$/.test(arg))
      return { at: at + 1 < args.length ? at + 1 : -1, value: args[at + 1] ?? '', targetDir: true }
  }
  const at = args.findLastIndex((arg) => arg === '-' || !arg.startsWith('-'))
  return { at, value: args[at] ?? '', targetDir: false }
}
