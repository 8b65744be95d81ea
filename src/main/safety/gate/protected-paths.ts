import { lstatSync, realpathSync, statSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'

const LEVELS_MAX = 32
const UNKNOWN = { dev: -1n, ino: -1n }

export interface ProtectedRoot {
  name: 'userData' | 'LaunchAgents'
  /** -1 when the folder could not be read. Big integers, since Windows file ids exceed 53 bits. */
  dev: bigint
  ino: bigint
  realPath: string
}

/** The usual file systems of macOS and Windows ignore case and Unicode composition. */
const normPathForCompare = (path: string) => path.normalize('NFC').replaceAll('\\', '/').toLowerCase()

function attempt<Value>(call: () => Value): Value | undefined {
  try {
    return call()
  } catch {
    return undefined
  }
}

function rootOf(name: ProtectedRoot['name'], folder: string): ProtectedRoot {
  const real = attempt(() => realpathSync(folder)) ?? resolve(folder)
  const { dev, ino } = attempt(() => statSync(real, { bigint: true })) ?? UNKNOWN
  return { name, dev, ino, realPath: normPathForCompare(real) }
}

/** The folders that the agent never touches: Jarn's own data, and the programs that macOS starts at login. */
export function buildProtectedRoots({ userData, home }: { userData: string; home: string }): ProtectedRoot[] {
  return [
    ...(userData ? [rootOf('userData', userData)] : []),
    ...(home ? [rootOf('LaunchAgents', join(home, 'Library', 'LaunchAgents'))] : []),
  ]
}

function byText(path: string | undefined, roots: readonly ProtectedRoot[]): ProtectedRoot | undefined {
  const text = `${normPathForCompare(path ?? '')}/`
  return roots.find(({ realPath }) => text.startsWith(`${realPath}/`))
}

function byIdentity(path: string, roots: readonly ProtectedRoot[]): ProtectedRoot | undefined {
  const entries = [lstatSync, statSync].map((stat) => attempt(() => stat(path, { bigint: true })))
  const same = roots.find(({ dev, ino }) => entries.some((entry) => entry?.dev === dev && entry.ino === ino))
  return (
    same ??
    byText(
      attempt(() => realpathSync(path)),
      roots,
    )
  )
}

/** Whether a path lies in a protected folder under any spelling, also through links. Never throws. */
export function checkProtectedDevIno(
  path: string,
  roots: readonly ProtectedRoot[],
): { protected: true; name: ProtectedRoot['name'] } | null {
  if (!path) return null
  let entry = resolve(path)
  let root = byText(path, roots) ?? byText(entry, roots)
  for (let level = 0; !root && level < LEVELS_MAX; level++) {
    root = byIdentity(entry, roots)
    if (entry === dirname(entry)) break
    entry = dirname(entry)
  }
  return root ? { protected: true, name: root.name } : null
}
