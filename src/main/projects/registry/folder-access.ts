import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { unrefTimer } from '../../../shared/util/unref-timer.ts'

export type FolderAccessState = 'granted' | 'denied' | 'unknown'

/** Tells whether a guarded folder may be read, without waiting for the user's answer to a system prompt. */
export type FolderAccess = (folder: string) => Promise<FolderAccessState>

const PROBE_MS = 400
/** Long enough for the system's prompt to appear. */
const SECOND_PROBE_MS = 2500
const RETRY_MS = 10 * 60_000
const ERROR_CHARS = 2000
const DENIED = /not permitted|permission denied|no such file/i

/** Lists the folder in a child process: a read that waits for a system prompt blocks the whole process. */
export function probeFolderAccess(
  os: Pick<OperatingSystem, 'spawn'>,
  folder: string,
  timeoutMs = PROBE_MS,
): Promise<FolderAccessState> {
  return new Promise((resolve) => {
    let errors = ''
    try {
      const child = os.spawn('/bin/ls', ['-A', '--', folder], { stdio: ['ignore', 'ignore', 'pipe'] })
      const timer = setTimeout(() => {
        child.kill('SIGKILL')
        resolve('unknown')
      }, timeoutMs)
      unrefTimer(timer)
      child.stderr?.on('data', (text: Buffer) => {
        if (errors.length < ERROR_CHARS) errors += text
      })
      child.on('error', () => resolve('unknown'))
      child.on('close', (code) => {
        clearTimeout(timer)
        resolve(code === 0 ? 'granted' : DENIED.test(errors) ? 'denied' : 'unknown')
      })
    } catch {
      resolve('unknown')
    }
  })
}

interface ProbeTwiceDeps {
  os: Pick<OperatingSystem, 'spawn' | 'path'>
  /** Says on the island that a system prompt is up, if there is one. */
  announceIfPromptVisible(what: string): Promise<unknown>
}

/** Probes again with more time when the first read may be waiting for the user's answer. */
export async function probeTwice(
  { os, announceIfPromptVisible }: ProbeTwiceDeps,
  folder: string,
): Promise<FolderAccessState> {
  const first = await probeFolderAccess(os, folder)
  if (first !== 'unknown') return first
  const second = probeFolderAccess(os, folder, SECOND_PROBE_MS)
  const name = os.path.basename(folder)
  void announceIfPromptVisible(name ? `your ${name} folder` : 'that folder').catch(() => {})
  return second
}

/** Remembers each folder's answer: a yes for good, anything else for some minutes. */
export function createFolderAccessCache(
  probe: FolderAccess,
  { retryMs = RETRY_MS, now = Date.now }: { retryMs?: number; now?: () => number } = {},
): FolderAccess {
  const answers = new Map<string, { state: FolderAccessState; at: number }>()
  const running = new Map<string, Promise<FolderAccessState>>()

  async function ask(folder: string): Promise<FolderAccessState> {
    const state = await probe(folder).catch(() => 'unknown' as const)
    answers.set(folder, { state, at: now() })
    running.delete(folder)
    if (state !== 'granted')
      console.log(`[jarn-folder-access] ${folder}: ${state}, so background reads skip it for now`)
    return state
  }

  return async (folder) => {
    const known = answers.get(folder)
    if (known && (known.state === 'granted' || now() - known.at < retryMs)) return known.state
    const probed = running.get(folder) ?? ask(folder)
    running.set(folder, probed)
    return probed
  }
}
