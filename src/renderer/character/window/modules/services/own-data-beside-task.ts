/*
 * Claims asks about the user's own data while a task runs, and answers them through the connectors
 * without starting a run. When the connectors can't give a plain answer, the same ask goes to the
 * controller as a normal start. Answers given here are also recorded as conversation turns.
 */
import { readLocalAsk } from '../../../../../shared/asks/local-sources/local-ask.ts'
import type { RecentConversation } from '../../../../shared/conversation/recent-conversation.ts'
import type { GuideController } from '../../../controller/guide-controller.ts'
import { answerBesideTask, isAskBesideTask } from '../beside-task.ts'

interface OwnDataDeps {
  jarn: Pick<Window['jarn'], 'platform'>
  connectors: Pick<Window['jarnConnectors'], 'ask'>
  controller: GuideController
  recent: Pick<RecentConversation, 'recordConversationTurn' | 'recordJarnTurn'>
}

/** Answers asks from the user's calendar, contacts, notes and files while a task goes on. */
export function mountOwnDataBesideTask(deps: OwnDataDeps): () => void {
  const { jarn, connectors, controller, recent } = deps

  async function answer(ask: string, via: 'voice' | 'typed'): Promise<void> {
    const request = { id: crypto.randomUUID(), ask, service: 'files', verb: 'read' as const }
    const result = await connectors.ask(request).catch(() => undefined)
    // A parked result or one that needs access calls for a card, so it takes the normal path, as
    // does a failed call.
    if (result?.outcome !== 'answered' || result.parked || result.local?.access) {
      void controller.start(ask, { source: via })
      return
    }
    recent.recordConversationTurn('user', ask, via)
    recent.recordJarnTurn(result.text, 'local-answer')
    answerBesideTask(controller, { line: result.text, spoken: result.local?.say ?? result.text })
  }

  return controller.askClaims.register('own-data', {
    besideTask(ask, via) {
      const isOwnData = jarn.platform === 'darwin' && readLocalAsk(ask, Date.now()) !== null
      if (!isOwnData || !isAskBesideTask(controller)) return false
      // The claim is made before the result is known, so answer itself must hand the ask back if
      // it fails.
      void answer(ask, via)
      return true
    },
  })
}
