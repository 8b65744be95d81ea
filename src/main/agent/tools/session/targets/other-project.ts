import type { SessionRow } from '../../../../../shared/loop/situation.ts'
import { projectInAsk } from '../../../../coding/tab-choice/project-in-ask.ts'
import { plainName } from '../../../../projects/registry/project-names.ts'
import { lastSegment, normPath } from '../../../names/path-key.ts'
import type { SessionToolDeps } from '../deps.ts'
import { saidCarries } from './session-words.ts'

/** The folder of the project that the user names for a session, when the session works in another one. */
export async function otherProject(
  { projectByName }: Pick<SessionToolDeps, 'projectByName'>,
  { project = '', cwd = '' }: SessionRow,
  said: string,
  named: string,
): Promise<string | undefined> {
  const name = projectInAsk(said) || (saidCarries(said, named) ? projectInAsk(`the ${named} session`) : '')
  const isOwn = [project, ...cwd.split(/[\\/]/)].some((own) => plainName(own) === plainName(name))
  if (!name || !cwd || isOwn) return undefined
  const folder = await projectByName(name).catch(() => null)
  // A title's words can be part of a project's name, so only the whole name counts.
  if (!folder || plainName(lastSegment(folder)) !== plainName(name)) return undefined
  return `${normPath(cwd)}/`.startsWith(`${normPath(folder)}/`) ? undefined : folder
}
