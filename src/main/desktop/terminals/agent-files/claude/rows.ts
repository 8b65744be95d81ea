import { withoutBrief } from '../../../../../shared/coding/hand-off-brief.ts'
import { asObject, type JsonObject, parseJson, textOr } from '../../../../../shared/util/json.ts'
import { objectsOf } from '../../../../../shared/util/present.ts'

const FIRST_ASK_CHARS = 300
const AGENT_ORIGIN = /agent|peer|session/i

/** The rows of a part of a transcript. A row that the part cuts is left out. */
export const rowsOf = (text: string): JsonObject[] =>
  text
    .split('\n')
    .map((line) => (line.startsWith('{') ? asObject(parseJson(line)) : null))
    .filter((row) => row !== null)

/** 0 when the row has no time. */
export const rowTime = ({ timestamp }: JsonObject): number => Date.parse(textOr(timestamp, '')) || 0

export const partsOf = ({ message }: JsonObject): JsonObject[] => objectsOf(asObject(message)?.content)

/** The user's words in a transcript's message; empty for the notes that the tool writes in the user's name. */
function userText(message: unknown): string {
  const content = asObject(message)?.content
  const part = Array.isArray(content)
    ? content.map(asObject).find((each) => each?.type === 'text' && typeof each.text === 'string')?.text
    : content
  const text = textOr(part, '').trim()
  if (/^(?:<|\[Request interrupted|Caveat:)/.test(text)) return ''
  const prompt = text
    .replace(/<\/?pasted_content\b[^>]*>/g, ' ')
    .replace(/\s+/g, ' ')
    .trim()
  return withoutBrief(prompt).slice(0, FIRST_ASK_CHARS)
}

/** The user's words in a row; empty when the row holds none. */
export const askOf = (row: JsonObject): string =>
  row.type === 'user' && row.isMeta !== true && row.isCompactSummary !== true ? userText(row.message) : ''

/** Who wrote the prompt that the row holds: "agent" when another agent did. Undefined when it holds no prompt. */
export function promptOrigin(row: JsonObject): string | undefined {
  const kind = textOr(asObject(row.origin)?.kind, '')
  if (row.type !== 'user' || row.isMeta === true || !(kind || askOf(row))) return undefined
  // The end of a background agent also starts a turn. It is the user's work that goes on there.
  if (kind === 'task-notification') return kind
  return AGENT_ORIGIN.test(kind) ? 'agent' : kind || 'human'
}

export const isInterruption = (row: JsonObject): boolean =>
  row.type === 'user' &&
  partsOf(row).some(({ type, text }) => type === 'text' && /^\[Request interrupted/.test(textOr(text, '')))
