/*
 * Turns the user model into text in two forms: headed lines for the memory profile, and one spoken
 * answer for each topic. Both pick entries through the views and join them with the same capped
 * list helper. Goals and tasks the user hasn't confirmed are always worded as guesses.
 */
import type { UserModelEntry } from '../../../shared/user-model/entry.ts'
import type { UserModel } from '../../../shared/user-model/fold.ts'
import { activeUserTasks, openUserGoals, surfacedHelpAreas } from '../../../shared/user-model/views.ts'

/** How many guessed goals an answer names. */
export const GUESSES_SAID = 3

export type UserModelTopic = UserModelEntry['kind']

const list = (entries: readonly UserModelEntry[], max: number, show = ({ text }: UserModelEntry) => text) =>
  entries.slice(0, max).map(show).join('; ')

const markingGuesses = ({ text, confirmed }: UserModelEntry) => (confirmed ? text : `${text} (my guess)`)

/** The lines of the memory profile. */
export function userModelLines(model: UserModel, { maxPerLine = 4, helpMin = 2 } = {}): string[] {
  // The floor of 1 matters because a negative end makes slice count from the back: -1 would list
  // everything but the last entry.
  const max = Math.max(1, maxPerLine)
  return Object.entries({
    Goals: list(openUserGoals(model), max, markingGuesses),
    'Working on': list(activeUserTasks(model), max, markingGuesses),
    'Needs help with': list(surfacedHelpAreas(model, helpMin), max),
  }).flatMap(([heading, text]) => (text ? `${heading}: ${text}` : []))
}

function goalsAnswer(model: UserModel): string {
  const goals = openUserGoals(model)
  // Past this check at least one of the two groups below has an entry, so the joined answer has a
  // sentence.
  if (goals.length === 0) return "I don't have a goal saved for you yet. Tell me one and I'll keep it."
  const stated = list(
    goals.filter(({ confirmed }) => confirmed),
    4,
  )
  const guessed = list(
    goals.filter(({ confirmed }) => !confirmed),
    GUESSES_SAID,
  )
  return [
    stated && `Your goals: ${stated}.`,
    guessed &&
      `${stated ? 'I also think' : 'My guess is'} you're going for ${guessed}. Say so if that's wrong.`,
  ]
    .filter(Boolean)
    .join(' ')
}

export function userModelAnswer(model: UserModel, topic: UserModelTopic): string {
  if (topic === 'goal') return goalsAnswer(model)
  if (topic === 'task') {
    const tasks = list(activeUserTasks(model), 4, markingGuesses)
    return tasks ? `You're working on ${tasks}.` : "I don't have anything saved as in progress right now."
  }
  // One sighting is enough when the user asks directly, while the profile asks for two by default.
  const areas = list(surfacedHelpAreas(model, 1), 3)
  return areas
    ? `You get stuck most with ${areas}.`
    : "I haven't seen you get stuck anywhere often enough to say."
}
