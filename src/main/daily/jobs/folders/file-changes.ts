import { constants, type Stats } from 'node:fs'
import { copyFile, link, lstat, rename, rm, unlink } from 'node:fs/promises'
import { basename, dirname, extname, isAbsolute, join } from 'node:path'
import type { KnownFolders } from '../../../../platform/operating-system.ts'
import type { JobRun, PendingFileAction } from '../../../../shared/daily/scheduled-job.ts'
import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'
import { removeQuietly } from '../../../storage/atomic-files.ts'
import { errorCode } from '../../../storage/disk-full.ts'
import { resolveFolder } from './job-folder.ts'

interface ProposedFileAction {
  kind: PendingFileAction['kind']
  /** The new name or the folder, as the run wrote it. */
  target: string
  /** The new name of a file that is moved too. */
  name?: string
}

const MAX_NAME_CHARS = 200
const PROPOSAL_RE = /^(?:\*\*)?(RENAME|MOVE)\s+TO:(?:\*\*)?\s*["'`]?(.*?)["'`]?\s*$/i
const EXTENSION_RE = /\.(?=[a-z\d]*[a-z])[a-z\d]{1,8}$/i

/** Reads the last lines of a run's answer that propose a new name, a folder, or both. */
export function proposedFileAction(answer: string): ProposedFileAction | null {
  const proposed: Partial<Record<string, string>> = {}
  for (const line of answer.split('\n')) {
    const [, verb = '', target = ''] = PROPOSAL_RE.exec(line.trim()) ?? []
    if (target.trim()) proposed[verb.toLowerCase()] = target.trim()
  }
  const { move, rename: name } = proposed
  if (move) return { kind: 'move', target: move, ...(name && { name }) }
  return name ? { kind: 'rename', target: name } : null
}

/** Returns what a run's answer says to the user. */
export const withoutProposals = (answer: string): string =>
  answer
    .split('\n')
    .filter((line) => !PROPOSAL_RE.test(line.trim()))
    .join('\n')
    .trim()

/** Makes a file name of a text, with the extension of the user's file unless it has one. */
function fileNameOf(text: string, from: string): string {
  const name = text
    // biome-ignore lint/suspicious/noControlCharactersInRegex: no system shows them in a name
    .replace(/[/\\:\u0000-\u001f]/g, '-')
    .replace(/^\.+/, '')
    .trim()
  const [extension = ''] = EXTENSION_RE.exec(name) ?? []
  const stem = cutCharsSafe(name.slice(0, name.length - extension.length), MAX_NAME_CHARS).trim()
  return stem && stem + (extension || extname(from))
}

/**
 * Returns the new path of the file, or null when there is no such folder or nothing would change. A folder may be named
 * relative to the file's own.
 */
export function fileTarget(
  from: string,
  { kind, target, name: newName }: ProposedFileAction,
  homeFolder: string,
  knownFolders?: KnownFolders,
): string | null {
  const folder = dirname(from)
  const isFullPath = target.startsWith('~') || isAbsolute(target)
  const inside = isFullPath ? null : resolveFolder(join(folder, target), homeFolder, knownFolders)
  const into = kind === 'rename' ? folder : (inside ?? resolveFolder(target, homeFolder, knownFolders))
  const wanted = kind === 'rename' ? target : newName
  const name = wanted ? fileNameOf(wanted, from) : basename(from)
  if (!into || !name) return null
  const to = join(into, name)
  return to === from ? null : to
}

/** Returns the change that a run's answer proposes for its file, if it can be made. */
export function pendingActionOf(
  { id, file, endedAt }: JobRun,
  answer: string,
  homeFolder: string,
  knownFolders?: KnownFolders,
): PendingFileAction | null {
  const proposal = file ? proposedFileAction(answer) : null
  const to = proposal && fileTarget(file!, proposal, homeFolder, knownFolders)
  if (!file || !to) return null
  // The run may also name the folder in which the file is.
  const kind = dirname(to) === dirname(file) ? 'rename' : 'move'
  return { kind, from: file, to, at: endedAt!, runId: id }
}

const statsOf = (path: string): Promise<Stats | null> => lstat(path).catch(() => null)

/** Some disks have no hard links, and none go from one disk to another. */
const NO_LINK_CODES = new Set(['EXDEV', 'EPERM', 'ENOTSUP', 'EOPNOTSUPP', 'ENOSYS', 'EMLINK'])

async function putInPlace(from: string, to: string): Promise<void> {
  try {
    await link(from, to)
  } catch (error) {
    if (!NO_LINK_CODES.has(errorCode(error) ?? '')) throw error
    try {
      await copyFile(from, to, constants.COPYFILE_EXCL)
    } catch (failure) {
      if (errorCode(failure) !== 'EEXIST') await rm(to, { force: true })
      throw failure
    }
  }
}

/**
 * Gives the file its new path. A rename would replace a file that is there already, so the file gets its second name
 * first, which fails when the name is taken, and loses the first one afterwards.
 */
export async function moveWithoutOverwrite(from: string, to: string): Promise<'moved' | 'gone' | 'taken'> {
  const [source, target] = await Promise.all([statsOf(from), statsOf(to)])
  if (!source) return 'gone'
  if (target) {
    // Where case does not count, "Report.PDF" is in the way of its own new name "report.pdf".
    const isItself =
      target.ino === source.ino && target.dev === source.dev && from.toLowerCase() === to.toLowerCase()
    if (!isItself) return 'taken'
    await rename(from, to)
    return 'moved'
  }
  try {
    await putInPlace(from, to)
  } catch (error) {
    if (errorCode(error) === 'EEXIST') return 'taken'
    throw error
  }
  try {
    await unlink(from)
  } catch (error) {
    // When the first name is gone already, the second is the only one left.
    if (errorCode(error) === 'ENOENT') return 'moved'
    removeQuietly(to)
    throw error
  }
  return 'moved'
}
