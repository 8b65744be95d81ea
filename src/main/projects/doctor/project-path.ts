import type { OperatingSystem } from '../../../platform/operating-system.ts'

const PATH_CHARS = 400
/** Such as "PROGRA~1". */
const WIN_SHORT_NAME = /^[^~.]{1,6}~\d{1,6}(?:\.[^~.]{1,3})?$/

/** Checks a project folder's path that came from outside. Returns it in its normal form, or null. */
export function validateProjectPath(
  { name, path }: Pick<OperatingSystem, 'name' | 'path'>,
  given: unknown,
): string | null {
  const text = typeof given === 'string' ? given.trim() : ''
  if (!text || text.length > PATH_CHARS || text.includes('\0') || !path.isAbsolute(text)) return null
  const segments = text.split(name === 'win32' ? /[\\/]/ : '/')
  const hasTilde = (segment: string) =>
    // The folder of iCloud Drive is called "com~apple~CloudDocs".
    name === 'win32' ? segment.includes('~') && !WIN_SHORT_NAME.test(segment) : segment.startsWith('~')
  const isUsable = (segment: string) => segment !== '..' && !hasTilde(segment)
  return segments.every(isUsable) ? path.normalize(text) : null
}
