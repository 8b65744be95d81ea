import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { settledWithin } from '../../../shared/util/settled-within.ts'
import { unrefTimer } from '../../../shared/util/unref-timer.ts'
import { guardedFolderName } from './guarded-folders.ts'

export type FolderAccessState = 'granted' | 'denied' | 'unknown'

/** Tells whether a guarded folder may be read, without waiting for the user's answer to a system prompt. */
export type FolderAccess = (folder: string) => Promise<FolderAccessState>

const PROBE_MS = 400
/** Long enough for the system's prompt to appear. */
const SECOND_PROBE_MS = 2500
/** A folder that can be read, or that the user has refused, answers sooner. One with an open prompt does not answer. */
const RECHECK_WAIT_MS = 150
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
  const name = guardedFolderName(os, folder)
  void announceIfPromptVisible(name ? `your ${name} folder` : 'that folder').catch(() => {})
  return second
}

/**
 * Remembers each folder to which access was granted. Any other is probed again at each call, because the user may have
 * allowed it since, as Jarn had asked. The earlier answer counts while the system's prompt is still open.
 */
export function createFolderAccessCache(probe: FolderAccess): FolderAccess {
  const answers = new Map<string, FolderAccessState>()
  const running = new Map<string, Promise<FolderAccessState>>()

  async function ask(folder: string): Promise<FolderAccessState> {
    const state = await probe(folder).catch(() => 'unknown' as const)
    if (state !== 'granted' && state !== answers.get(folder))
      console.log(`[jarn-folder-access] ${folder}: ${state}, so reads skip it for now`)
    answers.set(folder, state)
    running.delete(folder)
    return state
  }

  return async (folder) => {
    const known = answers.get(folder)
    if (known === 'granted') return known
    const probed = running.get(folder) ?? ask(folder)
    running.set(folder, probed)
    return known ? settledWithin(probed, RECHECK_WAIT_MS, known) : probed
  }
}
