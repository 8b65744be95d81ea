/*
 * Builds the test line that the asks tests share: real asks, context, offers and recent
 * conversation on top of a fake line with a mocked gate and output. Tests push service events in
 * through `commit`, `transcribe` and `say`, and read the effects from `sent` and the mocked
 * callbacks.
 */
import { vi } from 'vitest'
import { looksLikeSecret } from '../../../../shared/safety/secret-shape.ts'
import { RecentConversation } from '../../../shared/conversation/recent-conversation.ts'
import { PendingExplanationOffer } from '../../offers/pending-offer.ts'
import { createLineContext } from '../context/line-context.ts'
import { fakeLine } from '../line.testing.ts'
import { createLineAsks } from './line-asks.ts'

/** A line with its real asks and context. An override starts its task once for each turn, as the output's does. */
export function lineWithAsks({ pttMode = true } = {}) {
  const fake = fakeLine({ pttMode })
  const { line, sent, callbacks } = fake
  const services = {
    offers: new PendingExplanationOffer(),
    recent: new RecentConversation(),
    refuseSecret: vi.fn(looksLikeSecret),
    questionOpen: vi.fn(() => false),
    concernsTasks: vi.fn(() => false),
  }
  const asks = fake.use('asks', createLineAsks(line, services))
  fake.use('context', createLineContext(line))
  // With push-to-talk the gate is armed and takes each turn. Hands-free has no gate, so settling
  // returns false and the turn goes on to the edit check.
  line.input.gateArmed = pttMode
  line.input.settleTranscriptGate.mockReturnValue(pttMode)
  line.output.fireDenialOverride.mockImplementation((ask) => {
    // A turn that has already started its task is refused here, so a second override for it does
    // nothing.
    if (!asks.userSpokeSinceLastTask) return false
    asks.startOverrideTask(ask)
    return true
  })

  function commit(): string {
    // The id carries the turn's coming number, so tests can expect "item-1" for the first turn.
    const itemId = `item-${line.turns.commitSeq + 1}`
    fake.receive({ type: 'input_audio_buffer.committed', item_id: itemId })
    return itemId
  }
  const transcribe = (itemId: string, transcript: string) =>
    fake.receive({
      type: 'conversation.item.input_audio_transcription.completed',
      item_id: itemId,
      transcript,
    })

  return {
    ...fake,
    ...services,
    asks,
    commit,
    transcribe,
    say: (text: string) => transcribe(commit(), text),
    voiceSays: (text: string) => line.goal.noteAssistantLine(text),
    modelStarts: (args: Record<string, unknown>) =>
      asks.runToolCall('start_task', args, line.turns.commitSeq),
    // Lists the arguments of each tool call, including calls that failed.
    startedTasks: () => callbacks.onToolCall.mock.calls.map(([{ args }]) => args),
    /** The texts that were added to the service's conversation, each as "role: text". */
    items: () =>
      sent.flatMap((event) =>
        event.type === 'conversation.item.create' && event.item.type === 'message'
          ? `${event.item.role}: ${event.item.content.map((part) => ('text' in part ? part.text : '')).join('')}`
          : [],
      ),
  }
}
