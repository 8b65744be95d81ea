/*
 * Builds two functions that try out an answer or a click turn from the page's own context. Both
 * look up knowledge for the ask through one helper. The answer run goes through an answer call
 * assembled from the active session, memory, earlier conversation and identity, while the click
 * run talks to the computer-turn bridge directly.
 */
import { stripUrl } from '../../../../../shared/asks/strip-url.ts'
import { createAnswerCall } from '../../../../shared/ask-routing/answer-call.ts'
import { createAskContext } from '../../../../shared/ask-routing/ask-context.ts'
import type { RecentConversation } from '../../../../shared/conversation/recent-conversation.ts'
import type { PageMemory } from '../../../../shared/memory/page-memory.ts'
import type { PageChoices } from '../../../../shared/user-settings/page-choices.ts'
import { sessionHistoryDigest } from '../../../../shared/work-sessions/history-digest.ts'
import type { SessionStore } from '../../../../shared/work-sessions/session-store.ts'
import { answerDry, clickDry } from '../../../computer-turns/dry-runs.ts'
import { computerTurnBridge } from '../../../computer-turns/turn-bridge.ts'
import type { Personal } from '../memory/personal.ts'

export interface DryRunSources {
  page: Window
  choices: Pick<PageChoices, 'resolveIdentity'>
  memory: Pick<PageMemory, 'memoryForAsk'>
  personal: Pick<Personal, 'personalContextForAsk'>
  recent: RecentConversation
  sessionStore: SessionStore
}

export type DryRuns = ReturnType<typeof createDryRuns>

/** Connects the dry runs to the backend and to what the window knows of the user. */
export function createDryRuns({ page, choices, memory, personal, recent, sessionStore }: DryRunSources) {
  const { jarn } = page
  const knowledge = (about: { ask: string; frontApp: string }) =>
    jarn.atlasKnowledgeForAsk({ ...about, frontUrl: '', purpose: 'computer' })
  const { callAnswerEdge } = createAnswerCall({
    ...createAskContext({
      // The arrow reads the store at the time of the ask, so a session that became active after
      // setup is still found.
      activeSession: () => sessionStore.getActive(),
      sessionHistoryDigest,
      stripUrl,
      memoryForAsk: memory.memoryForAsk,
      priorConversation: (about) => recent.priorConversation(about),
      attachedContext: jarn.attachedContext,
    }),
    answerBridge: jarn.answer,
    resolveIdentity: choices.resolveIdentity,
    personalContextForAsk: personal.personalContextForAsk,
    // A dry run leaves the user's attachments for their next ask.
    clearAttachments() {},
  })

  return {
    // The input passes through unchanged. This run gets the whole knowledge result, whereas the
    // click run takes only its block.
    __jarnAnswerDry: (input: Parameters<typeof answerDry>[0]) =>
      answerDry(input, { now: Date.now, knowledge, callAnswerEdge }),

    async __jarnClickDry(input: Parameters<typeof clickDry>[0]) {
      // The identity is resolved anew for each click run. Without one, the model is undefined and
      // the run still goes on.
      const model = (await choices.resolveIdentity())?.model
      return clickDry(input, {
        now: Date.now,
        platform: jarn.platform,
        bridge: computerTurnBridge(jarn.computerTurnEdge),
        knowledge: async (about) => (await knowledge(about)).block,
        // Only the model goes along as an extra: the turn offers no caps and no client tools.
        turnExtras: () => ({ caps: [], clientTools: [], headers: { model } }),
      })
    },
  }
}
