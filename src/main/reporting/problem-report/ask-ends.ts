import type { DiagEvent } from '../../telemetry/diag/scrub-event.ts'

/** An ask that is dropped before its first turn says nothing about the ask that it replaced. */
const isDiscarded = ({ outcome, turns }: DiagEvent) => outcome === 'aborted' && !turns

/** Returns each ask's relevant end event by ask id, in the order in which the asks first ended. */
export function askEnds(events: readonly DiagEvent[]): Map<string, DiagEvent> {
  const ends = new Map<string, DiagEvent>()
  for (const event of events) {
    const id = String(event.id ?? '')
    if (event.e === 'ask.end' && id !== '' && !(isDiscarded(event) && ends.has(id))) ends.set(id, event)
  }
  return ends
}
