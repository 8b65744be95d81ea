import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { asObject } from '../../../shared/util/json.ts'

/** Network or external volumes, and folders that sync to other computers. */
const NOT_LOCAL_DIR =
  /^\/(?:Volumes|Network|net|mnt|media)(?:\/|$)|\/(?:Library\/(?:CloudStorage|Mobile Documents)|iCloud ?Drive|Dropbox|Google ?Drive|OneDrive)(?:\/|[ -][^/]*(?:\/|$)|$)/i

/** Whether the journal of what was on the screen may be kept in the folder: it must stay on this computer. */
export function journalDirIsLocal(
  dir: string,
  { name, path }: Pick<OperatingSystem, 'name' | 'path'>,
): boolean {
  if (!path.isAbsolute(dir)) return false
  const resolved = path.resolve(dir)
  if (name !== 'win32') return !NOT_LOCAL_DIR.test(resolved)
  const slashed = resolved.replaceAll('\\', '/')
  return !slashed.startsWith('//') && !NOT_LOCAL_DIR.test(slashed.replace(/^[a-z]:(?=\/)/i, ''))
}

/** A picture's size, and where on the screen it was taken. */
interface JournalFrame {
  width: number
  height: number
  x: number
  y: number
  w: number
  h: number
}

export function journalFrameOf(raw: unknown): JournalFrame | null {
  const given = asObject(raw)
  if (!given) return null
  const [width, height, x, y, w, h] = ['width', 'height', 'x', 'y', 'w', 'h'].map((key) => Number(given[key]))
  const frame = { width, height, x, y, w, h } as JournalFrame
  const usable =
    Object.values(frame).every(Number.isFinite) &&
    frame.width >= 1 &&
    frame.height >= 1 &&
    frame.w > 0 &&
    frame.h > 0
  return usable ? frame : null
}
