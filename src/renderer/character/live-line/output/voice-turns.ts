import type { Line } from '../line.ts'
import type { VoiceResponse } from './voice-responses.ts'

/** Records what the voice said as turns, and keeps the service's conversation free of second copies. */
export class VoiceTurns {
  readonly #line: Pick<Line, 'record' | 'goal' | 'channel'>
  #readAloud: { response: VoiceResponse; text: string; wasHeld: boolean }[] = []

  constructor(line: Pick<Line, 'record' | 'goal' | 'channel'>) {
    this.#line = line
  }

  /** A supplied line is recorded as it was written, so that it equals its copy in the page's conversation. */
  record(response: VoiceResponse): void {
    const { record, goal } = this.#line
    const { script } = response
    const text = script && script.kind !== 'beat' ? script.text : response.transcript.trim()
    if (script?.kind === 'read-aloud')
      this.#readAloud.push({ response, text, wasHeld: record.holds('assistant', text) })
    goal.noteAssistantLine(text)
    record.pushTurn({ role: 'assistant', text, at: Date.now() }, { outOfBand: script?.kind === 'answer' })
  }

  /** An item is deleted only after it has played, because an interrupt may still truncate it. */
  deleteCoveredReadAloud(): void {
    const itemIds = this.#readAloud
      .filter(({ response }) => response.played)
      .filter(({ text, wasHeld }) => wasHeld || this.#line.record.holdsAsPart('assistant', text))
      .flatMap(({ response }) => response.itemId ?? [])
    this.#readAloud = this.#readAloud.filter(({ response }) => !response.played)
    if (itemIds.length === 0) return
    for (const item_id of itemIds) this.#line.channel.send({ type: 'conversation.item.delete', item_id })
    console.log(
      `[jarn-realtime] read-aloud audio item dropped from the conversation (the full answer is there as text, ${itemIds.length} item(s))`,
    )
  }
}
