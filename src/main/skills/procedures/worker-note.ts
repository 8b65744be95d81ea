/*
 * Builds the text that tells a worker how to do its task: first the user's own skills that are
 * relevant to the goal, then the matching or selected procedure. The skills are fetched anew for
 * each note, and a failed fetch only leaves them out.
 */
import { relevantSkills, type UserSkill } from '../../../shared/ranking/relevant-skills.ts'
import { procedureNote } from './catalog.ts'

/**
 * Passed on as the limit for the user's skills; a skill of 7,000 characters arrives with 6,000.
 */
const CONTENT_CHARS = 6000

/**
 * Begins with a blank line, so that several skills can be joined with no separator.
 */
const rowOf = ({ name, content }: UserSkill): string =>
  `\n\nHow the user wants such work done (their own instructions "${name}", which come before any other advice):\n${content}`

/** Returns the function that teaches a worker how its kind of work is done. */
export const createSkillNote = (fetchUserSkills: () => Promise<readonly UserSkill[]>) =>
  async function skillNote(goal: string, selected?: readonly { id: string }[]): Promise<string> {
    // A rejection counts as having no skills, because the task must start even when the service
    // can't be reached.
    const own = await fetchUserSkills().catch(() => [])
    // `selected` steers only the procedure; the user's own skills are picked by the goal alone.
    // When neither part has anything to say, the result is an empty string.
    return relevantSkills(goal, own, CONTENT_CHARS).map(rowOf).join('') + procedureNote(goal, selected)
  }
