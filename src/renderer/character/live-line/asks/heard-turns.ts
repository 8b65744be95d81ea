import { interactionEnd } from '../../../shared/trace/interaction-clock.ts'
import { isConversationClosing } from '../../spoken-turns/closers.ts'
import { transcriptIsAnAsk } from '../../spoken-turns/transcript-is-ask.ts'
import type { Line } from '../line.ts'
import { editingTranscript } from '../output/guards/editing-ask.ts'
import type { AsksServices } from '../parts/asks.ts'
import type { AskHistory } from './ask-history.ts'
import type { TaskState } from './task-state.ts'
import type { TurnScreen } from './turn-screen.ts'
import type { TurnWaiters } from './turn-waiters.ts'

type HeardLine = Pick<
  Line,
  'pttMode' | 'owner' | 'channel' | 'turns' | 'record' | 'closing' | 'input' | 'output' | 'interrupt'
>

interface HeardTurnsDeps extends Pick<AsksServices, 'refuseSecret'> {
  screen: TurnScreen
  history: AskHistory
  task: TaskState
  waiters: TurnWaiters
}

/** Takes each spoken turn from its transcript to the transcript gate, unless the line handles the turn itself. */
export function listenForHeardTurns(line: HeardLine, deps: HeardTurnsDeps): void {
  const { channel, turns, record } = line
  const { screen, task, waiters } = deps
  /** The words of turn `fromSeq`, which arrived while the gate already waited for turn `intoSeq`. */
  let overtaken: { text: string; fromSeq: number; intoSeq: number } | undefined

  /** Returns the ask of turn `seq`: its own words, after those of a turn that it overtook. */
  function withOvertakenWords(own: string, seq: number): string {
    const before = overtaken
    overtaken = undefined
    const joins = before && seq <= before.intoSeq && task.mayStartFrom(before.fromSeq)
    return joins && !isConversationClosing(own) ? `${before.text} ${own}`.trim() : own
  }

  /** The service has heard the key. Deleting the item keeps it from the voice model's later replies. */
  function dropSecretTurn(itemId: string, seq: number): void {
    task.spendTurn(seq)
    channel.send({ type: 'conversation.item.delete', item_id: itemId })
    if (seq !== turns.commitSeq) return
    line.interrupt({ hard: true, reason: 'the turn held a key' })
    if (!line.input.capturing) line.owner.notify('onCaptureEnd', { committed: false, reason: 'secret' })
    interactionEnd('not-a-turn')
  }

  /** Requests the reply without offering the turn to the owner first. */
  function answerAtOnce(reason: string): void {
    if (!line.input.gateArmed) return
    line.input.clearTranscriptGate(reason)
    if (!line.input.capturing) line.output.requestResponse(reason)
  }

  function hearNewestTurn(text: string, itemId: string, seq: number): void {
    screen.land(text, seq)
    if (line.closing.handleConversationClosing(text)) return
    if (line.closing.closedByUser) line.closing.reopen()

    const screening = screen.screen(text, seq)
    if (screening === 'say') answerAtOnce('bare reply: say')
    if (screening !== 'none' || line.input.settleTranscriptGate(text, itemId)) return
    // The gate already waits for a newer turn, whose commit the service has not reported yet.
    if (line.input.gateArmed) overtaken = { text, fromSeq: seq, intoSeq: seq + 1 }
    // No gate offers a hands-free turn to the owner, and the voice model tends to talk about an edit instead.
    const edit = editingTranscript(text, !line.pttMode && !task.active, itemId, turns.lastCommitItemId)
    if (edit) line.output.fireDenialOverride(edit, '', 'transcript')
  }

  /** The owner is offered only the newest turn, so the first half of an ask with a pause in it must join that one. */
  function hearEarlierTurn(text: string, seq: number): void {
    if (line.input.gateArmed) {
      overtaken = { text, fromSeq: seq, intoSeq: turns.commitSeq }
      return
    }
    screen.land(text, seq)
    if (task.mayStartFrom(seq)) deps.history.note(text)
  }

  function hearTurn(said: string, itemId: string, seq: number): void {
    const own = transcriptIsAnAsk(said) ? said : ''
    const text = withOvertakenWords(own, seq)
    if (own) record.pushTurn({ role: 'user', text: own, at: Date.now() })
    if (!text) line.input.settleTranscriptGate(said, itemId)
    else if (seq === turns.commitSeq) hearNewestTurn(text, itemId, seq)
    else hearEarlierTurn(text, seq)
  }

  channel.on('conversation.item.input_audio_transcription.completed', ({ item_id: itemId, transcript }) => {
    const seq = turns.seqOf(itemId)
    if (seq === undefined) return
    const said = transcript.trim()
    // The waiting calls resume only after this listener has returned.
    waiters.wake(seq)
    if (deps.refuseSecret(said)) dropSecretTurn(itemId, seq)
    else hearTurn(said, itemId, seq)
  })

  // The voice model hears the audio itself, so it can answer without the transcript.
  channel.on('conversation.item.input_audio_transcription.failed', ({ item_id: itemId }) => {
    console.warn('[jarn-realtime] the turn could not be transcribed')
    waiters.wake(turns.seqOf(itemId) ?? 0)
    if (itemId === turns.lastCommitItemId) answerAtOnce('transcript failed')
  })
}
