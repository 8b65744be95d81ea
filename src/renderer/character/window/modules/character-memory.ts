/*
 * Joins the shared page memory, the personal-memory functions and two ask helpers into one object
 * for the window. The signed-in user's name is written at creation and again when a change reports
 * another scope, and dispose ends both the change subscription and the page memory.
 */
import { personalMemory, recallSources } from '../../../not-yet/memory.ts'
import { loopMemoryWrite } from '../../../shared/memory/loop-memory-write.ts'
import { createPageMemory } from '../../../shared/memory/page-memory.ts'
import { classifyAsk } from '../../../shared/memory/recall/lanes.ts'

/** The character window's memory. It keeps the user's name in step with the signed-in account. */
export function createCharacterMemory({ jarn, jarnMemory, localStorage }: Window) {
  const memory = createPageMemory({ bridge: jarnMemory, storage: localStorage, sources: recallSources })
  const syncName = () => void memory.syncUserNameFact(jarn.userName)
  let scope: string | undefined
  const unsubscribe = jarnMemory.onChanged((snapshot) => {
    // The scope is undefined at first, so the first change that carries one syncs the name again.
    // Later changes within that scope do not, so writing the name cannot set off another write.
    if (snapshot.scope !== scope) syncName()
    scope = snapshot.scope
  })
  syncName()
  return {
    ...memory,
    ...personalMemory,
    classifyAsk,
    loopMemoryWrite: loopMemoryWrite.bind(null, memory),
    dispose(): void {
      unsubscribe()
      memory.dispose()
    },
  }
}
