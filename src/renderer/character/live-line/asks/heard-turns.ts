import { interactionEnd } from '../../../shared/trace/interaction-clock.ts'
import { transcriptIsAnAsk } from '../input/turn-taking/transcript-is-ask.ts'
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
    record.pushTurn({ role: 'user', text, at: Date.now() })
    if (line.closing.handleConversationClosing(text)) return
    if (line.closing.closedByUser) line.closing.reopen()

    const screening = screen.screen(text, seq)
    if (screening === 'say') answerAtOnce('bare reply: say')
    if (screening !== 'none' || line.input.settleTranscriptGate(text, itemId)) return
    // No gate offers a hands-free turn to the owner, and the voice model tends to talk about an edit instead.
    const edit = editingTranscript(text, !line.pttMode && !task.active, itemId, turns.lastCommitItemId)
    if (edit) line.output.fireDenialOverride(edit, '', 'transcript')
  }

  /** A newer turn was committed meanwhile, so this one is only remembered. */
  function hearEarlierTurn(said: string, seq: number): void {
    screen.land(said, seq)
    record.pushTurn({ role: 'user', text: said, at: Date.now() })
    if (task.mayStartFrom(seq)) deps.history.note(said)
  }

  channel.on('conversation.item.input_audio_transcription.completed', ({ item_id: itemId, transcript }) => {
    const seq = turns.seqOf(itemId)
    if (seq === undefined) return
    const said = transcript.trim()
    // The waiting calls resume only after this listener has returned.
    waiters.wake(seq)
    if (deps.refuseSecret(said)) dropSecretTurn(itemId, seq)
    else if (!transcriptIsAnAsk(said)) line.input.settleTranscriptGate(said, itemId)
    else if (seq === turns.commitSeq) hearNewestTurn(said, itemId, seq)
    else hearEarlierTurn(said, seq)
  })

  // The voice model hears the audio itself, so it can answer without the transcript.
  channel.on('conversation.item.input_audio_transcription.failed', ({ item_id: itemId }) => {
    console.warn('[jarn-realtime] the turn could not be transcribed')
    waiters.wake(turns.seqOf(itemId) ?? 0)
    if (itemId === turns.lastCommitItemId) answerAtOnce('transcript failed')
  })
}
