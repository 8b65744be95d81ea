import type { RepositoryQuestion } from '../../../../../shared/ipc/project-git.ts'
import { phrase } from '../../../../../shared/util/phrase-pattern.ts'
import type { RecentConversation } from '../../../../shared/conversation/recent-conversation.ts'
import { classifyGitReadAsk, commitQuestionGitText } from '../../../ask-kinds/repos/git-read.ts'
import { isRepoQuestion } from '../../../ask-kinds/repos/repo-question.ts'
import type { GuideController } from '../../../controller/guide-controller.ts'
import { answerBesideTask, isAskBesideTask } from '../beside-task.ts'

const ONE_COMMIT = /\b(?:last|latest|newest|most recent) commit\b/i
/** Authors, counts and days are in none of the answers. */
const NEEDS_PLANNER = phrase`
  \b(?:who|whose|how many|why|since|before|after|today|yesterday|ago|this (?:week|month|morning)|did (?:i|we)|
  last (?:week|month|night)|(?:mon|tues|wednes|thurs|fri|satur|sun)day)\b`
const OWN_PROJECT = phrase`\b(?:i|my|we|our|this|here)\b`
/** More than a second name after "and". */
const SECOND_CLAUSE = /(?:,|\band\b|\bthen\b)\s+(?:\S+\s+)+\S/i

/** Reads an ask that is nothing but a question about a repository on this computer. */
export function repositoryQuestion(ask: string): RepositoryQuestion | null {
  if (NEEDS_PLANNER.test(ask) || SECOND_CLAUSE.test(ask)) return null
  const found = classifyGitReadAsk(ask) ?? classifyGitReadAsk(commitQuestionGitText(ask) ?? '')
  // A branch on the remote needs the planner, and so does a question that may be about something else.
  if (!found || found.remote || (found.weak && !isRepoQuestion(ask))) return null
  const { kind, project, ref } = found
  if (!project && !OWN_PROJECT.test(ask)) return null
  return {
    kind: kind === 'commits' && !ref && ONE_COMMIT.test(ask) ? 'latest' : kind,
    project,
    ...(ref && { ref }),
  }
}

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
