import type { PageDeletion } from '../../../../../shared/ipc/memory.ts'
import { PAGE_KEYS } from '../../../../../shared/kept/page-keys.ts'
import { retellingOf } from '../../../../../shared/memory/retold.ts'
import { conversationKey } from '../../../../shared/conversation/conversation-key.ts'
import type { RecentConversation } from '../../../../shared/conversation/recent-conversation.ts'
import type { SessionStore } from '../../../../shared/work-sessions/session-store.ts'
import { DelegatedTaskStore } from '../../../coding/delegated-task.ts'
import type { GuideController } from '../../../controller/guide-controller.ts'
import { clearDiagDetail } from '../../../diagnostics/detail-ring.ts'
import type { RecordStore } from '../../../live-line/state/record-store.ts'
import type { CharacterMemory } from './character-memory.ts'

interface DeletionsDeps {
  bridge: Pick<Window['jarnMemory'], 'onKeptDeleted'>
  controller: Pick<GuideController, 'forgetConversation' | 'forgetPageAnswers'>
  memory: Pick<CharacterMemory, 'reflection' | 'rewriteMemory'>
  recent: RecentConversation
  sessionStore: SessionStore
  /** The conversations of the live line, which may be open. */
  records: RecordStore
  storage: Storage
  /** Null while nobody is signed in. */
  userId(): string | null
}

type Row = (typeof PAGE_KEYS)[keyof typeof PAGE_KEYS]
/** The stores that quote asks. */
type AskStore = Exclude<
  {
    [Name in keyof typeof PAGE_KEYS]: 'asks' extends (typeof PAGE_KEYS)[Name]['deletes'][number]
      ? Name
      : never
  }[keyof typeof PAGE_KEYS],
  'sessions'
>

/** Follows what the user has had deleted, in everything that the pages keep. Returns a release function. */
export function mountDeletions({ bridge, controller, memory, recent, storage, ...deps }: DeletionsDeps) {
  const user = () => deps.userId() ?? ''
  /** Only Jarn reads these, so they are emptied. What is not made of asks alone goes with the whole history. */
  const empty: Record<AskStore, (isAll: boolean) => void> = {
    conversation: () => storage.removeItem(conversationKey(user())),
    spokenConversations: () => deps.records.forget(),
    outcomes: () => memory.reflection.forgetAsks(),
    webNotes: () => storage.removeItem(PAGE_KEYS.webNotes.at),
    saidTerms: (isAll) => isAll && storage.removeItem(`${PAGE_KEYS.saidTerms.at}.${user()}`),
    delegatedTasks: (isAll) => isAll && new DelegatedTaskStore(storage, deps.userId).dropEnded(),
  }

  /** Follow-ups still need what was said lately, except for the deleted asks and what tells a forgotten fact. */
  function forgetRecent(deletion: PageDeletion): void {
    if (deletion.of === 'session') {
      const { askIds } = deletion.session
      recent.forgetTurns(({ askId }) => askId !== undefined && askIds.includes(askId))
    } else if (deletion.of === 'notes') {
      const retells = retellingOf(deletion.notes.map(({ text }) => text))
      recent.forgetTurns(({ text }) => retells(text) === 'all')
    }
  }

  /** The history is the user's own, and loses only what they mean. */
  function forgetInHistory(deletion: PageDeletion): void {
    if (deletion.of === 'notes') deps.sessionStore.forgetNotes(deletion.notes)
    else if (deletion.of === 'session') deps.sessionStore.remove(deletion.session.id)
    else deps.sessionStore.clear()
  }

  /** How asks ended is noted in the memory too. */
  function forgetNotes(deletion: PageDeletion): void {
    const retells = deletion.of === 'notes' ? retellingOf(deletion.notes.map(({ text }) => text)) : null
    memory.rewriteMemory((item) => {
      const isOfAsk = item.source === 'task' && (item.kind === 'outcome' || item.kind === 'failure')
      const isGone =
        deletion.of === 'session'
          ? item.threadId === deletion.session.id
          : !retells || retells(item.text) === 'all'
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
    clearDiagDetail()
    const isAll = deletion.of === 'history' || deletion.of === 'memory'
    if (isAll) controller.forgetConversation()
    else {
      controller.forgetPageAnswers()
      forgetRecent(deletion)
    }
    forgetInHistory(deletion)
    for (const emptyStore of Object.values(empty)) emptyStore(isAll)
    if (deletion.of === 'memory') deleteKeys()
    else forgetNotes(deletion)
  })
}
