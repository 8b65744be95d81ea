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
 * Makes this process the only instance over a folder, or leaves its launch there for the one that is. The
 * refused process may end at once: its launch is a file, addressed to the holder by its process id.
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
    // The end of the folder itself is told as well.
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

/** The process id of the holder: our own, or that of another process that lives. */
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
    // Only one launch can move a given link away. Whoever got another one than it looked at puts it back.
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

/** A lock with our own id was left by an earlier process that had the same one. */
function isAlive(pid: number): boolean {
  if (!Number.isInteger(pid) || pid <= 0 || pid === process.pid) return false
  try {
    process.kill(pid, 0)
    return true
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'EPERM'
  }
}
