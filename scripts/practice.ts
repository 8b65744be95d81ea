import { homedir } from 'node:os'
import { join } from 'node:path'
import { NODE_FLAGS, type Person, sitDown } from '../practice/person.ts'
import { giveUp, projectRoot } from './prepare.ts'

/** Where the practice world keeps everything, and where a second start finds it. */
export const practiceFolder = process.env.JARN_PRACTICE_FOLDER ?? join(homedir(), '.jarn-practice')

/** Starts the Jarn that was built into a folder. */
export const jarnCommandFor = (out: string) =>
  `"${process.execPath}" ${NODE_FLAGS.join(' ')} "${join(out, 'main', 'chromium.js')}"`

export const jarnCommand = jarnCommandFor(join(projectRoot, 'out'))

/** Returns undefined when no practice Mac runs. Exits when one runs on which Jarn is closed. */
export async function sitDownWithJarn(): Promise<Person | undefined> {
  const person = await sitDown(practiceFolder)
  if (person && !(await person.call('jarnRuns')))
    giveUp('Jarn is closed on the practice Mac that runs: "npm start" opens it.')
  return person
}
