/*
 * Turns a scrubbed input into the states for verify and ax-step. scrubInput has to run first, and
 * axStepState then extends observedState with capped context. observedState itself caps nothing,
 * so its callers must check the size.
 */
import { scrubVerdictState } from '../../../../shared/redaction/redact-records.ts'
import type { VerdictMode } from '../../../../shared/safety/run-verdict.ts'
import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'
import { type JsonObject, textOr } from '../../../../shared/util/json.ts'
import { capLinesUtf8, capUtf8 } from '../byte-caps.ts'
import type { VerdictInput } from '../input.ts'

/**
 * The memory and the selection are limited in bytes, but the site in characters, with one more for
 * the ellipsis when it is cut.
 */
const AX_STEP_MEMORY_MAX_BYTES = 1200
const AX_STEP_SELECTION_MAX_BYTES = 600
const AX_STEP_SITE_MAX_CHARS = 120

/** The states below take a scrubbed input, so that nothing is cut before it is scrubbed. */
export const scrubInput = (input: VerdictInput, mode: VerdictMode) =>
  scrubVerdictState(input, mode === 'shadow') as VerdictInput

/** Keeps `chars` characters, and marks a cut with an ellipsis after them. */
export const keepChars = (text: string, chars: number): string =>
  text.length > chars ? `${cutCharsSafe(text, chars)}…` : text

/**
 * Absent parts get empty values or null, so the state has the same fields for each input.
 */
export const observedState = (scrubbed: VerdictInput): JsonObject => ({
  observed: scrubbed.observed,
  inferred: scrubbed.inferred ?? {},
  history: scrubbed.history ?? [],
  ask: scrubbed.ask ?? '',
  ledger: scrubbed.ledger ?? { steps: [] },
  lastAction: scrubbed.lastAction ?? null,
  diff: scrubbed.diff ?? null,
})

export function axStepState(scrubbed: VerdictInput): JsonObject {
  const { observed, candidateText, keys } = scrubbed
  const { selection, site } = observed
  const memory = capLinesUtf8(textOr(scrubbed.memory, ''), AX_STEP_MEMORY_MAX_BYTES)
  // The second `observed` must follow the spread to replace the uncapped one. `candidateText` is
  // present even when empty, while `keys` and `memory` are left out when there is nothing to send.
  return {
    ...observedState(scrubbed),
    observed: {
      ...observed,
      ...(typeof selection === 'string' && { selection: capUtf8(selection, AX_STEP_SELECTION_MAX_BYTES) }),
      ...(typeof site === 'string' && { site: keepChars(site, AX_STEP_SITE_MAX_CHARS) }),
    },
    candidateText: candidateText ?? [],
    ...(keys !== undefined && { keys }),
    ...(memory && { memory }),
  }
}
