/*
 * Cuts the assistant off, in the local audio and in the service's conversation, and decides what
 * becomes of the user turn that was being answered. A soft interrupt before any audio keeps that
 * turn for merging with the next one. A stop or a hard interrupt abandons it, and a hard one also
 * supersedes the turn and closes the window. The slot is cancelled last, because the steps before
 * it still read its state.
 */
import {
  buildTruncateItemEvent,
  realtimeSpeechCancellation,
} from '../../../../shared/voice/realtime/client-events.ts'
import type { PendingExplanationOffer } from '../../offers/pending-offer.ts'
import { computeSpokenTruncateMs } from '../input/turn-taking/spoken-truncate.ts'
import type { Line } from '../line.ts'
import type { InterruptOptions } from '../session.ts'
import { excerpt } from '../state/masked.ts'

type InterruptedLine = Pick<
  Line,
  'channel' | 'slot' | 'turns' | 'input' | 'output' | 'window' | 'life' | 'owner'
>

/** Stops the audio, and cuts the assistant's item in the service's conversation to what the user heard. */
function silenceVoice({ channel, slot, input, output }: InterruptedLine, reason: string): void {
  // Read before the cut, so that it tells whether there was audio to truncate.
  const { playing } = output
  if (output.audible) console.log(`[jarn-realtime] interrupt — cutting Jarn mid-utterance (${reason})`)
  const cut = output.cutPlayback(reason)
  // The latency is in seconds: 0.1 becomes 100 ms, and 1500 ms played then truncates at 1400. Zero
  // or an unknown latency becomes undefined.
  const latencyMs = (input.audioContext?.outputLatency ?? 0) * 1000 || undefined
  const truncate =
    cut && playing
      ? buildTruncateItemEvent(cut.itemId, computeSpokenTruncateMs(cut.playedMs, latencyMs))
      : undefined
  for (const event of realtimeSpeechCancellation(slot.inFlight, truncate)) channel.send(event)
  if (truncate)
    console.log(
      `[jarn-duplex] truncate item=${truncate.item_id} audio_end_ms=${truncate.audio_end_ms} (${reason})`,
    )
  input.noteInterrupt({ audible: playing, itemId: truncate?.item_id, audioEndMs: truncate?.audio_end_ms })
}

export function interrupt(
  line: InterruptedLine,
  offers: Pick<PendingExplanationOffer, 'clear'>,
  { reason = 'unspecified', hard = false }: InterruptOptions = {},
): void {
  if (line.life.closed) return
  const { slot, turns, input, output } = line
  // Matches anywhere in the reason and in any case, so "user Cancelled" counts as a stop. The
  // wording of a reason therefore changes behaviour.
  const isStop = /stop|cancel/i.test(reason)
  // Taken before silenceVoice, which ends the state that it describes.
  const wasThinking = !output.playing && (slot.inFlight || slot.replyOwed || input.gateArmed)
  if (isStop) offers.clear()
  output.dropHeldLines({ handOff: !hard && !isStop })
  silenceVoice(line, reason)

  if (hard || isStop || /closed/i.test(reason)) {
    input.holdUnspoken(null)
    turns.thinkingAbout = ''
  } else if (wasThinking && turns.thinkingAbout) {
    input.holdUnspoken(turns.thinkingAbout)
    // The merged turn gets its own reply, unless the owner takes it.
    slot.replyOwed = false
    console.log(
      `[jarn-duplex] early barge-in while thinking — holding unspoken turn for merge: "${excerpt(turns.thinkingAbout, 60)}"`,
    )
    turns.thinkingAbout = ''
  }

  if (hard) {
    input.clearTranscriptGate('hard interrupt')
    turns.supersede()
    turns.interruptLast()
    // The interrupted turn's transcript never completes, and a leftover partial would count as a barge-in.
    if (turns.partial) {
      turns.partial = ''
      line.owner.notify('onUserPartial', '')
    }
    slot.replyOwed = false
    line.window.close('hard interrupt (the user asked for silence)')
  }
  // silenceVoice needs slot.inFlight to choose its events, so an earlier cancel could leave the
  // response running in the service.
  slot.cancel()
}
