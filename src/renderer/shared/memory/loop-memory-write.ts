import { contradictedLearned } from '../../../shared/memory/contradictions.ts'
import { withDates } from '../../../shared/memory/dated-text.ts'
import { isCurrent, type MemoryItem } from '../../../shared/memory/item.ts'
import { cleanLearned, learnedFact } from '../../../shared/memory/learned.ts'
import { plainStatement } from '../../../shared/memory/same-claim.ts'
import { deniedBy } from '../../../shared/memory/slots.ts'
import type { PageMemory } from './page-memory.ts'

const LEARN_KEEP_MS = 90 * 86_400_000

/**
 * Saves a fact that the agent loop learned, unless the account changed or memory was wiped since its ask began.
 * Resolves to the note, and to null when nothing was saved.
 */
export async function loopMemoryWrite(
  memory: PageMemory,
  { text, scope }: { text: string; scope: string },
  { threadId, wipe }: { threadId?: string; wipe: number },
): Promise<MemoryItem | null> {
  await memory.memoryReady()
  const learned = cleanLearned(text)
  if (!learned || scope !== memory.memoryBridgeScope() || wipe !== memory.memoryWipeGeneration()) return null
  const fact = withDates(learned)
  // What the user said stands, and needs no second note.
  const told = memory.readMemory().filter((item) => item.source === 'explicit' && isCurrent(item))
  const isTold = told.some(({ text: said }) => plainStatement(said) === plainStatement(fact))
  if (isTold || deniedBy(fact, told).length > 0) return null
  const learnedBefore = memory.readMemory().filter((item) => learnedFact(item) && isCurrent(item))
  const [supersedesId, ...alsoContradicted] = contradictedLearned(fact, learnedBefore)
  const saved = await memory.rememberDurably({
    kind: 'fact',
    text: fact,
    source: 'task',
    sourceLabel: 'Jarn noticed this while working',
    threadId,
    staleAt: Date.now() + LEARN_KEEP_MS,
    supersedesId,
  })
  if (saved) await Promise.all(alsoContradicted.map(memory.forgetDurably))
  return saved
}
