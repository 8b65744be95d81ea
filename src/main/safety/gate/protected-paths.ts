import { lstatSync, readlinkSync, realpathSync, statSync } from 'node:fs'
import { dirname, isAbsolute, join, resolve, sep } from 'node:path'
import { attempt } from '../../../shared/util/attempt.ts'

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

function byAncestors(path: string, roots: readonly ProtectedRoot[]): ProtectedRoot | undefined {
  let entry = path
  for (let level = 0; level < LEVELS_MAX; level++) {
    const root = byIdentity(entry, roots)
    if (root || entry === dirname(entry)) return root
    entry = dirname(entry)
  }
  return undefined
}

/** The path, then the target of each link that it leads through. A write follows a link to a file that is missing. */
function withLinkTargets(path: string): string[] {
  const paths = [path]
  for (let link = path; paths.length < LEVELS_MAX; paths.push(link)) {
    const target = attempt(() => readlinkSync(link))
    if (!target) break
    link = isAbsolute(target) ? target : dirname(link) + sep + target
  }
  return paths
}

function rootHolding(path: string, roots: readonly ProtectedRoot[]): ProtectedRoot | undefined {
  // `resolve` removes ".." by text, but after a link the system goes to the parent of the link's target.
  for (const spelling of new Set([resolve(path), path])) {
    const root = byText(spelling, roots) ?? byAncestors(spelling, roots)
    if (root) return root
  }
  return undefined
}

/** Whether a path lies in a protected folder under any spelling, also through links. Never throws. */
export function checkProtectedDevIno(
  path: string,
  roots: readonly ProtectedRoot[],
): { protected: true; name: ProtectedRoot['name'] } | null {
  for (const each of path ? withLinkTargets(path) : []) {
    const root = rootHolding(each, roots)
    if (root) return { protected: true, name: root.name }
  }
  return null
}
