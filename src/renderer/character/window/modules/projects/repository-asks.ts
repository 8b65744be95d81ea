import type { RepositoryQuestion } from '../../../../../shared/ipc/project-git.ts'
import type { RecentConversation } from '../../../../shared/conversation/recent-conversation.ts'
import { repositoryQuestion } from '../../../ask-kinds/repos/repository-question.ts'
import type { GuideController } from '../../../controller/guide-controller.ts'
import { answerBesideTask, isAskBesideTask } from '../beside-task.ts'

interface RepositoryAsksDeps {
  jarn: Pick<Window['jarn'], 'getRepositoryAnswer'>
  controller: GuideController
  recent: Pick<RecentConversation, 'recordConversationTurn' | 'recordJarnTurn'>
}

/** Answers questions about the branches, commits and changes of the user's projects without a model. */
export function mountRepositoryAsks({ jarn, controller, recent }: RepositoryAsksDeps): () => void {
  const { task, telemetry, local, island } = controller
  const answerOf = (question: RepositoryQuestion) => jarn.getRepositoryAnswer(question).catch(() => null)

  async function answerBeside(ask: string, question: RepositoryQuestion, source: 'voice' | 'typed') {
    const answer = await answerOf(question)
    if (!answer) {
      void controller.start(ask, { source })
      return
    }
    recent.recordConversationTurn('user', ask, source)
    recent.recordJarnTurn(answer.text, 'local-answer')
    answerBesideTask(controller, { line: answer.text, spoken: answer.say })
  }

  return controller.askClaims.register('repositories', {
    besideTask(ask, source) {
      const question = isAskBesideTask(controller, ask) && repositoryQuestion(ask)
      if (!question) return false
      void answerBeside(ask, question, source)
      return true
    },
    async asTask(run) {
      const question = repositoryQuestion(task.userAsk)
      if (!question) return false
      island.narrate('Looking at your project')
      const answer = await answerOf(question)
      if (task.stale(run)) {
        telemetry.finalizeTask('local', 'aborted', {}, run)
        return true
      }
      if (!answer) return false
      telemetry.routeLog('local', 'repository')
      local.finishLocal(answer.text, { say: answer.say })
      telemetry.finalizeTask('local', 'done')
      return true
    },
  })
}
