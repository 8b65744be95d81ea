import { isWithin } from '../../../shared/util/is-within.ts'
import { type Act, folderOf, instructsAgents, questionOf } from './act.ts'

/** One kind of act in one place, for which a single answer holds. */
interface Scope {
  does: string
  /** From "~". A move has two. */
  folders: readonly string[]
  /** Ends the question. Empty when the answer holds for nothing else. */
  covers: string
}

export type Answer = 'yes' | 'no' | 'no_answer'

/** An answer for the home folder itself holds for none of its subfolders. */
const holdsFor = (given: string, folder: string) => (given === '~' ? folder === '~' : isWithin(folder, given))

/** What the user has answered about the acts of one ask. `own` has what the ask itself has written or moved. */
export function createAnswers(own: ReadonlySet<string>) {
  const scopes: Record<Answer, Scope[]> = { yes: [], no: [], no_answer: [] }
  const approved = new Set<string>()

  /** The folder, or the one around it that was there before the ask. */
  function oldFolder(folder: string): string {
    return own.has(folder) && folder.includes('/') ? oldFolder(folderOf(folder)) : folder
  }

  function scopeOf(act: Act): Scope {
    const { does } = act
    // The question shows the text for which the answer is meant.
    if (instructsAgents(act)) return { does, folders: [], covers: '' }
    switch (does) {
      case 'create':
      case 'edit': {
        const folder = oldFolder(folderOf(act.at.shown))
        const what = does === 'create' ? 'all new files' : 'changes to all files'
        return { does, folders: [folder], covers: `${what} in ${folder}` }
      }
      case 'move': {
        const [from, to] = [act.at, act.to].map(({ shown }) => oldFolder(folderOf(shown))) as [string, string]
        return holdsFor(from, to)
          ? { does, folders: [from, from], covers: `everything that moves within ${from}` }
          : { does, folders: [from, to], covers: `everything that goes from ${from} to ${to}` }
      }
      case 'command':
      case 'build':
        return { does: 'command', folders: [act.at.shown], covers: `harmless commands in ${act.at.shown}` }
      case 'delegate':
      case 'work':
        return { does: 'work', folders: [act.at.shown], covers: `all work in ${act.at.shown}` }
      case 'close':
        return { does, folders: [], covers: 'all apps' }
      case 'add':
        return { does, folders: [], covers: 'all new entries in apps' }
      case 'remind':
        return { does, folders: [], covers: 'all reminders and timers' }
      default:
        return { does, folders: [], covers: '' }
    }
  }

  function has(answer: Answer, act: Act): boolean {
    const { does, folders, covers } = scopeOf(act)
    return (
      covers !== '' &&
      scopes[answer].some(
        (given) => given.does === does && folders.every((folder, at) => holdsFor(given.folders[at]!, folder)),
      )
    )
  }

  return {
    /** Whether the user has seen this very act and approved it. */
    hasApproved: (act: Act): boolean => approved.has(questionOf(act)),
    /** Whether an answer holds for the act. */
    has: (answer: Answer, act: Act): boolean =>
      (answer === 'yes' && approved.has(questionOf(act))) || has(answer, act),

    /** Asks about the act, and says what else the answer holds for. */
    question(act: Act): string {
      const { covers } = scopeOf(act)
      return covers ? `${questionOf(act)} Your answer covers ${covers}.` : questionOf(act)
    },

    add(act: Act, answer: Answer): void {
      if (answer === 'yes') approved.add(questionOf(act))
      scopes[answer].push(scopeOf(act))
    },
  }
}
