import { MODES } from '../../../../src/helper/program/modes/modes.ts'

/** The persistent modes that only the practice Mac has, by command name. Their files are loaded on demand. */
export const OWN_MODES: Record<string, () => Promise<{ run(args: string[]): Promise<void> }>> = {
  eyes: () => import('./eyes.ts'),
  control: () => import('./control.ts'),
  watch: () => import('./watch.ts'),
  watchbounds: () => import('./watch-bounds.ts'),
  textbounds: () => import('./text-bounds.ts'),
  knock: () => import('./knock.ts'),
  // The only system tool that keeps running.
  '--tool': () => import('../../simulator/xcodebuild.ts'),
}

export const isMode = (word: string): boolean => Object.hasOwn(OWN_MODES, word) || Object.hasOwn(MODES, word)
