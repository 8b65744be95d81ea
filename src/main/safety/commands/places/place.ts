import { basename, dirname, isAbsolute, join, sep } from 'node:path'
import type { Setting, Where } from '../context.ts'
import { within } from './disk.ts'

export type Place = 'workspace' | 'scratch' | 'device' | 'outside' | 'unknown'

const DEVICE = /^\/dev\/(?:null|stdout|stderr|tty|fd\/\d+)$/
/** A variable, a brace expansion, or one of cmd's variables. */
const UNEXPANDED = /\$|\{[^{]*(?:,|\.\.)|%\w+%/

export const GLOB = /[*?[]/

/** The absolute path that a word names; null when that is known only at run time. ".." is kept for `realTarget`. */
export function resolvePath(word: string, { state, context }: Where): string | null {
  const temporary = context.fullEnv.TMPDIR || context.tempRoots[0] || '$TMPDIR'
  const cwd = state.cwdUnknown ? '$PWD' : state.cwd
  const text = word
    .replace(/^\$(?:PWD|\{PWD\})(?=\/|$)/, () => cwd)
    .replace(/^\$(?:HOME|\{HOME\})(?=\/|$)/, '~')
    .replace(/^\$(?:TMPDIR|\{TMPDIR\})(?=\/|$)/, () => temporary)
  // zsh expands "=node" to the path of that program.
  if (UNEXPANDED.test(text) || /^(?:~[+-]|=\w)/.test(text)) return null
  if (/^~(?:\/|$)/.test(text)) return context.home + text.slice(1)
  if (/^~\w/.test(text)) return join(dirname(context.home), text.slice(1))
  if (isAbsolute(text)) return text
  // Lines for Windows are also judged on other systems.
  if (context.platform === 'win32' && /^[a-z]:/i.test(text)) return /^..\//.test(text) ? `/${text}` : null
  return state.cwdUnknown ? null : state.cwd + sep + text
}

/** With `followLast` false, a link at the end of the path is judged where it stands. */
export function landing(path: string, { disk }: Setting, followLast = true): string | null {
  if (followLast) return disk.realTarget(path)
  const folder = disk.realTarget(dirname(path))
  return folder && join(folder, basename(path))
}

/** The disk or share, other than the system's, on which the user's terminal stands. */
const volumeOf = ({ cwd, disk }: Setting) => cwd && /^\/Volumes\/[^/]+/.exec(disk.realTarget(cwd) ?? '')?.[0]

export function place(path: string | null, context: Setting, followLast = true): Place {
  // A glob that is not the last component can pass through a link, and ".*" can match "..".
  if (path && GLOB.test(dirname(path).replace(context.workspace, ''))) return 'unknown'
  return literalPlace(path, context, followLast)
}

/** The same for a path in which "*" and "[id]" are ordinary characters. */
export function literalPlace(path: string | null, context: Setting, followLast = true): Place {
  if (path && DEVICE.test(path)) return 'device'
  const real = path && landing(path, context, followLast)
  if (!real) return 'unknown'
  const holds = (root: string) => within(root, real) || within(context.disk.realTarget(root) ?? root, real)
  const volume = volumeOf(context)
  if (holds(context.workspace) || (volume && holds(volume))) return 'workspace'
  return [...(context.scratch ?? []), ...context.tempRoots].some(holds) ? 'scratch' : 'outside'
}

export const placeOf = (word: string, where: Where) => place(resolvePath(word, where), where.context)

/** The text of the file that a word names. */
export const scriptText = (word: string, where: Where) => where.context.disk.read(resolvePath(word, where))
