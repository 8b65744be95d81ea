import { homedir } from 'node:os'
import { join } from 'node:path'
import { NODE_FLAGS } from '../practice/person.ts'
import { projectRoot } from './prepare.ts'

/** Where the practice world keeps everything, and where a second start finds it. */
export const practiceFolder = process.env.JARN_PRACTICE_FOLDER ?? join(homedir(), '.jarn-practice')

/** Starts the Jarn that was built into a folder. */
export const jarnCommandFor = (out: string) =>
  `"${process.execPath}" ${NODE_FLAGS.join(' ')} "${join(out, 'main', 'chromium.js')}"`

export const jarnCommand = jarnCommandFor(join(projectRoot, 'out'))
