import { lstatSync, readdirSync, readFileSync, readlinkSync, statSync } from 'node:fs'
import { dirname, join, parse, relative, sep } from 'node:path'
import { attempt } from '../../../../shared/util/attempt.ts'

const LINKS_MAX = 32
const STEPS_MAX = 256
const TEXT_MAX_BYTES = 256 * 1024
const SEPARATORS = sep === '/' ? '/' : /[\\/]/

/** Whether a normalised path is the root or lies below it. */
export function within(root: string, path: string): boolean {
  if (sep === '/') return path === root || path.startsWith(root.endsWith('/') ? root : `${root}/`)
  const rest = relative(root, path)
  return rest !== '..' && !rest.startsWith(`..${sep}`) && !parse(rest).root
}

export type Disk = ReturnType<typeof createDisk>

/** The file system as one decision sees it. Nothing here throws or writes. */
export function createDisk() {
  const links = new Map<string, string | undefined>()
  const targets = new Map<string, string | null>()
  const written: string[] = []
  const statOf = (path: string) => attempt(() => statSync(path, { throwIfNoEntry: false }))

  function linkAt(path: string): string | undefined {
    if (!links.has(path))
      links.set(
        path,
        attempt(() =>
          lstatSync(path, { throwIfNoEntry: false })?.isSymbolicLink() ? readlinkSync(path) : undefined,
        ),
      )
    return links.get(path)
  }

  /** Where a path lands, also when its end is missing. As in the system, ".." after a link leaves the link's target. */
  function followLinks(path: string): string | null {
    let real = parse(path).root
    const ahead = path.slice(real.length).split(SEPARATORS)
    for (let steps = 0, followed = 0; ahead.length > 0; steps++) {
      if (steps > STEPS_MAX || followed > LINKS_MAX) return null
      const part = ahead.shift()!
      const next = part === '..' ? dirname(real) : join(real, part)
      const link = linkAt(next)
      if (link === undefined) real = next
      else {
        const { root } = parse(link)
        real = root || real
        ahead.unshift(...link.slice(root.length).split(SEPARATORS))
        followed++
      }
    }
    return real
  }

  function realTarget(path: string): string | null {
    if (!targets.has(path)) targets.set(path, followLinks(path))
    return targets.get(path) ?? null
  }

  const isRewritten = (path: string) => written.some((root) => within(root, realTarget(path) ?? root))

  return {
    realTarget,
    isRewritten,
    exists: (path: string) => statOf(path) !== undefined,
    isLink: (path: string) => linkAt(path) !== undefined,
    entries: (folder: string) => attempt(() => readdirSync(folder)) ?? [],
    isFolder: (path: string) => statOf(path)?.isDirectory() ?? false,
    /** The line writes here, so what the path holds now says nothing about what will run. */
    noteWrite: (real: string) => void written.push(real),

    /** The text of a small text file that the line leaves alone. */
    read(path: string | null): string | undefined {
      const stats = path ? statOf(path) : undefined
      if (!path || !stats?.isFile() || stats.size > TEXT_MAX_BYTES || isRewritten(path)) return undefined
      const text = attempt(() => readFileSync(path, 'utf8'))
      return text?.includes('\0') ? undefined : text
    },
  }
}
