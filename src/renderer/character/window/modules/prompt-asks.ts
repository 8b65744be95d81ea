import { isInterruptWord } from '../../../../shared/replies/short-lines.ts'
import type { RecentConversation } from '../../../shared/conversation/recent-conversation.ts'
import { isPlainNo } from '../../confirm/replies.ts'
import type { GuideController } from '../../controller/guide-controller.ts'
import { isPromptWritingAsk } from '../../live-line/asks/prompt-writing.ts'
import { asksForNothing } from '../../spoken-turns/passing-words.ts'
import type { Personal } from './memory/personal.ts'

const MINUTE_MS = 60_000
const QUESTION_HOLD_MS = 3 * MINUTE_MS

interface PromptAsksDeps {
  jarn: Pick<Window['jarn'], 'writePrompt'>
  controller: GuideController
  recent: Pick<RecentConversation, 'recentTurns'>
  personal: Pick<Personal, 'personalContextForAsk'>
}

/** Earlier asks, each with what Jarn said next. */
function exchangesOf(turns: ReturnType<RecentConversation['recentTurns']>, now: number) {
  return turns.flatMap(({ role, text, at }, index) => {
    if (role !== 'user') return []
    const reply = turns[index + 1]
    return { ask: text, outcome: reply?.role === 'jarn' ? reply.text : '', agoMin: (now - at) / MINUTE_MS }
  })
}

/** Has prompts for coding tools written, and copies them: "write me a prompt for a bakery's landing page". */
export function mountPromptAsks({ jarn, controller, recent, personal }: PromptAsksDeps): () => void {
  const { task, telemetry, local, questions, askClaims } = controller
  /** The ask to which the next one answers a question. */
  let asked = ''

  function putQuestion(ask: string, question: string): void {
    task.active = false
    questions.presentHeldQuestion({
      ...{ question, spoken: question, holdMs: QUESTION_HOLD_MS },
      onReply(reply, source) {
        if ([isInterruptWord, isPlainNo, asksForNothing].some((matches) => matches(reply)))
          local.acknowledge('Okay.')
        else {
          asked = ask
          void controller.start(reply, { source })
        }
      },
    })
  }

  return askClaims.register('prompts', {
    async asTask(run) {
      const [ask, answer] = asked ? [asked, task.userAsk] : [task.userAsk, undefined]
      asked = ''
      if (answer === undefined && !isPromptWritingAsk(ask)) return false
      const { memory } = await personal.personalContextForAsk(ask)
      const earlier = recent.recentTurns().filter(({ text }) => text !== task.userAsk)
      const outcome = await jarn
        .writePrompt({ ask, answer, memory, recentConversation: exchangesOf(earlier, Date.now()) })
        .catch(() => null)
      // The agent loop writes the prompt instead.
      if (!outcome?.ok || task.stale(run)) return false
      const { copied, result } = outcome
      const { prompt, question, title, say, ...target } = result
      telemetry.routeLog('local', 'prompt')
      if (question) putQuestion(ask, question)
      else
        local.finishLocal(prompt, {
          say: copied ? say : 'Your prompt is ready.',
          standing: true,
          nextStep: null,
          shown: { answerTitle: title, answerPromptDoc: { ...target, answer: prompt, title, copied } },
        })
      telemetry.finalizeTask('local', 'done')
      return true
    },
  })
}
