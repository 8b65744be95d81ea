/*
 * Derives the texts under which a background task appears, from its title, goal and project. The
 * headline looks for the words of the title inside the user's request and, where they occur in a
 * row, carries on with the words that follow there. If they don't occur, the title stands alone.
 */
import { askUserWords, taskDisplayTitle, withCapitalI } from '../../../../shared/asks/display-title.ts'
import { isDefaultTitle } from '../../../../shared/tasks/states.ts'
import type { BackgroundTask } from '../../../../shared/tasks/task.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { capitalised, wordSet } from '../../../../shared/util/words.ts'

const HEADLINE_MAX_CHARS = 90
/** A headline doesn't end in these. */
const ROW_TRAIL = wordSet('please thanks thank you now ok okay for me')
const OPEN_ENDS = wordSet(
  'a an the and or but to of in on at for with from by my your is that where which so',
)
const SENTENCE_END = /[.!?]["'”’)\]]*$/

type Titled = Pick<BackgroundTask, 'title' | 'goal' | 'projectPath' | 'projectName'>

/** What the user asked for. Jarn adds pages and notes to a goal in paragraphs of their own. */
const taskAskOfGoal = (goal: string) => askUserWords(goal.trim().split(/\n\s*\n/, 1)[0]!)

export const backgroundTaskRequest = ({ goal, title }: Titled) => taskAskOfGoal(goal) || title

export function backgroundTaskTitle({ title, goal, projectPath, projectName }: Titled): string {
  // A default title gives way to the request, while a title of the task's own comes before it.
  const isGeneric = isDefaultTitle(title)
  const request = isGeneric ? taskAskOfGoal(goal) || title : title || taskAskOfGoal(goal) || 'Background task'
  // An empty path has to skip the replacement, because `replaceAll` with an empty search string
  // would insert the name between the characters.
  return taskDisplayTitle(
    projectPath ? request.replaceAll(projectPath, projectName || 'this project') : request,
  )
}

const bare = (word: string) => word.toLowerCase().replace(/[^\p{L}\p{N}']/gu, '')

/** The title, followed by as much of the user's own request as fits. The words of the title are always whole. */
export function backgroundTaskHeadline(task: Titled, limit = HEADLINE_MAX_CHARS): string {
  const title = backgroundTaskTitle(task)
  const titleWords = title.split(' ').map(bare).filter(Boolean)
  const words = oneLine(backgroundTaskRequest(task)).split(' ')
  // Words past the end count as empty and so never equal a title word, which keeps a match from
  // running over the end of the request.
  const start = words.findIndex((_, at) =>
    titleWords.every((titleWord, index) => titleWord === bare(words[at + index] ?? '')),
  )
  // With no title words `every` holds at once and the search returns 0, so the length needs a test
  // of its own.
  if (titleWords.length === 0 || start < 0) return title

  const taken: string[] = []
  let isCut = false
  for (const word of words.slice(start)) {
    // The limit starts to count after the words of the title, so a title longer than `limit` stays
    // whole.
    if (taken.length >= titleWords.length && [...taken, word].join(' ').length > limit) {
      isCut = true
      break
    }
    taken.push(word)
    if (taken.length >= titleWords.length && SENTENCE_END.test(word)) break
  }
  const dropEnd = (dropped: ReadonlySet<string>) => {
    while (taken.length > titleWords.length && dropped.has(bare(taken.at(-1)!))) taken.pop()
  }
  dropEnd(ROW_TRAIL)
  // A cut can fall in the middle of a phrase: "the total of the" loses "the", then "of", and ends
  // in "total…".
  if (isCut) dropEnd(OPEN_ENDS)
  const line = taken.join(' ').replace(isCut ? /[\s,;:(-]+$/ : /[\s,;:(.!?-]+$/, '')
  return capitalised(withCapitalI(line)) + (isCut ? '…' : '')
}
