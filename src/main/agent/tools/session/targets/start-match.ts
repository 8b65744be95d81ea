import type { SessionRow } from '../../../../../shared/loop/situation.ts'
import { expandHome } from '../../../../../shared/util/expand-home.ts'
import { normPath } from '../../../names/path-key.ts'
import {
  AMBIGUOUS_MAX,
  matchSession,
  type SessionMatch,
  type SessionQuery,
} from '../../../targets/match-session.ts'

/** The form in which the folders of sessions are compared. */
export const normFolder = (folder: string, home: string): string => normPath(expandHome(folder.trim(), home))

/** The open session that a start may use: a shell, or a session of the same agent. */
export function startMatch(query: SessionQuery, rows: readonly SessionRow[], home: string): SessionMatch {
  if (query.id?.trim()) return matchSession({ id: query.id }, rows)
  const agent = query.kind || 'claude-code'
  const candidates = rows.filter(({ kind }) => kind === 'shell' || kind === agent)
  if (query.cwd?.trim()) {
    const folder = normFolder(query.cwd, home)
    const ids = candidates.flatMap(({ id, cwd }) => (cwd && normFolder(cwd, home) === folder ? [id] : []))
    if (ids.length > 1) return { kind: 'ambiguous', ids: ids.slice(0, AMBIGUOUS_MAX) }
    return ids[0] ? { kind: 'one', id: ids[0], score: 1 } : { kind: 'none' }
  }
  if (!query.name?.trim()) return { kind: 'none' }
  return matchSession({ name: query.name, ...(query.kind && { kind: query.kind }) }, candidates)
}
