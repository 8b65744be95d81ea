/*
 * Turns a vocabulary draft found in a sent ask into a yes-or-no question that waits in the
 * session's queue. The caller feeds asks in through learnVocabFrom, which fills a single pending
 * slot, and the queued callback empties that slot when it asks. A yes commits the draft, a no only
 * acknowledges, and other words start a new ask. An account reset empties the slot too.
 */
import { releaseAll } from '../../../../../shared/util/release-all.ts'
import type { SentAsk, VocabDraft } from '../../../../shared/vocabulary/learning/heard-history.ts'
import { VOCAB_QUESTION, vocabQuestionText } from '../../../../shared/vocabulary/learning/question.ts'
import type { SpeechVocabulary } from '../../../../shared/vocabulary/speech-vocabulary.ts'
import type { GuideController } from '../../../controller/guide-controller.ts'

const VOCAB_DRAFT_TTL_MS = 120_000
const VOCAB_QUESTION_HOLD_MS = 20_000

interface VocabQuestionDeps {
  controller: GuideController
  vocabulary: Pick<SpeechVocabulary, 'learnFrom' | 'commitVocabDraft'>
  /** Whether the live voice line is live. */
  isVoiceLive(): boolean
}

/** Asks, when the current task is over, whether a misheard word should be remembered. */
export function mountVocabQuestion({ controller, vocabulary, isVoiceLive }: VocabQuestionDeps) {
  let pendingVocabDraft: { draft: VocabDraft; at: number; voiceLive: boolean } | null = null

  async function save(draft: VocabDraft, voiceLive: boolean): Promise<void> {
    const run = controller.task.runId
    const line = (await vocabulary.commitVocabDraft(draft))
      ? `Got it. '${draft.heard}' means ${draft.meant} from now on.`
      : 'I could not save that one.'
    if (!controller.task.stale(run)) controller.local.acknowledge(line, voiceLive)
  }

  function presentVocabQuestion(): boolean {
    // Leaving here keeps the draft, so a later call can still ask about it while it is fresh
    // enough.
    if (!pendingVocabDraft || controller.task.stoppedReceipt) return false
    const { draft, at, voiceLive } = pendingVocabDraft
    // Emptied before the age check, so an expired draft is dropped for good and no draft is asked
    // about twice.
    pendingVocabDraft = null
    if (Date.now() - at > VOCAB_DRAFT_TTL_MS) return false
    const question = vocabQuestionText(draft)
    controller.questions.presentHeldQuestion({
      question,
      spoken: voiceLive ? question : '',
      holdMs: VOCAB_QUESTION_HOLD_MS,
      choices: VOCAB_QUESTION.choices,
      asked: VOCAB_QUESTION,
      onReply(reply, source, choice) {
        const [yes, no] = VOCAB_QUESTION.choices
        // Choice is compared with both answers because a free reply matches neither. It then runs
        // as an ask, and the draft is not saved.
        if (choice === yes) void save(draft, voiceLive)
        else if (choice !== no) void controller.start(reply, { source })
        else controller.local.acknowledge('Okay, I will not remember that.', voiceLive)
      },
    })
    return true
  }

  return {
    /** Call it with every sent ask. */
    learnVocabFrom(text: string, ask: SentAsk): void {
      const draft = vocabulary.learnFrom(text, ask)
      // A newer draft replaces the pending one, while an ask without a draft leaves it alone. The
      // voice state is kept from this moment, so the question and its acknowledgement follow how
      // the ask was made.
      if (draft) pendingVocabDraft = { draft, at: Date.now(), voiceLive: isVoiceLive() }
    },
    release: releaseAll(
      controller.session.addQueuedQuestion(presentVocabQuestion),
      controller.onAccountReset(() => {
        pendingVocabDraft = null
      }),
    ),
  }
}
