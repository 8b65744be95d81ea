/*
 * Builds the state that the judge reads for each battery except ax-step, which has a builder of
 * its own. buildVerdictState picks the part of the input that belongs to the battery, scrubs and
 * caps its texts, and measures the result against the byte budget. A state that is still too large
 * raises an error, except for progress, which sheds content instead.
 */
import { scrubCodeLine } from '../../../../shared/redaction/redact.ts'
import { scrubVerdictState } from '../../../../shared/redaction/redact-records.ts'
import type { Battery, VerdictMode } from '../../../../shared/safety/run-verdict.ts'
import { asObject, type JsonObject, textOr } from '../../../../shared/util/json.ts'
import { capUtf8, scrubAndCap } from '../byte-caps.ts'
import type { VerdictInput } from '../input.ts'
import { STATE_BUDGET, verdictStateFits } from './budget.ts'
import { observedState, scrubInput } from './observed.ts'
import { buildProgressState } from './progress.ts'

const SCRIPT_ASK_MAX_BYTES = 1000
const CONTROL_LABEL_MAX_BYTES = 160
const LANE_ASK_MAX_BYTES = 600
const DISPATCH_ASK_MAX_BYTES = 2000
const APP_MAX_BYTES = 120
/**
 * An allowlist: other texts on a control do not reach the judge.
 */
const CONTROL_TEXTS = ['act', 'role', 'subrole', 'label', 'key', 'host', 'app', 'planEffect']

/**
 * Scrubs line by line and keeps the line breaks, so the script retains its structure.
 */
const scrubCode = (text: string) => text.split('\n').map(scrubCodeLine).join('\n')

/**
 * Needed even after the caps, because escaping in JSON adds bytes. An ask of 2000 quotation marks
 * doubles to 4000, which with the field names exceeds the budget for dispatch.
 */
function withinBudget(battery: Battery, state: JsonObject): JsonObject {
  if (!verdictStateFits(battery, state)) throw new Error(STATE_BUDGET)
  return state
}

/** Throws when the script is too long, because a source that was cut could hide its worst statement. */
export const buildScriptState = ({ ask, script }: Pick<VerdictInput, 'script'> & { ask?: unknown }) =>
  withinBudget('script', {
    ask: capUtf8(scrubCode(textOr(ask, '')), SCRIPT_ASK_MAX_BYTES),
    app: scrubAndCap(script?.app ?? '', APP_MAX_BYTES),
    language: script?.language === 'JavaScript' ? 'JavaScript' : 'AppleScript',
    source: scrubCode(script?.source ?? ''),
  })

function controlState(input: VerdictInput): JsonObject {
  const control = asObject(input.control) ?? {}
  // Fills each name with a string, empty if need be, so the label exists after scrubbing.
  const texts = Object.fromEntries(CONTROL_TEXTS.map((name) => [name, textOr(control[name], '')]))
  // Scrubbed as one record, because the role decides whether the label is private.
  const scrubbed = scrubVerdictState(texts) as typeof texts
  // The capped label must follow the spread to replace the full one. It is cut only after
  // scrubbing, since a cut secret might no longer be recognized. The two flags need a real true,
  // so the string "true" counts as false.
  return {
    ...scrubbed,
    label: capUtf8(scrubbed.label!, CONTROL_LABEL_MAX_BYTES),
    isDefault: control.isDefault === true,
    filled: control.filled === true,
  }
}

const askState = (asked: { ask: string; front?: string } | undefined, askMaxBytes: number) => ({
  ask: scrubAndCap(asked?.ask ?? '', askMaxBytes),
  front: scrubAndCap(asked?.front ?? '', APP_MAX_BYTES),
})

/** The part of the input that the judge may read. Throws "state-budget" and the scrubber's errors. */
export function buildVerdictState(
  battery: Exclude<Battery, 'ax-step'>,
  input: VerdictInput,
  mode: VerdictMode,
): JsonObject {
  // Progress and script are returned directly because their builders do their own fitting or
  // checking. `mode` matters only to verify, whose whole input is scrubbed.
  switch (battery) {
    case 'progress':
      return buildProgressState(input)
    case 'script':
      return buildScriptState(input)
    case 'control':
      return withinBudget(battery, controlState(input))
    case 'lane':
      return withinBudget(battery, askState(input.lane, LANE_ASK_MAX_BYTES))
    case 'dispatch':
      return withinBudget(battery, askState(input.dispatch, DISPATCH_ASK_MAX_BYTES))
    case 'verify':
      return withinBudget(battery, observedState(scrubInput(input, mode)))
  }
}
