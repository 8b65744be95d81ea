import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  renameSync,
  rmSync,
  symlinkSync,
  watch,
  writeFileSync,
} from 'node:fs'
import { hostname } from 'node:os'
import { join } from 'node:path'

export interface Launch {
  argv: string[]
  identity: unknown
}

/**
 * Takes the instance lock of a folder. If another process holds it, writes this launch to a file addressed to
 * the holder's process id, so that this process can exit at once.
 */
export function takeInstanceLock(folder: string, launch: Launch, refused: (launch: Launch) => void): boolean {
  const holder = holdLock(join(folder, 'SingletonLock'))
  const launches = join(folder, 'Launches')
  mkdirSync(launches, { recursive: true, mode: 0o700 })
  if (holder !== process.pid) {
    const file = join(launches, `${holder}-${process.pid}`)
    writeFileSync(`${file}.part`, JSON.stringify(launch), { mode: 0o600 })
    renameSync(`${file}.part`, file)
    return false
  }
  const readLaunches = () => {
    // The watcher also fires when the folder itself is deleted.
    if (!existsSync(launches)) return
    for (const name of readdirSync(launches)) {
      if (name.endsWith('.part')) continue
      const file = join(launches, name)
      const text = readFileSync(file, 'utf8')
      rmSync(file)
      if (name.startsWith(`${process.pid}-`)) refused(JSON.parse(text))
    }
  }
  watch(launches, { persistent: false }, readLaunches)
  readLaunches()
  return true
}

/** Returns the process id of the holder: this process, or another live one. */
function holdLock(lock: string): number {
  const own = `${hostname()}-${process.pid}`
  for (;;) {
    try {
      symlinkSync(own, lock)
      process.on('exit', () => {
        if (targetOf(lock) === own) rmSync(lock)
      })
      return process.pid
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error
    }
    const found = targetOf(lock)
    const holder = Number(found?.split('-').at(-1))
    if (isAlive(holder)) return holder
    // Only one launch can rename a given link. A launch that moved a different link than it inspected puts it
    // back.
    const aside = `${lock}.${process.pid}`
    try {
      renameSync(lock, aside)
      if (targetOf(aside) === found) rmSync(aside)
      else renameSync(aside, lock)
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error
    }
  }
}

function targetOf(link: string): string | undefined {
  try {
    return readlinkSync(link)
  } catch {
    return undefined
  }
}

/** A lock with this process's id was left by an earlier process that had the same id. */
function isAlive(pid: number): boolean {
  if (!Number.isInteger(pid) || pid <= 0 || pid === process.pid) return false
  try {
    process.kill(pid, 0)
    return true
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'EPERM'
  }
}
