import { releaseAll } from '../../../../../shared/util/release-all.ts'
import type { GuideController } from '../../../controller/guide-controller.ts'

const VOCAB_DRAFT_TTL_MS = 120_000
const VOCAB_QUESTION_HOLD_MS = 20_000

interface VocabDraft {
  heard: string
  meant: string
}

interface VocabQuestionDeps<Draft> {
  controller: GuideController
  vocabQuestionText(draft: Draft): string
  vocabAnswerOf(reply: string): 'yes' | 'no' | null
  /** Returns the saved item, or null when nothing was saved. */
  commitVocabDraft(draft: Draft): unknown
}

/** Asks, when the current task is over, whether a misheard word should be remembered. */
export function mountVocabQuestion<Draft extends VocabDraft>(deps: VocabQuestionDeps<Draft>) {
  const { controller } = deps
  let pendingVocabDraft: { draft: Draft; at: number; voiceLive: boolean } | null = null

  const save = (draft: Draft) =>
    deps.commitVocabDraft(draft)
      ? `Got it. '${draft.heard}' means ${draft.meant} from now on.`
      : 'I could not save that one.'

  function presentVocabQuestion(): boolean {
    if (!pendingVocabDraft || controller.task.stoppedReceipt) return false
    const { draft, at, voiceLive } = pendingVocabDraft
    pendingVocabDraft = null
    if (Date.now() - at > VOCAB_DRAFT_TTL_MS) return false
    const question = deps.vocabQuestionText(draft)
    controller.questions.presentHeldQuestion({
      question,
      spoken: voiceLive ? question : '',
      holdMs: VOCAB_QUESTION_HOLD_MS,
      choices: ['Yes', 'No'],
      onReply(reply, source) {
        const answer = deps.vocabAnswerOf(reply)
        if (!answer) void controller.start(reply, { source })
        else
          controller.local.acknowledge(
            answer === 'yes' ? save(draft) : 'Okay, I will not remember that.',
            voiceLive,
          )
      },
    })
    return true
  }

  return {
    offerVocabDraft(draft: Draft, { voiceLive = false } = {}): void {
      pendingVocabDraft = { draft, at: Date.now(), voiceLive }
    },
    release: releaseAll(
      controller.session.addQueuedQuestion(presentVocabQuestion),
      controller.onAccountReset(() => {
        pendingVocabDraft = null
      }),
    ),
  }
}
