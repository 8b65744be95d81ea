import { stat } from 'node:fs/promises'
import { oneLine } from '../../../shared/util/one-line.ts'

const SAID_MAX = 200
const OTHER_OWNER = /dubious ownership in repository at '(.+)'/

/** Why git can't open a repository, from its own words. Empty when there is none. */
export async function whyUnreadable(said: string): Promise<string> {
  if (/not a git repository/.test(said)) return ''
  const [, folder] = OTHER_OWNER.exec(said) ?? []
  if (!folder)
    return `Git cannot open the history of this folder: ${oneLine(said.replace(/^fatal: /, ''), SAID_MAX)}`
  // Only one of the two may be another user's.
  const owners = await Promise.all([folder, `${folder}/.git`].map((path) => stat(path).catch(() => null)))
  const owner = owners.some((each) => each?.uid === 0)
    ? 'the administrator (root), as happens after sudo or Docker'
    : 'another user'
  return `${folder} belongs to ${owner}, so git does not open it for you. Make it your own again, then I can help.`
}
