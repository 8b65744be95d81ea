import { EXTENSION } from '../../../../documents/file-types.ts'
import { linkStatOf, realPathOf, statOf } from '../disk.ts'
import { Refusal } from '../refusal.ts'
import { cloudRootLength } from './cloud-folders.ts'
import { type Home, homeOf } from './home.ts'
import {
  followKnownFolderMove,
  LIBRARY_OR_HIDDEN,
  libraryOrHidden,
  OUTSIDE_HOME,
  type PathUse,
  resolveUserPath,
  writablePath,
} from './user-path.ts'

const NEW_FOLDERS_MAX = 4

export interface Place {
  /** The path as it was written, made absolute. */
  path: string
  /** Where it leads, with links resolved. */
  real: string
  /** The missing folders on the way, outermost first. */
  make: string[]
}

/**
 * Decides which paths the agent may use, as they are written and where they lead. Throws a Refusal. `isOwnText` tells of
 * the texts that Jarn itself has written outside the home folder or in a hidden part of it, which may be read.
 */
export function createPathAccess(
  home: Home,
  isBlocked: (path: string) => boolean,
  isOwnText: (path: string) => boolean = () => false,
) {
  const { rules, tilde } = home

  function assertNotBlocked(path: string): void {
    if (isBlocked(path)) throw new Refusal('not_allowed', 'that folder is blocked for Jarn')
  }

  /** Returns the path below home as that is written, since home itself may lie behind a link. */
  async function checkedLanding(real: string, use: PathUse): Promise<string> {
    const parts = homeOf((await realPathOf(home.folder)) ?? home.folder).partsOf(real)
    if (!parts) throw new Refusal('not_allowed', OUTSIDE_HOME)
    const landing = rules.join(home.folder, ...parts)
    for (const spelling of [real, landing]) assertNotBlocked(spelling)
    if (libraryOrHidden(parts, home, use)) throw new Refusal('not_allowed', LIBRARY_OR_HIDDEN)
    if (parts.at(-1)?.startsWith('.') && (await statOf(real))?.isDirectory())
      throw new Refusal('not_allowed', 'files never touches ~/Library or hidden folders')
    return landing
  }

  async function placeOfMissing(path: string, use: PathUse, makeParents: boolean): Promise<Place> {
    // A write through a link to a missing file would land wherever the link points.
    if (await linkStatOf(path))
      throw new Refusal('not_allowed', `${tilde(path)} is a link to something missing`)
    const make: string[] = []
    let parent = rules.dirname(path)
    let realParent = await realPathOf(parent)
    while (!realParent && makeParents && make.length < NEW_FOLDERS_MAX && home.partsOf(parent)?.length) {
      make.unshift(parent)
      parent = rules.dirname(parent)
      realParent = await realPathOf(parent)
    }
    if (!realParent || (make.length >= 2 && home.partsOf(parent)?.length === 0)) {
      const folder = tilde(rules.dirname(path))
      throw new Refusal(
        'no_folder',
        `the folder ${folder} does not exist — create ~/Documents/<name> or run files mkdir ${folder} first`,
      )
    }
    const real = await checkedLanding(rules.join(realParent, rules.relative(parent, path)), use)
    const parts = home.partsOf(real) ?? []
    if (!home.isWindows && parts.length - make.length <= cloudRootLength(parts))
      throw new Refusal(
        'no_folder',
        `${tilde(make[0] ?? path)} does not exist, and only the app of that cloud can make it`,
      )
    return { path, make, real }
  }

  async function allowed(
    path: string,
    use: PathUse,
    missing: 'refuse' | 'allow' | 'make-parents',
  ): Promise<Place> {
    assertNotBlocked(path)
    const real = await realPathOf(path)
    if (real) return { path, real: await checkedLanding(real, use), make: [] }
    if (missing === 'refuse') throw new Refusal('not_found', `${tilde(path)} does not exist`)
    return placeOfMissing(path, use, missing === 'make-parents')
  }

  async function ownText(path: string): Promise<Place | undefined> {
    // A link may lead anywhere.
    const isFile = isOwnText(path) && (await linkStatOf(path))?.isFile()
    return isFile ? { path, real: path, make: [] } : undefined
  }

  async function resolve(raw: string, use: PathUse, existing: boolean): Promise<string> {
    const named = resolveUserPath(raw, home, use)
    const path = await followKnownFolderMove(named, home, existing)
    if (use !== 'write') return path
    // "README" is the whole name of a file that is there.
    const isWholeName = !EXTENSION.test(path) && (await statOf(path))?.isFile()
    return isWholeName ? path : followKnownFolderMove(writablePath(named, home), home, existing)
  }

  return {
    existing: async (raw: string, use: PathUse) =>
      (use === 'read' && (await ownText(raw))) || allowed(await resolve(raw, use, true), use, 'refuse'),
    /** A place that need not exist yet. */
    destination: async (raw: string, use: PathUse, missing: 'allow' | 'make-parents') =>
      allowed(await resolve(raw, use, false), use, missing),
  }
}
