import { MODES } from '../../../../src/helper/program/modes/modes.ts'
import type { SystemName } from '../../../../src/platform/operating-system.ts'
import { type BeyondMac, hasWord } from '../beyond.ts'

/** The modes that the practice Mac runs in a way of its own, by command name. Their files are loaded on demand. */
export const OWN_MODES: Record<string, () => Promise<{ run(args: string[]): Promise<void> }>> = {
  eyes: () => import('./eyes.ts'),
  control: () => import('./control.ts'),
  watch: () => import('./watch.ts'),
  watchbounds: () => import('./watch-bounds.ts'),
  textbounds: () => import('./text-bounds.ts'),
  knock: () => import('./knock.ts'),
}

/** Only the helper of Windows has it. */
const WINDOWS_MODE = 'watch'

/** The modes that the helper of the system has, with what it has beyond a real one. */
export const modesOf = (system: SystemName, beyond: readonly BeyondMac[]): string[] =>
  [...new Set([...Object.keys(OWN_MODES), ...Object.keys(MODES)])].filter(
    (word) => hasWord(beyond, word) && (word !== WINDOWS_MODE || system === 'win32'),
  )
