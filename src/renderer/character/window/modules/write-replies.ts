import { releaseAll } from '../../../../shared/util/release-all.ts'
import { interactionAbandon } from '../../../shared/trace/interaction-clock.ts'
import type { AskIntake } from '../../intake/ask-intake.ts'
import { WriteConfirms } from '../../listening/write-confirms.ts'

interface WriteRepliesDeps {
  jarn: Pick<Window['jarn'], 'mailboxAnswer' | 'onMailboxMessage' | 'islandUpdate'>
  intake: Pick<AskIntake, 'claims'>
}

/** Takes a spoken yes or no as the answer to the write card on show. */
export function mountWriteReplies({ jarn, intake }: WriteRepliesDeps) {
  const writes = new WriteConfirms()
  const stopFollowing = jarn.onMailboxMessage((message) => void writes.trackWriteConfirm(message))

  function takeReply(text: string): boolean {
    const reply = writes.spokenWriteReply(text)
    if (!reply) return false
    console.log(`[jarn-connectors] spoken ${reply.answer} for a pending write`)
    interactionAbandon('write-reply')
    void jarn.islandUpdate({ transcript: '', thinking: false, listening: false, review: false })
    void jarn.mailboxAnswer(reply.taskId, reply.answer).catch(() => {})
    return true
  }

  return {
    /** The id of the card that a reply would answer. */
    shown: (): string | undefined => writes.shown,
    takeReply,
    release: releaseAll(stopFollowing, intake.claims.register('write-card', takeReply)),
  }
}
