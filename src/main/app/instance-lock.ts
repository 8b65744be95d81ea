import { readlinkSync } from 'node:fs'
import { join } from 'node:path'
import type { Application } from '../../platform/application.ts'
import { isProcessAlive } from '../lifecycle/exit-markers.ts'
import type { InstanceIdentity } from './second-launch.ts'

/** How long to wait for an earlier instance to exit, as after "Quit & Reopen". */
const EXIT_WAIT_MS = 600
const LOOK_EVERY_MS = 50

interface InstanceLockDeps {
  application: Pick<Application, 'paths' | 'requestSingleInstanceLock'>
  identity: InstanceIdentity
  isAlive?(pid: number): boolean
  now?(): number
  sleep?(ms: number): void
}

/** Returns the lock holder's process id, NaN when it is unreadable, or undefined when the lock is free. */
function readHolder(lock: string): number | undefined {
  try {
    return Number(readlinkSync(lock).split('-').at(-1))
  } catch {
    return undefined
  }
}

/** Blocks the thread, which is safe because nothing else runs yet. */
function sleepSync(ms: number): void {
  try {
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, ms)
  } catch {
    // The caller retries at once.
  }
}

/**
 * Takes the single-instance lock. Returns false when another instance holds it; that one is notified of this
 * launch.
 */
export function acquireSingleInstanceLock({
  application,
  identity,
  isAlive = isProcessAlive,
  now = Date.now,
  sleep = sleepSync,
}: InstanceLockDeps): boolean {
  const lock = join(application.paths.userData, 'SingletonLock')
  const startedAt = now()
  const isHeld = () => {
    const holder = readHolder(lock)
    if (holder === undefined) return false
    return !Number.isInteger(holder) || holder <= 0 || isAlive(holder)
  }
  while (isHeld() && now() - startedAt < EXIT_WAIT_MS) sleep(LOOK_EVERY_MS)
  const waitedMs = now() - startedAt

  const granted = application.requestSingleInstanceLock({ ...identity })
  if (granted && waitedMs >= LOOK_EVERY_MS) {
    console.log(
      `[jarn-desktop] single-instance lock acquired after waiting ${waitedMs}ms — the previous instance was still exiting (relaunch or macOS "Quit & Reopen")`,
    )
  }
  return granted
}
