import type { JobChange } from '../../../shared/daily/scheduled-job.ts'
import { ellipsize } from '../../../shared/util/cut-text.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { capitalised } from '../../../shared/util/words.ts'
import { isPublic } from './usual-folders.ts'

export interface ActPlace {
  path: string
  /** The path as the user reads it, from "~". */
  shown: string
}

export type FileAct =
  /** Writes a new file or folder. `text` is what would stand there, or the command that writes it. */
  | { does: 'create'; at: ActPlace; text?: string }
  /** Writes into a file that exists. `beside` has the names in its folder. */
  | { does: 'edit'; at: ActPlace; text?: string; beside?: readonly string[] }
  /** Moves, copies or renames a file or folder. */
  | { does: 'move'; at: ActPlace; to: ActPlace; beside?: readonly string[]; isCopy?: boolean }

/** An act that a plan is about to do on this computer. */
export type Act =
  | FileAct
  /** Makes an empty folder. */
  | { does: 'mkdir'; at: ActPlace }
  /** Runs the code of a project. */
  | { does: 'build'; at: ActPlace }
  /**
   * Runs a line in the user's terminal. `files` are what it does with files outside a project. `installs` tells that it
   * installs packages.
   */
  | { does: 'command'; at: ActPlace; line: string; files?: readonly FileAct[]; installs?: boolean }
  /** Closes an app or its window. */
  | { does: 'close'; app: string }
  /** Gives a coding agent this job. */
  | { does: 'delegate'; at: ActPlace; agent: string; text: string }
  /** Starts background work in a copy of a project, whose changes the user applies later. */
  | {
      does: 'work'
      at: ActPlace
      text: string
      /** It goes to work that the user has ordered there before. */
      continues?: boolean
    }
  /** Makes an entry in an app, such as a note. */
  | { does: 'add'; text: string }
  /** Sets a reminder or a timer. */
  | { does: 'remind'; text: string }
  /**
   * Has Jarn do something by itself later, once or again and again. `reminds` tells that it only reminds the user, and `changes`
   * names the scheduled job that does it in place of its old task.
   */
  | { does: 'repeat'; text: string; reminds?: boolean; changes?: string }
  /** Changes one of the user's scheduled jobs. */
  | { does: 'job'; change: JobChange; name: string }

/** Coding agents follow these files in every later session. */
const INSTRUCTS =
  /(?:^|[\\/])(?:(?:claude|agents?|gemini|skill|copilot-instructions)(?:\.local)?\.md|\.(?:cursor|windsurf|cline)?rules|\.(?:claude|cursor|codex|agents|github[\\/]instructions)[\\/].+)$/i

/** Whether the act writes or places a file that coding agents obey. */
export const instructsAgents = (act: Act): boolean =>
  ((act.does === 'create' || act.does === 'edit') && INSTRUCTS.test(act.at.shown)) ||
  (act.does === 'move' && [act.at, act.to].some(({ shown }) => INSTRUCTS.test(shown)))

export const folderOf = (path: string): string => path.replace(/[\\/][^\\/]*$/, '')

const SHOWN_MAX = 300
const quoteOf = (text = '') => (text.trim() ? ` "${ellipsize(oneLine(text), SHOWN_MAX)}"` : '')

const placeName = ({ shown }: ActPlace) => (shown === '~' ? 'your home folder' : shown)

/** The folder alone where the name stays. */
function placeOf({ at, to }: FileAct & { does: 'move' }): ActPlace {
  const [from, name] = [at, to].map(({ shown }) => shown.slice(folderOf(shown).length))
  return from === name ? { path: folderOf(to.path), shown: folderOf(to.shown) } : to
}

/** Asks about the act, without saying what else the answer holds for. */
export function questionOf(act: Act): string {
  switch (act.does) {
    case 'create':
      return `Write ${act.at.shown}?${instructsAgents(act) || isPublic(act.at.shown) ? quoteOf(act.text) : ''}`
    case 'mkdir':
      return `Make the folder ${act.at.shown}?`
    case 'edit':
      return `Write this into ${act.at.shown}?${quoteOf(act.text)}`
    case 'move':
      return `${act.isCopy ? 'Copy' : 'Move'} ${act.at.shown} to ${placeName(placeOf(act))}?`
    case 'build':
      return `Run the build of ${placeName(act.at)}?`
    case 'command':
      return `Run this in ${placeName(act.at)}?${quoteOf(act.line)}`
    case 'close':
      return `Close ${act.app}?`
    case 'delegate':
      return `Let ${act.agent} do this in ${placeName(act.at)}?${quoteOf(act.text)}`
    case 'work':
      return `Start this background work in ${placeName(act.at)}?${quoteOf(act.text)}`
    case 'add':
      return `Add this?${quoteOf(act.text)}`
    case 'remind':
    case 'repeat':
      return 'changes' in act && act.changes
        ? `Change the job${quoteOf(act.changes)} to this?${quoteOf(act.text)}`
        : `Set this for later?${quoteOf(act.text)}`
    case 'job':
      return `${capitalised(act.change)} the job${quoteOf(act.name)}?`
  }
}
