/*
 * Turns an untyped debug payload into one call on the explanations and a status word; when several
 * commands are set, stop wins over interrupt, interrupt over resume, and resume over beats.
 */
import { parseBeats } from '../../../shared/overlay/beats.ts'
import { asObject } from '../../../shared/util/json.ts'
import type { Explanations } from './explanations.ts'

/** Plays, pauses, resumes or stops beats for the debug server. Returns a status word. */
export function handleDebugAnnotate(explanations: Explanations, payload: unknown): string {
  const given = asObject(payload) ?? {}
  if (given.stop === true) return explanations.stopExplanation('debug') ? 'stopped' : 'idle'
  if (given.interrupt === true)
    return explanations.interruptExplanation('debug') ? 'interrupted' : 'not-running'
  if (given.resume === true) return explanations.resumeExplanation() ? 'resumed' : 'not-paused'
  const { beats } = parseBeats(given.beats, {
    space: given.space === 'screenshot' ? 'screenshot' : undefined,
  })
  // Not awaited, so the status is returned while the beats are still playing.
  void explanations.presentExplanation(beats)
  return beats.length > 0 ? `playing ${beats.length}` : 'nothing-to-play'
}
