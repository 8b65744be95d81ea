import type { PromptGuideRequest } from '../../../../shared/coding/prompt-guide.ts'
import { releaseAll } from '../../../../shared/util/release-all.ts'
import type { RecentConversation } from '../../../shared/conversation/recent-conversation.ts'
import type { GuideController } from '../../controller/guide-controller.ts'
import { isPromptWritingAsk } from '../../live-line/asks/prompt-writing.ts'
import { takesAskBack } from '../../spoken-turns/passing-words.ts'
import type { Personal } from './memory/personal.ts'

const MINUTE_MS = 60_000
const QUESTION_HOLD_MS = 3 * MINUTE_MS

interface PromptAsksDeps {
  jarn: Pick<Window['jarn'], 'writePrompt' | 'cancelPrompt' | 'onGuideNextPrompt' | 'attachedContext'>
  controller: GuideController
  recent: Pick<RecentConversation, 'recentTurns'>
  personal: Pick<Personal, 'personalContextForAsk'>
}

/** `target` and `session` are set when the prompt continues a coding-agent session. */
type PromptAsk = Pick<PromptGuideRequest, 'ask' | 'target' | 'session'>

/** Earlier asks, each with what Jarn said next. */
function exchangesOf(turns: ReturnType<RecentConversation['recentTurns']>, now: number) {
  return turns.flatMap(({ role, text, at }, index) => {
    if (role !== 'user') return []
    const reply = turns[index + 1]
    return { ask: text, outcome: reply?.role === 'jarn' ? reply.text : '', agoMin: (now - at) / MINUTE_MS }
  })
}

/**
 * Has prompts for coding tools written, and copies them: "write me a prompt for a bakery's landing page", or the next
 * prompt for a coding-agent session, which the user asks for on the island.
 */
export function mountPromptAsks({ jarn, controller, recent, personal }: PromptAsksDeps): () => void {
  const { task, telemetry, local, questions, askClaims } = controller
  /** What the task that is about to begin is for. `isReply` is set when its words answer the writer's question. */
  let upcoming: (PromptAsk & { isReply: boolean }) | undefined

  function start(words: string, source: string, next: NonNullable<typeof upcoming>): void {
    upcoming = next
    // Another area may have taken the words, or they were refused.
    const decided = () => {
      if (upcoming === next) upcoming = undefined
    }
    void controller.start(words, { source, decided })
  }

  function putQuestion(asked: PromptAsk, question: string): void {
    task.active = false
    questions.presentHeldQuestion({
      question,
      spoken: question,
      holdMs: QUESTION_HOLD_MS,
      onReply(reply, source) {
        if (takesAskBack(reply)) local.acknowledge('Okay.')
        else start(reply, source, { ...asked, isReply: true })
      },
    })
  }

  /** The prompt writer takes no files. The agent loop does, and writes the prompt then. */
  async function hasAttachedFiles(): Promise<boolean> {
    const attached = await jarn.attachedContext({ background: true }).catch(() => null)
    return Boolean(attached?.text || attached?.images.length)
  }

  const releaseClaim = askClaims.register('prompts', {
    async asTask(run) {
      const { isReply, ...asked } = upcoming ?? { isReply: false, ask: task.userAsk }
      if (!upcoming && !isPromptWritingAsk(asked.ask)) return false
      upcoming = undefined
      if (!asked.session && (await hasAttachedFiles())) return false
      const answer = isReply ? task.userAsk : undefined
      const { memory, skills } = await personal.personalContextForAsk(asked.ask)
      if (task.stale(run)) return false
      const earlier = recent.recentTurns().filter(({ text }) => text !== task.userAsk)
      const cancel = () => void jarn.cancelPrompt().catch(() => {})
      const stopWatching = releaseAll(task.onBegin(cancel), controller.onTeardown(cancel))
      const outcome = await jarn
        .writePrompt({
          ...asked,
          answer,
          memory,
          skills,
          recentConversation: exchangesOf(earlier, Date.now()),
        })
        .catch(() => null)
      stopWatching()
      // The agent loop writes the prompt instead.
      if (!outcome?.ok || task.stale(run)) return false
      const { copied, result } = outcome
      const { prompt, question, title, say, ...tool } = result
      telemetry.routeLog('local', 'prompt')
      if (question) putQuestion(asked, question)
      else
        local.finishLocal(prompt, {
          say: copied ? say : 'Your prompt is ready.',
          standing: true,
          nextStep: null,
          shown: { answerTitle: title, answerPromptDoc: { ...tool, answer: prompt, title, copied } },
        })
      telemetry.finalizeTask('local', 'done')
      return true
    },
  })
  return releaseAll(
    releaseClaim,
    jarn.onGuideNextPrompt((ask, next) => start(ask, 'typed', { ask, ...next, isReply: false })),
  )
}
