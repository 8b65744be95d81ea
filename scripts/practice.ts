import { homedir } from 'node:os'
import { join } from 'node:path'
import { projectRoot } from './prepare.ts'

/** Where the practice world keeps everything, and where a second start finds it. */
export const practiceFolder = process.env.JARN_PRACTICE_FOLDER ?? join(homedir(), '.jarn-practice')

/** Starts the Jarn that was built. */
export const jarnCommand = `"${process.execPath}" "${join(projectRoot, 'out/main/chromium.js')}"`
