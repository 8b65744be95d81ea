import { oneLine } from '../../../../../shared/util/one-line.ts'
import type { GuideController } from '../../../controller/guide-controller.ts'
import { recentTaskVoiceLine } from '../../../task/conversation/recent-task.ts'

const RECALL_LIMIT = 6
const MEMORY_BLOCK_MAX = 900
const ASK_KEY_CHARS = 60
/** A line of a session digest, or a line of a memory block, that quotes an ask. */
const QUOTED_ASK_RE = /^- (?:asked "(.*?)" → |[^:]*: Asked "(.*?)", )/

interface Turn {
  role: string
  text: string
}

const askKey = (ask: string) => oneLine(ask).toLowerCase().slice(0, ASK_KEY_CHARS)

/** Removes the lines about asks that the live line already has as conversation turns. */
export function withoutSeededTurns(digest: string, seeded: readonly Turn[]): string {
  const asks = new Set(seeded.filter(({ role }) => role === 'user').map(({ text }) => askKey(text)))
  asks.delete('')
  if (asks.size === 0) return digest
  const lines = digest.split('\n').filter((line) => {
    const [, digestAsk, memoryAsk] = QUOTED_ASK_RE.exec(line) ?? []
    return !asks.has(askKey(digestAsk ?? memoryAsk ?? ''))
  })
  return lines.some((line) => /^(?:- |earlier this session)/.test(line)) ? lines.join('\n') : ''
}

/** Keeps whole lines, unless not even the first one fits. */
export function clampMemoryBlock(block: string, cap: number): string {
  if (block.length <= cap) return block
  const end = block.lastIndexOf('\n', cap - 1)
  return block.slice(0, end > 0 ? end : cap)
}

interface DigestSources {
  /** The memories that fit the ask, with the user's name in front. */
  recallBlock(ask: string, limit: number, maxChars: number): string
  priorConversationTurns(): Turn[]
}

/** What the live voice line is told about the work so far; null when there is nothing. */
export function sessionDigestForVoice(
  { task, sessions }: Pick<GuideController, 'task' | 'sessions'>,
  { recallBlock, priorConversationTurns }: DigestSources,
): string | null {
  function recalled(ask: string): string {
    try {
      const block = recallBlock(ask, RECALL_LIMIT, MEMORY_BLOCK_MAX)
      const known = clampMemoryBlock(withoutSeededTurns(block, priorConversationTurns()), MEMORY_BLOCK_MAX)
      return known && `what you already know about this user from earlier sittings:\n${known}`
    } catch {
      return ''
    }
  }

  const { session, recentTask } = sessions
  const parts = [
    recentTaskVoiceLine(recentTask),
    session?.subject && `subject: ${session.subject}`,
    session && recalled(task.ask || session.subject),
  ]
  return parts.filter(Boolean).join('\n') || null
}
