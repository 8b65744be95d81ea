// What the conversation record needs of the page's memory.

import type { MemoryItem } from '../../../../shared/memory/item.ts'
import type { StyleInForce } from '../../../shared/answer-style/style-in-force.ts'
import type { PageMemory } from '../../../shared/memory/page-memory.ts'
import type { ProjectLearning } from '../../../shared/projects/project-learning.ts'
import type { Reflection } from '../../../shared/user-model/reflection/reflection.ts'

/**
 * `memoryMutationOwnership` is called when an ask starts. The function it returns is called when
 * the turn is recorded, to decide whether its outcome may still be remembered.
 */
export interface TurnMemory extends Pick<PageMemory, 'remember' | 'memoryMutationOwnership'> {
  reflection: Pick<Reflection, 'noteUserModelTurn' | 'endThread' | 'resetUserModelForAccount'>
  projects: Pick<ProjectLearning, 'resolveProject' | 'noteVisited'>
}

export interface LearningMemory
  extends Pick<
    PageMemory,
    'readMemory' | 'memoryEnabled' | 'memoryBridgeScope' | 'memoryWipeGeneration' | 'rememberDurably'
  > {
  style: StyleInForce
  /**
   * `scope` and `wipe` are the values noted when the ask was sent, not the current ones. Null
   * means that no item came of the write, so nothing is attached to the turn.
   */
  loopMemoryWrite(
    fact: { text: string; scope: string },
    context: { threadId?: string; wipe: number },
  ): Promise<MemoryItem | null>
}
