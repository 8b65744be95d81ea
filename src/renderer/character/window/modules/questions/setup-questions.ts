import {
  SETUP_CHOICES,
  SETUP_QUEUE_MAX_MS,
  type SetupAnswer,
  type SetupQuestion,
} from '../../../../../shared/coding/setup-steps.ts'
import { releaseAll } from '../../../../../shared/util/release-all.ts'
import { withoutWaiting } from '../../../../shared/bridge/without-waiting.ts'
import type { GuideController } from '../../../controller/guide-controller.ts'

const SETUP_RECHECK_MS = 2000
const SETUP_HOLD_MIN_MS = 5000
const SETUP_LINE_MAX = 200
const SETUP_OFFER_CLOSED_LINE =
  'That offer had already closed, so I did nothing. The steps are still in your terminal.'

const isSetupChoice = (reply: string) =>
  Object.values(SETUP_CHOICES).some((label) => label.toLowerCase() === reply.trim().toLowerCase())

type AnswerSetup = (id: string, reply: string) => Promise<SetupAnswer | undefined>

/** The main process's service that runs a coding agent's setup steps. */
export interface SetupStepsService {
  setupStepsPresented(id: string): unknown
  setupStepsDismissed(id: string): unknown
  setupStepsAnswer: AnswerSetup
  onSetupQuestion(callback: (question: SetupQuestion) => void): () => void
}

interface SetupOptions {
  voiceLive?: boolean
  /** Takes the reply in place of the service. */
  answer?: AnswerSetup
}

/** Asks the setup service's questions, each as soon as no task or other question holds the island. */
export function mountSetupQuestions({
  controller,
  service,
  isVoiceLive,
}: {
  controller: GuideController
  service: SetupStepsService
  /** Whether the live voice line is live. */
  isVoiceLive(): boolean
}) {
  const { task, questions, session, local } = controller
  let pendingSetupQuestion: (SetupOptions & { q: SetupQuestion; at: number }) | null = null
  let recheck: ReturnType<typeof setInterval> | undefined

  function clearPending(): void {
    pendingSetupQuestion = null
    clearInterval(recheck)
  }

  function presentSetupQuestion(): boolean {
    const held = pendingSetupQuestion
    if (!held || Date.now() - held.at > SETUP_QUEUE_MAX_MS) {
      clearPending()
      return false
    }
    if (task.active || task.getState().active) return false
    clearPending()
    const { q, voiceLive } = held
    questions.presentHeldQuestion({
      apart: true,
      question: q.question,
      spoken: voiceLive && q.speak ? q.question : '',
      holdMs: Math.max(SETUP_HOLD_MIN_MS, q.holdMs),
      choices: q.choices,
      asked: { choices: [q.choices.at(0) ?? '', q.choices.at(-1) ?? ''] },
      // A step that asks for its own yes may charge money or change a file.
      plainYes: q.choices.includes(SETUP_CHOICES.go) ? 'alone' : undefined,
      onReply: (reply, source, choice = reply) => void resolveSetupAnswer(held, choice, source),
      onDropped: () => withoutWaiting(() => service.setupStepsDismissed(q.id)),
    })
    withoutWaiting(() => service.setupStepsPresented(q.id))
    return true
  }

  async function resolveSetupAnswer(
    held: SetupOptions & { q: SetupQuestion },
    reply: string,
    source: string,
  ): Promise<void> {
    const run = task.runId
    const result = await (held.answer ?? service.setupStepsAnswer)(held.q.id, reply).catch(() => undefined)
    if (task.stale(run)) return
    if (!result?.claimed && !isSetupChoice(reply)) return controller.start(reply, { source })
    // The service may have put its next question up before this result arrived.
    if (questions.isUp) return
    if (result?.claimed) local.acknowledge(result.line?.slice(0, SETUP_LINE_MAX) || 'Okay.', held.voiceLive)
    else local.acknowledge(SETUP_OFFER_CLOSED_LINE, held.voiceLive)
  }

  /** Returns true when the question is shown at once. A newer question replaces one that still waits. */
  function offerSetupQuestion(q: SetupQuestion, options: SetupOptions = {}): boolean {
    if (!q.id || !q.question.trim()) return false
    clearPending()
    pendingSetupQuestion = { ...options, q, at: Date.now() }
    recheck = setInterval(presentSetupQuestion, SETUP_RECHECK_MS)
    return presentSetupQuestion()
  }

  return {
    offerSetupQuestion,
    release: releaseAll(
      clearPending,
      service.onSetupQuestion((question) => offerSetupQuestion(question, { voiceLive: isVoiceLive() })),
      session.addQueuedQuestion(presentSetupQuestion),
      controller.onAccountReset(clearPending),
    ),
  }
}
