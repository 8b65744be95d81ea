import type { PageDeletion } from '../../../../../shared/ipc/memory.ts'
import { PAGE_KEYS } from '../../../../../shared/kept/page-keys.ts'
import { deletedBy, type IsDeleted } from '../../../../shared/conversation/is-deleted.ts'
import type { RecentConversation } from '../../../../shared/conversation/recent-conversation.ts'
import type { SessionStore } from '../../../../shared/work-sessions/session-store.ts'
import type { GuideController } from '../../../controller/guide-controller.ts'
import { clearDiagDetail } from '../../../diagnostics/detail-ring.ts'
import { RecordStore } from '../../../live-line/state/record-store.ts'
import { forgetInConversationRing } from '../../../task/conversation/conversation-ring.ts'
import type { CharacterMemory } from './character-memory.ts'

interface DeletionsDeps {
  bridge: Pick<Window['jarnMemory'], 'onKeptDeleted'>
  controller: Pick<GuideController, 'forgetConversation' | 'forgetPageAnswers'>
  memory: Pick<CharacterMemory, 'reflection' | 'rewriteMemory'>
  recent: RecentConversation
  sessionStore: SessionStore
  storage: Storage
  /** Null while nobody is signed in. */
  userId(): string | null
}

type Row = (typeof PAGE_KEYS)[keyof typeof PAGE_KEYS]
/** The stores that quote asks. */
type AskStore = {
  [Name in keyof typeof PAGE_KEYS]: 'asks' extends (typeof PAGE_KEYS)[Name]['deletes'][number] ? Name : never
}[keyof typeof PAGE_KEYS]

/** Follows what the user has had deleted, in everything that the pages keep. Returns a release function. */
export function mountDeletions({ bridge, controller, memory, recent, storage, ...deps }: DeletionsDeps) {
  const forget: Record<AskStore, (isDeleted: IsDeleted) => void> = {
    sessions: (isDeleted) => deps.sessionStore.forgetTurns(isDeleted),
    conversation: (isDeleted) => forgetInConversationRing(storage, deps.userId() ?? '', isDeleted),
    spokenConversations: (isDeleted) => new RecordStore(storage).forget(isDeleted),
    outcomes: (isDeleted) => memory.reflection.forgetAsks(isDeleted),
  }

  /** How asks ended is noted in the memory too. */
  function forgetNotes(deletion: PageDeletion, isDeleted: IsDeleted): void {
    memory.rewriteMemory((item) => {
      const isOfAsk = item.source === 'task' && (item.kind === 'outcome' || item.kind === 'failure')
      const isGone =
        deletion.of === 'session' ? item.threadId === deletion.session.id : isDeleted('', item.text)
      return isOfAsk && isGone ? null : item
    })
  }

  function deleteKeys(): void {
    const own = [deps.userId() ?? '']
    for (const { at, deletes } of Object.values<Row>(PAGE_KEYS)) {
      if (!(deletes as readonly string[]).includes('memory')) continue
      for (const key of [at, ...own.map((id) => `${at}.${id}`)]) storage.removeItem(key)
    }
  }

  return bridge.onKeptDeleted((deletion) => {
    const isDeleted = deletedBy(deletion)
    clearDiagDetail()
    if (deletion.of === 'history' || deletion.of === 'memory') controller.forgetConversation()
    else {
      controller.forgetPageAnswers()
      recent.forgetTurns(isDeleted)
    }
    for (const forgetIn of Object.values(forget)) forgetIn(isDeleted)
    if (deletion.of === 'memory') deleteKeys()
    else forgetNotes(deletion, isDeleted)
  })
}
