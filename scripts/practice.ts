import { homedir } from 'node:os'
import { join } from 'node:path'
import { projectRoot } from './prepare.ts'

/** Where the practice world keeps everything, and where a second start finds it. */
export const practiceFolder = process.env.JARN_PRACTICE_FOLDER ?? join(homedir(), '.jarn-practice')

/**
 * Starts the Jarn that was built into a folder. Node's default, 1 MB for new objects, makes garbage collection take a
 * third of Jarn's processor time in its first minutes.
 */
export const jarnCommandFor = (out: string) =>
  `"${process.execPath}" --min-semi-space-size=8 "${join(out, 'main', 'chromium.js')}"`

export const jarnCommand = jarnCommandFor(join(projectRoot, 'out'))
