import { askedBy } from '../../../../shared/replies/asked-by.ts'
import { releaseAll } from '../../../../shared/util/release-all.ts'
import { withoutWaiting } from '../../../shared/bridge/without-waiting.ts'
import { interactionAbandon } from '../../../shared/trace/interaction-clock.ts'
import type { GuideController } from '../../controller/guide-controller.ts'
import type { AskIntake } from '../../intake/ask-intake.ts'
import { WriteConfirms } from '../../listening/write-confirms.ts'
import { NEEDS_YES_LINE } from '../../task/questions/held-questions.ts'
import {
  type OpenQuestion,
  type ReplyReading,
  readByModel,
  readPlainly,
} from '../../task/questions/reply-reader.ts'

const CHOICES = ['Yes', 'No']
/** What these do can be undone or is only said. All else needs a plain yes. */
const MILD_VERBS = ['send', 'create', 'add', 'reply', 'update', 'draft']

interface WriteRepliesDeps {
  jarn: Pick<
    Window['jarn'],
    'mailboxAnswer' | 'onMailboxMessage' | 'islandShow' | 'islandUpdate' | 'onIslandDismissed'
  >
  controller: Pick<GuideController, 'island' | 'speaker' | 'questions' | 'readChoice' | 'session' | 'task'>
  intake: Pick<AskIntake, 'claims'>
}

/** The question reads "Create issue in Tracker? The printer is broken", and others may have written what follows it. */
function openQuestion(text: string): OpenQuestion {
  const question = text.slice(0, text.indexOf('?') + 1) || text
  const { verbs } = askedBy(question)
  const isMild = MILD_VERBS.includes(verbs[0] ?? '')
  return {
    question,
    choices: CHOICES,
    asked: { choices: CHOICES, verbs },
    plainYes: isMild ? undefined : 'alone',
  }
}

/** Takes the user's words as the answer to the write card on show. */
export function mountWriteReplies({ jarn, controller, intake }: WriteRepliesDeps) {
  const { questions, session, task } = controller
  const writes = new WriteConfirms()
  /** The write whose card a new ask has taken off the island. No reply is meant for it until it is back. */
  let covered: string | undefined
  const shown = () => (writes.shown === covered ? undefined : writes.shown)

  function showAgain(): boolean {
    const { card } = writes
    if (!card || shown()) return false
    covered = undefined
    questions.hasSaidMore = false
    withoutWaiting(jarn.islandShow)
    withoutWaiting(() => jarn.islandUpdate({ writeConfirm: card }))
    return true
  }

  const showWhenFree = () => !questions.isUp && !task.getState().active && showAgain()

  /** `isForLater` leaves the card open. */
  function takeReply(text: string, isForLater = false): boolean | Promise<boolean> {
    const taskId = shown()
    const { question } = writes
    if (!taskId || !question) return false
    const take = (reading: ReplyReading): boolean => {
      // The card may have been answered with a press meanwhile.
      if (reading.kind === 'other' || shown() !== taskId) return false
      void jarn.islandUpdate({
        transcript: '',
        thinking: false,
        listening: false,
        review: false,
        voiceNotice: '',
      })
      if (reading.kind === 'needs-yes') {
        controller.island.showNotice(NEEDS_YES_LINE)
        controller.speaker.voice(NEEDS_YES_LINE)
      } else if (reading.kind === 'choice') {
        const answer = reading.choice.toLowerCase()
        console.log(`[jarn-connectors] the reply "${answer}" answers a pending write`)
        interactionAbandon('write-reply')
        void jarn.mailboxAnswer(taskId, answer).catch(() => {})
      }
      return true
    }
    if (isForLater) return take({ kind: 'wait' })
    const open = openQuestion(question)
    const plain = readPlainly(text, open)
    return plain ? take(plain) : readByModel(text, open, controller.readChoice).then(take)
  }

  return {
    /** The id of the card that a reply would answer. */
    shown,
    takeReply,
    release: releaseAll(
      jarn.onMailboxMessage((message) => {
        if (!writes.trackWriteConfirm(message)) return
        questions.hasSaidMore = false
        // The new card, which the running ask may need, comes up only after the older one is answered.
        showAgain()
      }),
      task.onBegin(() => {
        covered = writes.shown
      }),
      session.addQueuedQuestion(showWhenFree),
      jarn.onIslandDismissed(showWhenFree),
      intake.claims.register('write-card', (text, _source, isForLater) => takeReply(text, isForLater)),
    ),
  }
}
