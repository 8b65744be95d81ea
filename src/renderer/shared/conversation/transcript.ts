import { oneLine } from '../../../shared/util/one-line.ts'

/** What a line of Jarn's is about, so that "it" can mean that. */
export interface About {
  kind: 'timer' | 'task' | 'job' | 'note'
  id: string
  /** The line tells that it was made, so "never mind" takes it back. */
  isNew?: boolean
  /** The line came before a long silence. */
  isOld?: true
}

export interface ConversationTurn {
  role: 'user' | 'jarn'
  /** Trimmed, with secrets masked. */
  text: string
  at: number
  /** How the turn came. For Jarn's lines: "voice", "answer" or "local-answer". */
  route?: string
  /** The ask that the user's words began. */
  askId?: string
  about?: About
}

const DEFAULT_MAX_CHARS = 1200
const PRIOR_TURN_CHARS = 400
const PRIOR_MAX_CHARS = 2400

const speakerOf = ({ role }: ConversationTurn) => (role === 'user' ? 'You' : 'Jarn')

/** Drops the oldest lines until the rest fits. A single line that is too long keeps its end. */
function newestLines(lines: string[], maxChars: number): string {
  while (lines.length > 1 && lines.join('\n').length > maxChars) lines.shift()
  const text = lines.join('\n')
  return text.slice(Math.max(0, text.length - maxChars))
}

export function formatRecentTranscript(
  turns: readonly ConversationTurn[],
  { maxChars = DEFAULT_MAX_CHARS } = {},
): string {
  return newestLines(
    turns.map((turn) => `${speakerOf(turn)}: ${turn.text}`),
    maxChars,
  )
}

function ageLabel(ageMs: number): string {
  const seconds = Math.round(ageMs / 1000)
  if (seconds < 5) return 'just now'
  return seconds < 60 ? `${seconds}s ago` : `${Math.round(seconds / 60)}m ago`
}

/** Formats each turn as "(2m ago) You: text". */
export function formatAgedTranscript(turns: readonly ConversationTurn[], now: number): string {
  const lines = turns.map((turn) => {
    const text = oneLine(turn.text)
    const cut = text.length > PRIOR_TURN_CHARS ? `${text.slice(0, PRIOR_TURN_CHARS - 3).trimEnd()}...` : text
    return `(${ageLabel(now - turn.at)}) ${speakerOf(turn)}: ${cut}`
  })
  return newestLines(lines, PRIOR_MAX_CHARS)
}
