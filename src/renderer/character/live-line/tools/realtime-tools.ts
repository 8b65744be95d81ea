import { plainReply } from '../../../../shared/replies/plain-reply.ts'
import type { GuideController } from '../../controller/guide-controller.ts'
import type { HostDeps } from '../host/parts.ts'
import type { RealtimeToolCall } from '../session.ts'
import { startStructured } from './structured-ask.ts'

const BY_VOICE = { source: 'voice' }

interface RealtimeToolsDeps {
  controller: GuideController
  /** What the user last said to the question or card on show, or null. */
  replyToQuestion(): string | null
  writeCard: HostDeps['writeCard']
  stopAssistantResponse(reason: string): void
  stopSnowIfIdle(): void
}

/** Reads an argument as trimmed text; a missing one is empty. */
type Arg = (name: string) => string

/** Returns the function that runs the voice model's tool calls. It resolves to the text that the model is told. */
export function createRealtimeTools(deps: RealtimeToolsDeps) {
  const { controller } = deps
  const { task, steering, questions } = controller

  const tools: Record<string, (arg: Arg) => string | Promise<string>> = {
    async start_task(arg) {
      const ask = arg('ask')
      if (!ask) return 'failed: no task named'
      const intent = { ask, said: arg('said'), app: arg('app'), url: arg('url'), task: arg('task') }
      return `${await startStructured(controller, intent, BY_VOICE)}: ${ask}`
    },

    nudge_task: (arg) => steering.nudgeOrStart(arg('text'), BY_VOICE),

    stop_task() {
      const wasIdle = !task.active
      deps.stopAssistantResponse('stop_task tool')
      if (wasIdle) deps.stopSnowIfIdle()
      return 'stopped'
    },

    async answer_step(arg) {
      const text = arg('text')
      if (!text) return 'failed: empty answer'
      const said = deps.replyToQuestion() ?? ''
      if (!questions.isUp && deps.writeCard.shown())
        return said && (await deps.writeCard.takeReply(said))
          ? 'passed along'
          : 'failed: the user has said neither yes nor no'
      if (!questions.mayApprove(text) || questions.isYes(said)) {
        controller.answer(text, 'voice')
        return 'passed along'
      }
      // The model reads web pages and the screen, which can talk it into a yes.
      const isYes = said !== '' && !plainReply(said) && (await questions.answerIfYes(said, 'voice'))
      return isYes ? 'passed along' : 'failed: the user has not said yes to this question'
    },

    deep_explain(arg) {
      const ask = arg('ask')
      if (!ask) return 'failed: nothing to explain'
      void startStructured(controller, { ask, said: arg('said') }, BY_VOICE)
      return 'lesson rendering, it will speak its own answer; stay quiet'
    },
  }

  return async function execRealtimeTool({ name, args }: RealtimeToolCall): Promise<string> {
    const tool = Object.hasOwn(tools, name) ? tools[name] : undefined
    return tool ? tool((key) => String(args[key] ?? '').trim()) : 'unknown tool'
  }
}
