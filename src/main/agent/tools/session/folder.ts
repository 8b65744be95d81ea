import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { expandHome } from '../../../../shared/util/expand-home.ts'
import { trimEndChars } from '../../../../shared/util/trim-chars.ts'
import { freshFolder, projectFolder } from '../../../coding/hand-off/project-folders.ts'
import type { ToolReceipt, ToolRunContext } from '../../loop/tool-contract.ts'
import type { SessionToolDeps } from './deps.ts'
import { refusal } from './gates/refusal.ts'
import { destinationFolder } from './rules/destination-folder.ts'

const PATH = /^(?:~|\/|[a-z]:[\\/]|\\\\)/i
const NAME_WORDS = 4

type FolderDeps = Pick<SessionToolDeps, 'home' | 'isBlockedPath' | 'projectByName'>

/** The folder in which a session is to start. New work without one gets a folder of its own. */
export async function startFolder(
  { home, isBlockedPath, projectByName }: FolderDeps,
  { step, situation, interpretation }: ToolRunContext,
  isAgent: boolean,
): Promise<string | ToolReceipt> {
  const session = situation.sessions.find(({ id }) => id === step.target)
  const given = trimmedText(step.input.cwd) || session?.cwd || destinationFolder(interpretation, home) || ''
  if (!given) {
    if (!isAgent || !step.text?.trim()) return home
    const name = step.text.trim().split(/\s+/, NAME_WORDS).join(' ')
    return (
      (await freshFolder(name, home)) ?? refusal('no_folder', 'name the folder for this work in input.cwd')
    )
  }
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
