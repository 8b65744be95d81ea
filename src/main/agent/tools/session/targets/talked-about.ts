import type { SessionRow, ThreadEntry } from '../../../../../shared/loop/situation.ts'
import { normFolder } from './start-match.ts'

const SESSION_HANDLE = /^s\d+$/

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
      ({ tool, state }) => tool === 'session' && (!state || state === 'verified' || state === 'unverified'),
    )
    .flatMap(({ target }) => {
      if (!target) return []
      return SESSION_HANDLE.test(target) ? [target] : startedIn(target, rows, home)
    })
  return [...new Set(targets)]
}
