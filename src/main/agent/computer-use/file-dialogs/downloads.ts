/*
 * Polls a folder until its newest matching file has the same path and size in two scans in a row.
 * A scan leaves out temporary names, files changed before the step and other extensions. The wait
 * ends early when it is cancelled, or when there is no file but a save dialog is open.
 */
import { readdir, stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { SystemName } from '../../../../platform/operating-system.ts'
import { sleepAbortable } from '../../../../shared/util/sleep-abortable.ts'
import type { WaitDownloadSpec } from '../keys/grammar/records.ts'
import { normalizeTargetPath } from './paths.ts'

const POLL_MS = 250
/**
 * Matches names that start with a dot as well as the extensions of partial downloads.
 */
const UNFINISHED = /^\.|\.(?:crdownload|download|part|partial|tmp)$/i

export interface DownloadOptions extends WaitDownloadSpec {
  /** Files that were last changed before this time are not downloads of this step. */
  sinceMs: number
  signal: AbortSignal
}

interface DownloadDeps {
  platform: SystemName
  home: string
  isForbidden(path: string): Promise<boolean>
  saveDialogTitle(signal: AbortSignal): Promise<string | null>
}

async function newestFinished(folder: string, { ext = '', sinceMs }: DownloadOptions) {
  // A folder that cannot be read counts as empty, so the wait goes on until the deadline instead
  // of failing at once.
  const names = await readdir(folder).catch((): string[] => [])
  // Firefox makes an empty file under the final name while it writes the ".part" file.
  const finished = names.filter((name) => !UNFINISHED.test(name) && !names.includes(`${name}.part`))
  const files = await Promise.all(
    finished
      .filter((name) => name.toLowerCase().endsWith(ext.toLowerCase()))
      .map(async (name) => {
        const path = join(folder, name)
        // A file may vanish between the listing and this call, for example when it is renamed; it
        // is then skipped.
        const entry = await stat(path).catch(() => null)
        return entry?.isFile() && entry.mtimeMs >= sinceMs
          ? [{ path, size: entry.size, at: entry.mtimeMs }]
          : []
      }),
  )
  return files.flat().sort((a, b) => b.at - a.at)[0]
}

/** Waits for a new file whose size has stopped changing. */
export async function waitForDownload(
  options: DownloadOptions,
  deps: DownloadDeps,
): Promise<{ ok: true; path: string } | { ok: false; error: string }> {
  const { dir = '~/Downloads', ms, signal } = options
  const folder = normalizeTargetPath(dir, deps.home, deps.platform)
  if (!folder || (await deps.isForbidden(folder)))
    return { ok: false, error: `${dir} is not a folder that may be watched` }
  const deadline = Date.now() + ms
  let previous = await newestFinished(folder, options)
  // A false result means that the signal was aborted, which leads to the "cancelled" below.
  while (await sleepAbortable(POLL_MS, signal)) {
    const file = await newestFinished(folder, options)
    if (file && file.path === previous?.path && file.size === previous.size)
      return { ok: true, path: file.path }
    previous = file
    if (!file && (await deps.saveDialogTitle(signal)) !== null)
      return { ok: false, error: 'a save dialog is open; answer it with dialog_file' }
    // Checked after the comparison, so even an ms of 0 gets two scans, 250 ms apart. With an ms of
    // 600 the scans come at about 0, 250, 500 and 750, and the last one gives up.
    if (Date.now() >= deadline) return { ok: false, error: `no download finished in ${folder}` }
  }
  return { ok: false, error: 'cancelled' }
}
