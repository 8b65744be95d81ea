import {
  lstatSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  realpathSync,
  type Stats,
  statSync,
} from 'node:fs'
import { dirname, join, parse, relative, sep } from 'node:path'
import { attempt } from '../../../../shared/util/attempt.ts'
import type { ChangedFile } from '../verdict.ts'

const LINKS_MAX = 32
const STEPS_MAX = 256
const TEXT_MAX_BYTES = 256 * 1024
/** Windows has a second name for a file, such as "SECRET~1" for "Secret plans". */
const SHORT_NAME = /~\d+(?:\.[^.]*)?$/
const SEPARATORS = sep === '/' ? '/' : /[\\/]/

/** Whether a normalised path is the root or lies below it. */
export function within(root: string, path: string): boolean {
  if (sep === '/') return path === root || path.startsWith(root.endsWith('/') ? root : `${root}/`)
  const rest = relative(root, path)
  return rest !== '..' && !rest.startsWith(`..${sep}`) && !parse(rest).root
}

export type Disk = ReturnType<typeof createDisk>

/** Files that no build tool, test runner or interpreter runs. Of the JSON files, these run only the named ones. */
const NO_CODE =
  /(?:\.(?:txt|md|log|csv|tsv|html?|css|scss|svg|png|jpe?g|gif|webp|ico|pdf|out|diff|patch|map)|[\\/](?:\.env(?:\.\w+)?|\.(?:git|docker|prettier)ignore|\.editorconfig|\.nvmrc|(?!package|composer|deno|tsconfig|jsconfig|babel|project|nx|turbo|angular|nodemon|jest|\.)[\w.-]+\.json))$/i

/** The target of a link, "" for anything else, and null where nothing is. */
type Links = Map<string, string | null>

interface DiskOptions {
  home: string
  /** The links at the home folder and above it, which no decision has to read again. */
  linksToHome: Links
  /** What the same ask has written. */
  writtenBefore?: Iterable<string>
}

/** The file system as one decision sees it. Nothing here throws or writes. */
export function createDisk({ home, linksToHome, writtenBefore = [] }: DiskOptions) {
  const ownLinks: Links = new Map()
  const stats = new Map<string, Stats | undefined>()
  const targets = new Map<string, string | null>()
  const written: string[] = []
  const texts = new Map<string, string>()
  const copies: { from: string; to: string }[] = []
  const built = new Set<string>()
  const changed: ChangedFile[] = []
  const code = [...writtenBefore].filter((path) => !NO_CODE.test(path))

  function statOf(path: string): Stats | undefined {
    if (!stats.has(path))
      stats.set(
        path,
        attempt(() => statSync(path, { throwIfNoEntry: false })),
      )
    return stats.get(path)
  }

  function readLink(path: string): string | null {
    const found = lstatSync(path, { throwIfNoEntry: false })
    return found ? (found.isSymbolicLink() ? readlinkSync(path) : '') : null
  }

  function linkAt(path: string): string | null {
    const links = within(path, home) ? linksToHome : ownLinks
    if (!links.has(path)) links.set(path, attempt(() => readLink(path)) ?? null)
    return links.get(path) ?? null
  }

  /** Where a path lands, also when its end is missing. As in the system, ".." after a link leaves the link's target. */
  function followLinks(path: string): string | null {
    let real = parse(path).root
    const ahead = path.slice(real.length).split(SEPARATORS)
    for (let steps = 0, followed = 0; ahead.length > 0; steps++) {
      if (steps > STEPS_MAX || followed > LINKS_MAX) return null
      const part = ahead.shift()!
      const named = part === '..' ? dirname(real) : join(real, part)
      const next = SHORT_NAME.test(part) ? (attempt(() => realpathSync.native(named)) ?? named) : named
      const link = linkAt(next)
      if (link === null && !ahead.includes('..')) return join(next, ...ahead)
      if (!link) real = next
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

  const forgetWrite = (real: string) => {
    for (const list of [written, code]) if (list.at(-1) === real) list.pop()
  }

  /** The file that a path holds once the line has copied it there. */
  function originalOf(path: string): string | undefined {
    const real = realTarget(path) ?? path
    return copies
      .filter(({ to }) => within(to, real))
      .map(({ from, to }) => from + real.slice(to.length))
      .find((original) => statOf(original))
  }

  return {
    realTarget,
    isRewritten,
    exists: (path: string) =>
      statOf(path) !== undefined || texts.has(realTarget(path) ?? path) || !!originalOf(path),
    isLink: (path: string) => !!linkAt(path),
    entries: (folder: string) => attempt(() => readdirSync(folder)) ?? [],
    /** The names of the folders in a folder, without links. */
    folders: (folder: string) =>
      (attempt(() => readdirSync(folder, { withFileTypes: true })) ?? []).flatMap((entry) =>
        entry.isDirectory() ? entry.name : [],
      ),
    isFolder: (path: string) => statOf(path)?.isDirectory() ?? false,
    /** The line writes here, so what the path holds now says nothing about what will run. */
    noteWrite(real: string, byProject = false): void {
      written.push(real)
      if (!byProject && !NO_CODE.test(real)) code.push(real)
    },
    /** The line writes this text there, so that the file can be judged by it. */
    noteText(real: string, text: string): void {
      // Which of two texts runs may depend on a branch.
      if (texts.has(real)) return
      texts.set(real, text)
      forgetWrite(real)
    },
    noteCopy(from: string, to: string): void {
      // The original may no longer hold what is read from the disk.
      if ([...written, ...texts.keys()].some((each) => within(each, from) || within(from, each))) return
      copies.push({ from, to })
      forgetWrite(to)
    },
    /** A compiler makes it from the project's files. */
    noteBuilt: (real: string) => void built.add(real),
    isBuilt: (path: string) => built.has(realTarget(path) ?? path),
    written: (): readonly string[] => written,
    noteChanged(file: ChangedFile): void {
      const isSame = ({ path }: ChangedFile) => realTarget(path) === realTarget(file.path)
      // The copy that writes it is noted already.
      if (!file.isCovered || !changed.some(isSame)) changed.push(file)
    },
    changed: (): readonly ChangedFile[] => changed,
    /** A written file that a build tool, test runner or interpreter may run. */
    writtenCode: (): string | undefined => code[0],

    /** The text of a small text file that the line leaves alone. */
    read(path: string | null): string | undefined {
      const given = path === null || isRewritten(path) ? undefined : texts.get(realTarget(path) ?? path)
      if (given !== undefined) return given
      if (!path || isRewritten(path)) return undefined
      const file = statOf(path) ? path : originalOf(path)
      const found = file === undefined ? undefined : statOf(file)
      if (!found?.isFile() || found.size > TEXT_MAX_BYTES) return undefined
      const text = attempt(() => readFileSync(file!, 'utf8'))
      return text?.includes('\0') ? undefined : text
    },
  }
}
