import { readlinkSync } from 'node:fs'
import { join } from 'node:path'
import type { Application } from '../../platform/application.ts'
import { isProcessAlive } from '../lifecycle/exit-markers.ts'
import type { InstanceIdentity } from './second-launch.ts'

/** How long an earlier instance may take to end, as it does after "Quit & Reopen". */
const EXIT_WAIT_MS = 600
const LOOK_EVERY_MS = 50

interface InstanceLockDeps {
  application: Pick<Application, 'paths' | 'requestSingleInstanceLock'>
  identity: InstanceIdentity
  isAlive?(pid: number): boolean
  now?(): number
  sleep?(ms: number): void
}

/** The process that holds the lock, NaN when it can't be told; undefined while nobody does. */
function readHolder(lock: string): number | undefined {
  try {
    return Number(readlinkSync(lock).split('-').at(-1))
  } catch {
    return undefined
  }
}

/** Blocks the whole thread: nothing else runs yet. */
function sleepSync(ms: number): void {
  try {
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, ms)
  } catch {
    // The caller looks again at once.
  }
}

/** Makes this process the only instance; false when another one runs on, which then hears of this launch. */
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
