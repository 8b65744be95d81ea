import { MODES } from '../../../../src/helper/program/modes/modes.ts'
import type { SystemName } from '../../../../src/platform/operating-system.ts'
import { type BeyondMac, hasWord } from '../beyond.ts'

type OwnMode = () => Promise<{ run(args: string[]): Promise<void> }>

/** The modes that this helper runs in a way of its own, by command name. Their files are loaded on demand. */
export const ownModes = (system: SystemName): Record<string, OwnMode> => ({
  watchbounds: () => import('./watch-bounds.ts'),
  textbounds: () => import('./text-bounds.ts'),
  knock: () => import('./knock.ts'),
  ...(system === 'win32' && { watch: () => import('./watch.ts') }),
})

/** The modes that only one system's helper has. */
const SYSTEMS: Partial<Record<string, SystemName>> = { control: 'darwin', eyes: 'darwin' }

/** The modes that the helper of the system has, with what it has beyond a real one. */
export const modesOf = (system: SystemName, beyond: readonly BeyondMac[]): string[] =>
  [...new Set([...Object.keys(ownModes(system)), ...Object.keys(MODES)])].filter(
    (word) => hasWord(beyond, word) && (SYSTEMS[word] ?? system) === system,
  )
