import type { SessionRow, ThreadEntry } from '../../../../../shared/loop/situation.ts'
import { normFolder } from './start-match.ts'

const SESSION_HANDLE = /^s\d+$/
const USED = ['verified', 'unverified', 'blocked']

/** The session that was started in a folder, by which the thread names a start. A long path ends in "…". */
function startedIn(folder: string, rows: readonly SessionRow[], home: string): string[] {
  const wanted = normFolder(folder.replace(/…$/, ''), home)
  const inFolder = rows.filter(({ cwd }) => {
    const own = cwd ? normFolder(cwd, home) : ''
    return folder.endsWith('…') ? own.startsWith(wanted) : own === wanted
  })
  const agents = inFolder.filter(({ kind }) => kind !== 'shell')
  const [only, ...others] = agents.length > 0 ? agents : inFolder
  return only && others.length === 0 ? [only.id] : []
}

/**
 * The sessions that the conversation has used, newest first. `since` is the start of this launch, before which the same
 * handle meant another session.
 */
export function sessionsTalkedAbout(
  thread: readonly ThreadEntry[],
  since: number,
  rows: readonly SessionRow[],
  home: string,
): string[] {
  const targets = thread
    .filter(({ at }) => Date.parse(at) >= since)
    .toReversed()
    .flatMap(({ steps }) => steps.toReversed())
    .filter(
      // A blocked send has met a question of this session, or waits for the user's yes.
      ({ tool, state }) => tool === 'session' && (!state || USED.includes(state)),
    )
    .flatMap(({ target }) => {
      if (!target) return []
      return SESSION_HANDLE.test(target) ? [target] : startedIn(target, rows, home)
    })
  return [...new Set(targets)]
}
