/*
 * Builds the surroundings that tests of the world read: temporary folders, real git repositories
 * and session transcripts. Everything is written through `writeFiles`, and `folderWith` ties a
 * folder's life to the running test, so it must be called inside one.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, realpathSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join, posix } from 'node:path'
import { onTestFinished } from 'vitest'
import type { Host } from './readers/app-folders.ts'
import type { WorldReader } from './readers/reader.ts'

export function writeFiles(folder: string, files: Record<string, string>): string {
  for (const [name, text] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, name)), { recursive: true })
    writeFileSync(join(folder, name), text)
  }
  return folder
}

/** A folder for one test. */
export function folderWith(files: Record<string, string> = {}): string {
  // The temporary folder is a symbolic link on macOS. Resolving it lets paths compare equal to
  // those that other programs report.
  const folder = realpathSync(mkdtempSync(join(tmpdir(), 'world-')))
  // The processes of a browser that was killed may still write to it.
  onTestFinished(() => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }))
  return writeFiles(folder, files)
}

export const macAt = (homeFolder: string): Host => ({ name: 'darwin', path: posix, homeFolder })

/**
 * The signal is never aborted, so the reader runs to its end.
 */
export const readAll = (reader: WorldReader) => reader.read(new AbortController().signal)

export function git(cwd: string, ...args: string[]): string {
  // Set for each call, so that commits work without the user's git settings and never ask for a
  // signing key. A failing command throws.
  const author = ['-c', 'user.name=Ada', '-c', 'user.email=ada@example.com', '-c', 'commit.gpgSign=false']
  return execFileSync('git', [...author, ...args], { cwd, encoding: 'utf8', stdio: 'pipe' })
}

/** A real repository with these files in one commit. */
export function makeRepo(
  folder: string,
  origin: string,
  subject: string,
  files: Record<string, string>,
): string {
  // `writeFiles` runs first and creates the folder that git then uses as its working directory.
  // `files` needs at least one entry, or there is nothing to commit.
  git(writeFiles(folder, files), 'init', '-b', 'main')
  if (origin) git(folder, 'remote', 'add', 'origin', origin)
  git(folder, 'add', '.')
  git(folder, 'commit', '-m', subject)
  return folder
}

/** Writes the transcript of a Claude Code session that the user started in `cwd`. */
export function writeTranscript(
  home: string,
  cwd: string,
  id: string,
  records: object[],
  entrypoint = 'cli',
): void {
  const first = { type: 'system', entrypoint, cwd, padding: 'x'.repeat(4000) }
  const text = [first, ...records].map((record) => JSON.stringify(record)).join('\n')
  // Characters other than letters and digits become dashes: `/work/shop` is filed under
  // `-work-shop`.
  writeFiles(join(home, '.claude/projects', cwd.replace(/[^a-z\d]/gi, '-')), { [`${id}.jsonl`]: text })
}
