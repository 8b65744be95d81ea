/*
 * Takes the numbered items of a text as plain steps, in the order of the page.
 */
import { stripMd } from '../../../../shared/page-text/strip-markdown.ts'
import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'
import { CAPS } from './caps.ts'
import { type ExtractionStats, isKept } from './prose.ts'

const STEP_MIN = 3
const NUMBERED = /^[^\S\n]*\d{1,3}[.)][^\S\n]+(\S.*)$/gm

/** The items of a section's numbered lists. */
export function extractSteps(body: string, stats?: ExtractionStats): string[] {
  const steps: string[] = []
  for (const [, item = ''] of body.matchAll(NUMBERED)) {
    // Counts kept steps, so short or suspect items take no place.
    if (steps.length === CAPS.steps) break
    const step = stripMd(item)
    // The whole step is judged before it is cut.
    if (step.length >= STEP_MIN && isKept(step, stats)) steps.push(cutCharsSafe(step, CAPS.step))
  }
  return steps
}
