import { isUtf8 } from 'node:buffer'
import { constants } from 'node:fs'
import { access, readFile, realpath, stat } from 'node:fs/promises'
import { join, relative } from 'node:path'
import { messageOf } from '../../../shared/util/message-of.ts'
import type { RunGit } from '../../desktop/toolchain/git/run-git.ts'
import { writeFileAtomic } from '../../storage/atomic-files.ts'
import { errorCode } from '../../storage/disk-full.ts'

const FILE = '.env'
const FILE_MAX_BYTES = 1_000_000
const NEW_FILE_MODE = 0o600

export interface EnvEntry {
  name: string
  value: string
}

export interface EnvWriteRequest {
  projectDir: string
  entries: readonly EnvEntry[]
  /** Names whose other value the user agreed to replace. */
  confirmReplace?: readonly string[]
  /** The user agreed to write where git would not ignore the file. */
  confirmUnignored?: boolean
}

/** It never holds a value. */
export type EnvWriteReply =
  | { ok: true; added: string[]; replaced: string[]; unchanged: string[]; file: string }
  | { ok: false; refused: 'tracked' | 'blocked' | 'outside' | 'write-failed'; file?: string }
  | {
      ok: false
      needsConfirm: { kind: 'replace' | 'unignored' | 'no-repository'; names: string[]; file: string }
    }

/** A setting, whose quoted value may go over several lines. */
const SETTING =
  /^(\uFEFF?[ \t]*(?:export[ \t]+)?([\w.-]+)[ \t]*=[ \t]*)("(?:\\.|[^"\\])*"|'[^']*'|`[^`]*`|[^\r\n]*?)(?=[ \t]*(?:[ \t]#[^\r\n]*)?(?:\r?\n|$))/gm

function quoted(value: string): string {
  if (/^[\w./:+=@%,-]+$/.test(value)) return value
  if (!/['\r\n]/.test(value)) return `'${value}'`
  return `"${value.replace(/[\\"$`]/g, String.raw`\$&`).replaceAll('\n', String.raw`\n`)}"`
}

function unquoted(written: string): string {
  if (!/^(["'`])[\s\S]*\1$/.test(written) || written.length < 2) return written
  const text = written.slice(1, -1)
  return written.startsWith('"') ? text.replace(/\\([\\"$`])/g, '$1').replaceAll(String.raw`\n`, '\n') : text
}

/** What the file holds under each name. The last setting of a name counts. */
const settingsOf = (text: string) =>
  new Map(
    [...text.matchAll(SETTING)].map(({ 1: start = '', 2: name = '', 3: written = '', index }) => [
      name,
      { at: index + start.length, written, value: unquoted(written) },
    ]),
  )

function withEntry(text: string, { name, value }: EnvEntry): string {
  const known = settingsOf(text).get(name)
  if (known) return text.slice(0, known.at) + quoted(value) + text.slice(known.at + known.written.length)
  const lineEnd = text.includes('\r\n') ? '\r\n' : '\n'
  const gap = text && !text.endsWith('\n') ? lineEnd : ''
  return `${text}${gap}${name}=${quoted(value)}${lineEnd}`
}

/** The real path of the file, and its mode when it exists. */
async function locate(projectDir: string): Promise<{ root: string; path: string; mode?: number }> {
  const root = await realpath(projectDir)
  try {
    const path = await realpath(join(root, FILE))
    await access(path, constants.W_OK)
    return { root, path, mode: (await stat(path)).mode & 0o777 }
  } catch (error) {
    if (errorCode(error) !== 'ENOENT') throw error
    return { root, path: join(root, FILE) }
  }
}

/** Returns the function that writes secrets into a project's ".env". It never rejects. */
export function createEnvWriter(runGit: RunGit, isBlockedPath: (path: string) => boolean) {
  async function git(root: string, args: readonly string[]): Promise<string | null> {
    return runGit(root, args).catch((error) => {
      if (/not a git repository/i.test(messageOf(error))) return null
      throw error
    })
  }

  async function isIgnored(root: string, name: string): Promise<boolean> {
    return runGit(root, ['check-ignore', '--', name]).then(
      (output) => output.trim() !== '',
      () => false,
    )
  }

  async function write(request: EnvWriteRequest): Promise<EnvWriteReply> {
    const { projectDir, entries, confirmReplace = [], confirmUnignored = false } = request
    const { root, path, mode } = await locate(projectDir)
    if (isBlockedPath(projectDir) || isBlockedPath(path)) return { ok: false, refused: 'blocked' }
    const file = relative(root, path)
    // A link could lead to a file that another program trusts.
    if (file.startsWith('..') || join(root, file) !== path)
      return { ok: false, refused: 'outside', file: FILE }
    const tracked = await git(root, ['ls-files', '-z', '--', file])
    if (tracked) return { ok: false, refused: 'tracked', file }
    const names = entries.map(({ name }) => name)
    if (!confirmUnignored && (tracked === null || !(await isIgnored(root, file))))
      return {
        ok: false,
        needsConfirm: { kind: tracked === null ? 'no-repository' : 'unignored', names, file },
      }

    const bytes = mode === undefined ? Buffer.alloc(0) : await readFile(path)
    // PowerShell writes UTF-16, which would be lost here.
    if (bytes.length > FILE_MAX_BYTES || !isUtf8(bytes) || bytes.includes(0))
      return { ok: false, refused: 'write-failed', file }
    const text = bytes.toString()
    const known = settingsOf(text)
    const isSame = ({ name, value }: EnvEntry) => known.get(name)?.value === value
    const holdsOther = (entry: EnvEntry) => Boolean(known.get(entry.name)?.value) && !isSame(entry)
    const taken = entries.filter(holdsOther).map(({ name }) => name)
    const unasked = taken.filter((name) => !confirmReplace.includes(name))
    if (unasked.length > 0) return { ok: false, needsConfirm: { kind: 'replace', names: unasked, file } }

    const changed = entries.filter((entry) => !isSame(entry))
    if (changed.length > 0)
      await writeFileAtomic(path, changed.reduce(withEntry, text), {
        mkdir: false,
        mode: mode ?? NEW_FILE_MODE,
      })
    return {
      ok: true,
      file,
      replaced: taken,
      added: changed.map(({ name }) => name).filter((name) => !taken.includes(name)),
      unchanged: entries.filter(isSame).map(({ name }) => name),
    }
  }

  return (request: EnvWriteRequest): Promise<EnvWriteReply> =>
    write(request).catch(() => ({ ok: false, refused: 'write-failed' }))
}
