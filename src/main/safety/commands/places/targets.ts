import { relative } from 'node:path'
import type { Setting, Where } from '../context.ts'
import { allow, ask, refuse, repair, type Verdict, worst } from '../verdict.ts'
import { within } from './disk.ts'
import { GLOB, landing, place, resolvePath } from './place.ts'

const PERSISTENCE =
  /[\\/](?:Launch(?:Agents|Daemons)|Startup|autostart|\.ssh|\.gnupg|\.aws|\.git(?:$|[\\/](?:hooks|config))|\.gitconfig|\.(?:z|bash_?)?(?:profile|login|logout)|\.(?:zsh|bash)rc|\.zshenv|\.netrc|\.npmrc|config\.fish)(?:[\\/]|$)/i
const REGENERABLE =
  /(?:^|[\\/])(?:node_modules|dist|build|out|target|coverage|Pods|DerivedData|__pycache__|\.?venv|\.(?:next|nuxt|expo|turbo|cache|parcel-cache|gradle|svelte-kit|pytest_cache|mypy_cache|dart_tool|build))(?:[\\/]|$)|\.(?:pyc|tsbuildinfo)$/

/** The home folder itself and its hidden entries hold the settings of the shell and of most tools. */
function holdsSettings(real: string, { home, disk }: Setting): boolean {
  const realHome = disk.realTarget(home) ?? home
  return within(realHome, real) && /^(?:$|\.|Library(?:$|\/))/i.test(relative(realHome, real))
}

function writeTarget(target: string, where: Where): Verdict {
  const { context } = where
  const path = resolvePath(target, where)
  const at = place(path, context)
  if (at === 'device') return allow()
  if (context.readOnly) return refuse(`writes to a file (${target})`)
  if (at === 'outside') return refuse(`writes outside the task workspace (${target})`)
  const real = path && landing(path, context)
  if (real && PERSISTENCE.test(real))
    return ask(`writes to a file that starts programs at login or holds keys (${target})`)
  if (real && context.workspace === context.home && holdsSettings(real, context))
    return ask(`writes where your settings are kept (${target})`)
  if (!real || at === 'unknown' || GLOB.test(target))
    return ask(`writes to a path it cannot name in advance (${target})`)
  context.disk.noteWrite(real)
  return allow()
}

export const writeTargets = (targets: readonly string[], where: Where): Verdict =>
  worst(...targets.map((target) => writeTarget(target, where)))

/** A task's workspace is a copy of the project. The home folder, which foreground callers pass, is not. */
export function overwriting(targets: readonly string[], where: Where): Verdict {
  const { workspace, home, disk } = where.context
  const own = targets.find((target) => {
    const path = resolvePath(target, where)
    return path && place(path, where.context) === 'workspace' && disk.exists(path) && !disk.isFolder(path)
  })
  return workspace === home && own !== undefined ? ask(`overwrites your own files (${own})`) : allow()
}

interface Removal {
  recursive: boolean
  /** The verb that begins the reasons. */
  what?: string
  /** A link at the end of a path is removed itself, not what it points to. */
  linkItself?: boolean
}

function removeTarget(
  target: string,
  { recursive, what = 'deletes', linkItself }: Removal,
  where: Where,
): Verdict {
  const { context } = where
  const path = resolvePath(target, where)
  const followLast = !linkItself || /\/\.?$/.test(target)
  const at = place(path, context, followLast)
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
  if (
    within(real, workspace) ||
    (GLOB.test(real) && at === 'scratch' && workspace.startsWith(real.split(GLOB)[0]!))
  )
    return inBulk
  if (at === 'scratch') return allow()
  const harmless = context.workspace === context.home ? ask(`${what} your own files (${target})`) : allow()
  if (REGENERABLE.test(relative(workspace, real))) return harmless
  if (GLOB.test(target)) return inBulk
  const isFile = context.disk.exists(real) && !context.disk.isFolder(real) && !context.disk.isRewritten(real)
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
