import { MODES } from '../../../../src/helper/program/modes/modes.ts'
import type { SystemName } from '../../../../src/platform/operating-system.ts'
import { type BeyondMac, hasWord } from '../beyond.ts'

/** The modes that the practice Mac runs in a way of its own, by command name. Their files are loaded on demand. */
export const OWN_MODES: Record<string, () => Promise<{ run(args: string[]): Promise<void> }>> = {
  eyes: () => import('./eyes.ts'),
  watch: () => import('./watch.ts'),
  watchbounds: () => import('./watch-bounds.ts'),
  textbounds: () => import('./text-bounds.ts'),
  knock: () => import('./knock.ts'),
}

/** The modes that only one system's helper has. */
const SYSTEMS: Partial<Record<string, SystemName>> = { control: 'darwin', watch: 'win32' }

/** The modes that the helper of the system has, with what it has beyond a real one. */
export const modesOf = (system: SystemName, beyond: readonly BeyondMac[]): string[] =>
  [...new Set([...Object.keys(OWN_MODES), ...Object.keys(MODES)])].filter(
    (word) => hasWord(beyond, word) && (SYSTEMS[word] ?? system) === system,
  )
