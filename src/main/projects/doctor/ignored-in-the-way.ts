import { lstat } from 'node:fs/promises'
import { join } from 'node:path'
import { isRegenerable } from '../../safety/commands/places/targets.ts'
import { type DoctorGit, namesIn } from './doctor-git.ts'

const RAW = ['--raw', '--no-renames', '-z']
/** A change that leaves a file or a link. A submodule's folder keeps what lies in it. */
const WRITTEN = /:\d+ 1[02]0\d{3} \S+ \S+ [A-Z]\0([^\0]+)\0/g
const IGNORED = ['ls-files', '--others', '--ignored', '--exclude-standard', '-z']
const LIST_MAX_BYTES = 256 * 1024 * 1024

type Kind = 'folder' | 'file' | 'none'

/**
 * Whether the upstream branch has lost commits that the user's branch still has. A rebase leaves those out, by the fork
 * point.
 */
async function isTakenBack(git: DoctorGit, root: string): Promise<boolean> {
  // Git fails where it finds no fork point.
  const forkPoint = await git.read(root, ['merge-base', '--fork-point', '@{upstream}', 'HEAD'])
  return forkPoint !== '' && forkPoint !== (await git.run(root, ['rev-parse', '@{upstream}']))
}

/**
 * Lists the ignored folders that have a file's place in the join with the upstream branch, and the ignored files that
 * have a folder's. Git would delete them, and they could not be put back. A folder ends with a slash.
 */
export async function ignoredInTheWay(git: DoctorGit, root: string): Promise<string[]> {
  const incoming =
    (await git.run(root, ['rev-list', '--max-count=1', 'HEAD..@{upstream}'])) ||
    (await isTakenBack(git, root))
  const changes = await Promise.all([
    // Without new commits, git leaves the user's own as they are.
    incoming && git.run(root, ['diff', ...RAW, 'HEAD', '@{upstream}', '--']),
    incoming && git.run(root, ['log', ...RAW, '--format=', '@{upstream}..HEAD', '--']),
    // Git lays the user's uncommitted changes aside first, which brings back the files that they have deleted.
    git.run(root, ['diff', ...RAW, '-R', 'HEAD', '--']),
  ])
  const kinds = new Map<string, Kind>()
  async function kindOf(path: string): Promise<Kind> {
    const known = kinds.get(path)
    if (known) return known
    const kind = await lstat(join(root, path)).then(
      (stats) => (stats.isDirectory() ? 'folder' : 'file'),
      () => 'none' as const,
    )
    kinds.set(path, kind)
    return kind
  }
  const places = new Set<string>()
  for (const [, path = ''] of changes.join('').matchAll(WRITTEN)) {
    const ends = [...path.matchAll(/\//g)].map(({ index }) => index)
    let kind: Kind = 'folder'
    for (const end of ends) {
      const parent = path.slice(0, end)
      kind = await kindOf(parent)
      if (kind === 'file') places.add(parent)
      if (kind !== 'folder') break
    }
    if (kind === 'folder' && (await kindOf(path)) === 'folder') places.add(`${path}/`)
  }
  if (places.size === 0) return []

  const ignoredAt = async (at: Iterable<string>, ...options: string[]) => {
    const paths = [...at].map((path) => `:(top,literal,icase)${path}`)
    return namesIn(
      await git.run(root, [...IGNORED, ...options, '--', ...paths], { maxBytes: LIST_MAX_BYTES }),
    )
  }
  const inTheWay: string[] = []
  for (const path of await ignoredAt(places, '--directory')) {
    const files = path.endsWith('/') && !isRegenerable(path) ? await ignoredAt([path]) : [path]
    if (files.some((file) => !isRegenerable(file))) inTheWay.push(path)
  }
  return inTheWay
}
