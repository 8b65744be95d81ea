/*
 * Keeps a verdict on whether an ask advances, fed by finished steps and by beats. Both write to
 * the same closure state, which why reads in order of priority. After an extension, mark clears
 * the progress flags but not the repeat counts, so an ask once found repeating stays so for the
 * life of the meter.
 */
import { BUDGET_EXTEND } from '../../../../shared/loop/limits.ts'
import type { StepResult } from '../../../../shared/loop/steps.ts'
import type { ProgressBeat } from '../tool-contract.ts'

const KEY_MAX = 300
/** Waiting and looking repeat by their nature. */
const PASSIVE_POLL = /^(?:wait|poll|screenshot|zoom|observe)\b/i

export type ProgressReason = 'failed' | 'repeating' | 'stalled' | 'progress' | 'no_progress'
export type ProgressMeter = ReturnType<typeof createProgressMeter>

/** Tells whether an ask is moving forward and may therefore have its budget extended. */
export function createProgressMeter(repeatMax: number = BUDGET_EXTEND.repeatMax) {
  const counts = new Map<string, number>()
  let repeating = false
  let sinceMark = { progressed: false, failed: false, stalled: false }

  function beat({ key, progressed }: ProgressBeat): void {
    if (key && !PASSIVE_POLL.test(key)) {
      // Keys that share their first 300 characters count as one.
      const cut = key.slice(0, KEY_MAX)
      const count = (counts.get(cut) ?? 0) + 1
      counts.set(cut, count)
      repeating ||= count > repeatMax
    }
    // Progress wipes an earlier failure, so fail then act reads as progress, but act then fail as
    // failed.
    sinceMark = progressed ? { progressed, failed: false, stalled: false } : { ...sinceMark, stalled: true }
  }

  function why(): ProgressReason {
    if (sinceMark.failed) return 'failed'
    if (repeating) return 'repeating'
    if (sinceMark.stalled) return 'stalled'
    return sinceMark.progressed ? 'progress' : 'no_progress'
  }

  return {
    beat,
    why,
    // A verified read or answer changes nothing. The "step:" prefix keeps step keys apart from
    // beat keys and out of reach of PASSIVE_POLL; an empty key stays empty and is not counted.
    step({ state, tool }: StepResult, key: string, readTools: readonly string[]): void {
      if (state === 'failed' || state === 'blocked') sinceMark = { ...sinceMark, failed: true, stalled: true }
      else if (state === 'verified' && tool !== 'answer' && !readTools.includes(tool))
        beat({ key: key && `step:${key}`, progressed: true })
    },
    canExtend: (): boolean => why() === 'progress',
    /** Called after each extension: the next one needs new progress. */
    mark(): void {
      sinceMark = { progressed: false, failed: false, stalled: false }
    },
  }
}
