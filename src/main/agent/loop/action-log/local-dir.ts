import { posix } from 'node:path'

const SYNCED_UNDER = ['/library/mobile documents', '/library/cloudstorage']
const NETWORK_ROOTS = ['volumes', 'net', 'network']
const SYNCED_SEGMENTS = [
  'dropbox',
  'onedrive',
  'google drive',
  'my drive',
  'icloud drive',
  'iclouddrive',
  'box sync',
]
const SYNCED_PREFIXES = ['dropbox (', 'onedrive - ', 'onedrive-']

const isSyncedSegment = (segment: string): boolean =>
  SYNCED_SEGMENTS.includes(segment) || SYNCED_PREFIXES.some((prefix) => segment.startsWith(prefix))

/** Whether a folder is an absolute path that is neither synced to a cloud service nor on a network volume. */
export function isLocalDir(dir: string): boolean {
  const path = /^[a-z]:[\\/]/i.test(dir) ? dir.slice(2).replaceAll('\\', '/') : dir
  if (!path.startsWith('/')) return false
  const normal = posix.normalize(`${path}/`).toLowerCase()
  const segments = normal.split('/').filter(Boolean)
  return !(
    SYNCED_UNDER.some((root) => normal.includes(`${root}/`)) ||
    NETWORK_ROOTS.includes(segments[0] ?? '') ||
    segments.some(isSyncedSegment)
  )
}
