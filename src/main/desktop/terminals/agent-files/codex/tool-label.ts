/*
 * Gives a Codex tool call a short label: by its exact name first, then by what its payload
 * contains, and finally by tidying up the name itself. The payload of an exec call is searched as
 * program text, so one call can carry several labels.
 */
import { asObject, parseJson, textOr } from '../../../../../shared/util/json.ts'

const LABELS = new Map([
  ['exec_command', 'Terminal'],
  ['write_stdin', 'Terminal'],
  ['apply_patch', 'Edit files'],
  ['view_image', 'View image'],
  ['web__run', 'Web research'],
  ['mcp__codex_app__open_in_codex', 'Open preview'],
  ['mcp__jarn__search_codebase', 'Search code'],
  ['clock__curr_time', 'Check time'],
])
const PROGRAM_CHARS = 64_000
/**
 * Matches a call only at the start of the text, after a line break or one of ; { ( =, or after
 * await, so "mytools.run(" is not taken for a tool.
 */
const CALL_IN_PROGRAM = /(?:^|[\n;{(=]\s*|\bawait\s+)tools\.(\w+)\s*\(/g
const COMPUTER_USE = /\b(?:cua|currentJarn|jarn|tab|app)\./

function programLabel(payload: unknown): string {
  const names = [...textOr(payload, '').slice(0, PROGRAM_CHARS).matchAll(CALL_IN_PROGRAM)].map(
    ([, name]) => name!,
  )
  // Tools without a label are dropped, and the set keeps one of each label in order of first
  // appearance.
  const labels = new Set(names.flatMap((name) => LABELS.get(name) ?? []))
  return [...labels].slice(0, 3).join(' · ') || 'Run tools'
}

/** Names what a Codex tool call does. The payload is the call's input or arguments. */
export function codexToolLabel(given: string, payload: unknown): string {
  const name = given.replace(/^functions\./, '')
  const label = LABELS.get(name)
  if (label) return label
  if (name === 'exec') return programLabel(payload)
  if (name === 'js' || /cua.*__js$/.test(name)) {
    const code = (asObject(payload) ?? asObject(parseJson(textOr(payload, ''))))?.code
    return COMPUTER_USE.test(textOr(code, '')) ? 'Computer interaction' : 'Run JavaScript'
  }
  if (name.includes('request_user_input')) return 'Ask for input'
  if (name === 'wait') return 'Wait for tools'
  // Double underscores must go before single ones, or the separator between server and tool would
  // be lost.
  return name
    .replace(/^mcp__/, '')
    .replaceAll('__', ' · ')
    .replaceAll('_', ' ')
}
