import type { PageDeletion } from '../../../../../shared/ipc/memory.ts'
import { PAGE_KEYS } from '../../../../../shared/kept/page-keys.ts'
import { retellingOf } from '../../../../../shared/memory/retold.ts'
import { conversationKey } from '../../../../shared/conversation/conversation-key.ts'
import type { RecentConversation } from '../../../../shared/conversation/recent-conversation.ts'
import type { SessionTurn } from '../../../../shared/work-sessions/session.ts'
import type { SessionStore } from '../../../../shared/work-sessions/session-store.ts'
import type { KeepTurn } from '../../../../shared/work-sessions/without-deleted.ts'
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
type AskStore = {
  [Name in keyof typeof PAGE_KEYS]: 'asks' extends (typeof PAGE_KEYS)[Name]['deletes'][number] ? Name : never
}[keyof typeof PAGE_KEYS]

/** An ask that did nothing but save the forgotten notes goes with them. Any other only loses their texts. */
function withoutFacts(turn: SessionTurn, facts: readonly string[]): SessionTurn | null {
  const { memories = [], actions = [], links = [] } = turn
  const kept = memories.filter((text) => !facts.includes(text))
  if (kept.length === memories.length) return turn
  const didMore = links.length > 0 || actions.some(({ tool }) => tool !== 'memory_write')
  return kept.length > 0 || didMore ? { ...turn, memories: kept } : null
}

/** What stays of the user's history. */
function keptTurns(deletion: PageDeletion): KeepTurn {
  if (deletion.of === 'facts') return (turn) => withoutFacts(turn, deletion.facts)
  if (deletion.of !== 'session') return () => null
  const { askIds } = deletion.session
  return (turn) => (turn.askId !== undefined && askIds.includes(turn.askId) ? null : turn)
}

/** Follows what the user has had deleted, in everything that the pages keep. Returns a release function. */
export function mountDeletions({ bridge, controller, memory, recent, storage, ...deps }: DeletionsDeps) {
  /** The history is the user's own, and loses only what they mean. Nobody sees the others, so they are emptied. */
  const forget: Record<AskStore, (keep: KeepTurn) => void> = {
    sessions: (keep) => deps.sessionStore.forgetTurns(keep),
    conversation: () => storage.removeItem(conversationKey(deps.userId() ?? '')),
    spokenConversations: () => deps.records.forget(),
    outcomes: () => memory.reflection.forgetAsks(),
  }

  /** Follow-ups still need what was said lately, except for the deleted asks and what tells a forgotten fact. */
  function forgetRecent(deletion: PageDeletion): void {
    if (deletion.of === 'session') {
      const { askIds } = deletion.session
      recent.forgetTurns(({ askId }) => askId !== undefined && askIds.includes(askId))
    } else if (deletion.of === 'facts') {
      const retells = retellingOf(deletion.facts)
      recent.forgetTurns(({ text }) => retells(text) === 'all')
    }
  }

  /** How asks ended is noted in the memory too. */
  function forgetNotes(deletion: PageDeletion): void {
    const retells = deletion.of === 'facts' ? retellingOf(deletion.facts) : null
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
    if (deletion.of === 'history' || deletion.of === 'memory') controller.forgetConversation()
    else {
      controller.forgetPageAnswers()
      forgetRecent(deletion)
    }
    for (const forgetIn of Object.values(forget)) forgetIn(keptTurns(deletion))
    if (deletion.of === 'memory') deleteKeys()
    else forgetNotes(deletion)
  })
}
