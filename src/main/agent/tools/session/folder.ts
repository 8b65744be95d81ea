/*
 * Decides where a session starts, and returns either a folder or a receipt that ends the step.
 * `startFolder` only looks folders up; for an agent's new work it may answer with the empty
 * `NEW_FOLDER`, and `folderForNewWork` then supplies a real folder and remembers it for the ask.
 */
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { expandHome } from '../../../../shared/util/expand-home.ts'
import { trimEndChars } from '../../../../shared/util/trim-chars.ts'
import { freshFolder, projectFolder } from '../../../coding/hand-off/project-folders.ts'
import type { ToolReceipt, ToolRunContext } from '../../loop/tool-contract.ts'
import type { SessionToolDeps } from './deps.ts'
import { refusal } from './gates/refusal.ts'
import type { SessionMemory } from './memory.ts'
import { destinationFolder } from './rules/destination-folder.ts'

/**
 * Tells a path from a project name: `~`, a slash, a drive such as `C:\` or a leading double
 * backslash make a path.
 */
const PATH = /^(?:~|\/|[a-z]:[\\/]|\\\\)/i
const NAME_WORDS = 4

/** New work without a folder, which gets one of its own once the agent may start. */
export const NEW_FOLDER = ''

type FolderDeps = Pick<SessionToolDeps, 'home' | 'isBlockedPath' | 'projectByName'>

/** The folder in which a session is to start. */
export async function startFolder(
  { home, isBlockedPath, projectByName }: FolderDeps,
  { step, situation, interpretation }: Pick<ToolRunContext, 'step' | 'situation' | 'interpretation'>,
  isAgent: boolean,
): Promise<string | ToolReceipt> {
  const session = situation.sessions.find(({ id }) => id === step.target)
  // An explicit folder wins over that of the targeted session, and both win over one found in the
  // interpretation.
  const given = trimmedText(step.input.cwd) || session?.cwd || destinationFolder(interpretation, home) || ''
  // Only an agent that has a text gets the marker. A shell, or an agent without a job, starts in
  // the home folder.
  if (!given) return isAgent && step.text?.trim() ? NEW_FOLDER : home
  // Trailing slashes are trimmed on both sides, so home is recognised however it is written and
  // skips the lookup. It is still checked against the blocked paths.
  const isHome = trimEndChars(expandHome(given, home), '/\\') === trimEndChars(home, '/\\')
  const folder = isHome ? home : await (PATH.test(given) ? projectFolder(given, home) : projectByName(given))
  if (!folder)
    return refusal(
      'unknown_folder',
      PATH.test(given)
        ? `there is no folder ${given} in the home folder; find the project with world_search, create the folder with files, or ask the user`
        : `no project is called ${given}; pass its folder as cwd, find it with world_search, or ask the user`,
    )
  return isBlockedPath(folder) ? refusal('not_allowed', `the user has blocked the folder ${folder}`) : folder
}

/** Creates the folder of an ask's new work. A further try of the same work gets the same folder. */
export async function folderForNewWork(
  memory: SessionMemory,
  askId: string,
  work: string,
  home: string,
): Promise<string | ToolReceipt> {
  const name = work.trim().split(/\s+/, NAME_WORDS).join(' ')
  // The lookup uses the full text of the work, not the shortened name, so two jobs that begin
  // alike are remembered separately.
  const folder = memory.workFolder(askId, work) ?? (await freshFolder(name, home))
  if (!folder) return refusal('no_folder', 'name the folder for this work in input.cwd')
  memory.noteWorkFolder(askId, work, folder)
  return folder
}
