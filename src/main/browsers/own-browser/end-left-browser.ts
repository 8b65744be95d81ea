import { readlink } from 'node:fs/promises'
import { hostname } from 'node:os'
import { join } from 'node:path'
import { pause } from '../../../shared/util/pause.ts'

const STEP_MS = 100
const STEPS_MAX = 100

/**
 * Ends the Chromium that has this profile open, and resolves to false when it is unknown. Call it only after another one
 * was refused, which tells that the lock is in use. Windows has no such lock.
 */
export async function endLeftBrowser(profileFolder: string): Promise<boolean> {
  const lock = join(profileFolder, 'SingletonLock')
  const owner = await readlink(lock).catch(() => '')
  const at = owner.lastIndexOf('-')
  const pid = Number(owner.slice(at + 1))
  if (owner.slice(0, at) !== hostname() || !(pid > 1)) return false
  try {
    process.kill(pid, 'SIGINT')
    for (let step = 0; step < STEPS_MAX; step++) {
      await pause(STEP_MS)
      process.kill(pid, 0)
    }
    return false
  } catch {
    // The process has ended.
    return true
  }
}
