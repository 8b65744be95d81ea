import {
  BARE_SAVE_RES,
  CONDITION_RE,
  DELETE_RE,
  DOOR_HEAD_RE,
  DOOR_LIST_RE,
  EXPLAIN_VETO_RE,
  LIST_QUESTION_RE,
  LIST_RE,
  LOOSE_OPEN_COMPOUND_RE,
  LOOSE_OPEN_RE,
  NAME_BEHIND_NOUN,
  NOUN,
  OPEN_RE,
  POSSESSIVE_RE,
  RESUME_RE,
  RESUME_VETO_RE,
  SAVE_NAME_AFTER_AS,
  SAVE_NAME_BEFORE_NOUN,
} from './patterns.ts'
import { cleanWorkspaceName } from './workspace-name.ts'

/** What an ask wants of the saved workspaces. */
export type WorkspaceIntent =
  | { kind: 'list' }
  /** The name is empty when none was given. */
  | { kind: 'save'; name: string }
  /** Strict when the ask called it a workspace, and exact when it quoted the whole name. */
  | { kind: 'open'; query: string; strict: boolean; exact?: true }
  | { kind: 'delete'; query: string }

/** The router's verdict on a workspace ask. */
export interface WorkspaceVerdict {
  kind: string
  name: string
}

const ASK_MAX = 200

const CLOSING_WORDS =
  /[\s,;]+(?:(?:please|for me|again|now|thanks|thank you|will you|ok|okay)\b[\s,;.!?]*)+$/i
const NAMED = new RegExp(String.raw`\b${NOUN}\s+(?:called|named|for)\s+(.+)$`, 'i')
const NOUN_THEN_NAME = new RegExp(`^${NAME_BEHIND_NOUN}`, 'iu')
const COMMAND = new RegExp(`${DOOR_HEAD_RE.source}\\s+`, 'iu')
const FROM_NOUN_ON = new RegExp(String.raw`\s*\b${NOUN}\b.*$`, 'i')
/** A quoted name may hold any words, such as "Save the date". */
const OPEN_QUOTED = new RegExp(`^open my ${NOUN} ["“](.+)["”]$`, 'i')
const LEADING_WORDS = /^(?:all (?:of )?(?=(?:my|our|the)\s))?(?:(?:my|our|the|this|that|saved)\s+)+/i

/** The name of the workspace that an ask speaks of. */
function stripToQuery(ask: string): string {
  const text = ask.trim().replace(CLOSING_WORDS, '')
  const rest = text.replace(COMMAND, '').replace(LEADING_WORDS, '')
  const name = (NAMED.exec(text) ?? NOUN_THEN_NAME.exec(rest))?.[1]
  return cleanWorkspaceName(name ?? rest.replace(FROM_NOUN_ON, ''))
}

export function matchWorkspaceAsk(asked: string): WorkspaceIntent | undefined {
  const ask = asked.trim()
  const quoted = OPEN_QUOTED.exec(ask)?.[1]
  if (quoted) return { kind: 'open', query: quoted, strict: true, exact: true }
  if (!ask || ask.length > ASK_MAX || EXPLAIN_VETO_RE.test(ask)) return undefined
  const isOwn = POSSESSIVE_RE.test(ask)
  if (isOwn && LIST_RE.test(ask)) return { kind: 'list' }
  if (LIST_QUESTION_RE.test(ask)) return { kind: 'list' }
  if (isOwn && DELETE_RE.test(ask.replace(CLOSING_WORDS, '')))
    return { kind: 'delete', query: stripToQuery(ask) }
  for (const named of [SAVE_NAME_BEFORE_NOUN, SAVE_NAME_AFTER_AS]) {
    const name = cleanWorkspaceName(named.exec(ask)?.[1] ?? '')
    if (name) return { kind: 'save', name }
  }
  if (BARE_SAVE_RES.some((bare) => bare.test(ask))) return { kind: 'save', name: '' }
  if (isOwn && OPEN_RE.test(ask)) return { kind: 'open', query: stripToQuery(ask), strict: true }
  const resumed = RESUME_VETO_RE.test(ask) ? '' : stripToQuery(RESUME_RE.exec(ask)?.[1] ?? '')
  if (resumed) return { kind: 'open', query: resumed, strict: false }
  const rest = (LOOSE_OPEN_RE.exec(ask)?.[1] ?? '').replace(CLOSING_WORDS, '')
  const query = LOOSE_OPEN_COMPOUND_RE.test(rest) ? '' : stripToQuery(rest)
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

/** Whether an ask is a command for workspaces and nothing more. */
export function isWholeWorkspaceCommand(asked: string, intent = matchWorkspaceAsk(asked)): boolean {
  const ask = asked.trim()
  if (!intent || !ask) return false
  if (intent.kind === 'list') return DOOR_LIST_RE.test(ask)
  if (intent.kind === 'open' && intent.exact) return true
  if (!DOOR_HEAD_RE.test(ask)) return false
  if (intent.kind === 'save') {
    const unnamed = [SAVE_NAME_AFTER_AS, SAVE_NAME_BEFORE_NOUN].reduce(
      (text, named) => text.replace(named, ''),
      ask,
    )
    return !/\b(?:and|then)\s+(?!(?:an?|the|my)\b)\w/i.test(unnamed) && !CONDITION_RE.test(unnamed)
  }
  const rest = ask.replace(CLOSING_WORDS, '').replace(DOOR_HEAD_RE, '')
  return !LOOSE_OPEN_COMPOUND_RE.test(rest) && !CONDITION_RE.test(rest)
}
