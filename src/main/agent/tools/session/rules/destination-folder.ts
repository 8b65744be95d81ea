/*
 * Turns the file destination of an ask's plan into a folder strictly below the home folder, or
 * undefined.
 */
import type { PlanInterpretation } from '../../../../../shared/loop/plan/interpretation.ts'
import { expandHome } from '../../../../../shared/util/expand-home.ts'
import { trimEndChars } from '../../../../../shared/util/trim-chars.ts'

const WINDOWS_PATH = /^(?:[a-z]:|\\\\)/i
const ENDS_AS_FILE = /\.[a-z\d]{1,8}$/i

/** The folder below the home folder that the ask's destination means. */
export function destinationFolder(
  interpretation: Pick<PlanInterpretation, 'destination'> | undefined,
  home: string,
): string | undefined {
  const { kind, id = '' } = interpretation?.destination ?? {}
  const given = id.trim()
  if (kind !== 'file' || !home || !given || [given, home].some((path) => WINDOWS_PATH.test(path)))
    return undefined
  const path = trimEndChars(expandHome(given, home), '/')
  if (!path.startsWith('/') || path.split('/').includes('..')) return undefined
  const folder = ENDS_AS_FILE.test(path) ? path.slice(0, path.lastIndexOf('/')) : path
  return folder.startsWith(`${trimEndChars(home, '/')}/`) ? folder : undefined
}
