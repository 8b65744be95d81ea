import type { GhReadAsk, PullRequestAnswer, RepositoryAnswer } from '../../../../../shared/ipc/project-git.ts'
import type { RecentConversation } from '../../../../shared/conversation/recent-conversation.ts'
import { pullRequestQuestion, repositoryQuestion } from '../../../ask-kinds/repos/repository-question.ts'
import type { GuideController } from '../../../controller/guide-controller.ts'
import { answerBesideTask, isAskBesideTask } from '../beside-task.ts'

/** Later, "it" is hardly a pull request. */
const REFERENCE_MS = 10 * 60_000

interface RepositoryAsksDeps {
  jarn: Pick<Window['jarn'], 'getRepositoryAnswer' | 'getPullRequestAnswer'>
  controller: GuideController
  recent: Pick<RecentConversation, 'recordConversationTurn' | 'recordJarnTurn'>
}

/** Answers questions about the repositories and pull requests of the user's projects without a model. */
export function mountRepositoryAsks({ jarn, controller, recent }: RepositoryAsksDeps): () => void {
  const { task, telemetry, local, island } = controller
  /** The pull requests of the last answer, which the next question can mean by "it" or by their numbers. */
  let last: Pick<PullRequestAnswer, 'repo' | 'numbers'> = { numbers: [] }
  let lastAt = 0
  /** The user has asked about something else since, which "it" then means. */
  let hasMovedOn = false
  const recentNumbers = () => (Date.now() - lastAt < REFERENCE_MS ? last.numbers : [])

  async function pullRequestAnswer(question: GhReadAsk): Promise<PullRequestAnswer | null> {
    const { repo, project, number = 0 } = question
    const isKnown = !repo && !project && recentNumbers().includes(number)
    const answer = await jarn.getPullRequestAnswer({ ...question, ...(isKnown && { repo: last.repo }) })
    if (answer?.ok) {
      last = answer
      lastAt = Date.now()
      hasMovedOn = false
    }
    return answer
  }

  /** Starts the read that answers the ask; null when it is about something else. */
  function answerOf(ask: string): Promise<RepositoryAnswer | null> | null {
    const question = repositoryQuestion(ask)
    const aboutPrs = question ? null : pullRequestQuestion(ask, hasMovedOn ? [] : recentNumbers())
    hasMovedOn ||= !question && !aboutPrs
    const answer = question ? jarn.getRepositoryAnswer(question) : aboutPrs && pullRequestAnswer(aboutPrs)
    return answer?.catch(() => null) ?? null
  }

  async function answerBeside(
    ask: string,
    reading: Promise<RepositoryAnswer | null>,
    source: 'voice' | 'typed',
  ) {
    const answer = await reading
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
      const reading = isAskBesideTask(controller) && answerOf(ask)
      if (!reading) return false
      void answerBeside(ask, reading, source)
      return true
    },
    async asTask(run) {
      const reading = answerOf(task.userAsk)
      if (!reading) return false
      island.narrate('Looking at your project')
      const answer = await reading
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
