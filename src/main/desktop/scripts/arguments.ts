/*
 * Validates arguments meant for script templates. `argsRefusal` checks names and types, and
 * `absolutePath` turns a path into a plain absolute one; both report a refusal as a short code
 * instead of throwing.
 */
import { asObject } from '../../../shared/util/json.ts'
import { trimEndChars } from '../../../shared/util/trim-chars.ts'

const SCRIPT_PATH_MAX = 1024
export const CONTROL_CHARACTER = /\p{Cc}/u

export interface ScriptEnv {
  home: string
}

/** Why a template may not take these arguments. A name that ends in "?" is optional. */
export function argsRefusal(args: unknown, names: readonly string[]): string | undefined {
  const given = asObject(args)
  if (!given) return 'bad-args'
  const allowed = names.map((name) => name.replace(/\?$/, ''))
  for (const [key, value] of Object.entries(given)) {
    // The key is the caller's own text, so it is shortened and stripped before it enters the code:
    // `pa th!` is reported as `path`.
    if (!allowed.includes(key)) return `unknown-arg:${key.slice(0, 32).replace(/\W/g, '')}`
    if (typeof value !== 'string') return 'bad-args'
  }
  const missing = names.find((name) => !name.endsWith('?') && !Object.hasOwn(given, name))
  return missing && `missing-arg:${missing}`
}

export function absolutePath(raw: string, { home }: ScriptEnv): { path: string } | { refused: string } {
  if (CONTROL_CHARACTER.test(raw)) return { refused: 'control-character' }
  if (raw.length > SCRIPT_PATH_MAX) return { refused: 'too-long' }
  let path = raw.trim()
  if (/^~(?:\/|$)/.test(path)) {
    if (!home.startsWith('/') || CONTROL_CHARACTER.test(home)) return { refused: 'path-not-absolute' }
    path = `${trimEndChars(home, '/')}/${path.slice(2)}`
  }
  if (!path.startsWith('/')) return { refused: 'path-not-absolute' }
  if (path.split('/').includes('..')) return { refused: 'path-not-plain' }
  // Expanding the tilde can lengthen the path, hence the second length check. Trimming empties a
  // bare `/`, which is then put back.
  return path.length > SCRIPT_PATH_MAX ? { refused: 'too-long' } : { path: trimEndChars(path, '/') || '/' }
}
