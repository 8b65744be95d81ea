import {
  DELETE_RE,
  LIST_RES,
  LOOSE_OPEN_RE,
  NO_NAME_RE,
  NOUN,
  OPEN_RE,
  RESUME_RE,
  RESUME_VETO_RE,
  SAVE_RES,
  UNLIKELY_NAME_RE,
} from './patterns.ts'
import { cleanWorkspaceName } from './workspace-name.ts'

/** What an ask wants of the saved workspaces. */
export type WorkspaceIntent =
  | { kind: 'list' }
  /** The name is empty when none was given. */
  | { kind: 'save'; name: string }
  /** Strict when the ask called it a workspace, and exact when only a workspace of exactly this name is meant. */
  | { kind: 'open'; query: string; strict: boolean; exact?: true }
  | { kind: 'delete'; query: string; exact?: true }

/** The router's verdict on a workspace ask. */
export interface WorkspaceVerdict {
  kind: string
  name: string
}

const ASK_MAX = 200

const CLOSING_WORDS =
  /(?:[\s,;]+(?:(?:please|for me|for (?:later|now|tomorrow)|again|now|at once|once (?:more|again)|thanks|thank you|will you|ok|okay)\b[\s,;.!?]*)+|[\s.!?]+)$/i
/** A quoted name may hold any words, such as "Save the date". */
const OPEN_QUOTED = new RegExp(`^open my ${NOUN} ["“](.+)["”]$`, 'i')
const NOUN_AT_END = new RegExp(String.raw`\s*\b${NOUN}$`, 'i')

/** The name by which an ask to open or delete a workspace calls it. */
function queryIn({ groups = {} }: RegExpExecArray): { query: string; exact?: true } {
  const said = groups.before ?? groups.after ?? ''
  if (NO_NAME_RE.test(said)) return { query: '' }
  return { query: cleanWorkspaceName(said), ...(UNLIKELY_NAME_RE.test(said) && { exact: true }) }
}

/** Reads an ask that is a command for workspaces and nothing more. */
export function matchWorkspaceAsk(asked: string): WorkspaceIntent | undefined {
  const quoted = OPEN_QUOTED.exec(asked.trim())?.[1]
  if (quoted) return { kind: 'open', query: quoted, strict: true, exact: true }
  if (asked.length > ASK_MAX) return undefined
  const ask = asked.trim().replace(CLOSING_WORDS, '')
  if (LIST_RES.some((list) => list.test(ask))) return { kind: 'list' }
  for (const save of SAVE_RES) {
    const saved = save.exec(ask)
    if (saved)
      return { kind: 'save', name: cleanWorkspaceName(saved.groups?.after ?? saved.groups?.before ?? '') }
  }
  const deleted = DELETE_RE.exec(ask)
  if (deleted) return { kind: 'delete', ...queryIn(deleted) }
  const opened = OPEN_RE.exec(ask)
  if (opened) return { kind: 'open', ...queryIn(opened), strict: true }
  const named =
    LOOSE_OPEN_RE.exec(ask)?.[1] ?? (RESUME_VETO_RE.test(ask) ? '' : RESUME_RE.exec(ask)?.[1]) ?? ''
  const query = UNLIKELY_NAME_RE.test(named) ? '' : cleanWorkspaceName(named.replace(NOUN_AT_END, ''))
  return query ? { kind: 'open', query, strict: false } : undefined
}

/** Combines the ask's words with the router's verdict. */
export function workspaceIntentForVerdict(
  reading: WorkspaceIntent | undefined,
  { kind, name: given }: WorkspaceVerdict,
): WorkspaceIntent | undefined {
  const name = given.trim().replace(/\s+/g, ' ')
  if (kind === 'look' || kind === 'answer')
    return !name || reading?.kind === 'list' ? { kind: 'list' } : undefined
  if (reading) {
    if (name && reading.kind === 'open') return { kind: 'open', query: name, strict: true }
    if (name && reading.kind === 'delete') return { kind: 'delete', query: name }
    return reading
  }
  if (kind === 'create') return { kind: 'save', name }
  if (kind === 'change' || kind === 'converse') return undefined
  return { kind: 'open', query: name, strict: true }
}
