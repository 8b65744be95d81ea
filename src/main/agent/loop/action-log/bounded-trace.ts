// A step's input and the trace of its hands can be of any size. They are bounded before they are logged.

import { cutCharsSafe, trimmedText } from '../../../../shared/util/cut-text.ts'
import { asObject, type JsonObject, numberOr } from '../../../../shared/util/json.ts'
import { listOf, objectsOf, presentFields } from '../../../../shared/util/present.ts'
import type { BoundedStepTrace, EntryOf } from './entries.ts'
import { jsonOf } from './lines.ts'
import { isShotPath } from './shot-names.ts'

/**
 * The `Chars` limits count characters of text, the others count list items. `cuTurns` bounds the
 * frames as well as the turns.
 */
export const TRACE_LIMITS = {
  inputChars: 4000,
  cuTurns: 40,
  cuActions: 12,
  cuActionChars: 120,
  cuReasoningChars: 400,
  idChars: 64,
  gateWhyChars: 200,
  gates: 40,
} as const

const SITE_CHARS = 60
const WORD_CHARS = 40

type TraceTurn = NonNullable<BoundedStepTrace['turns']>[number]
type TraceGate = NonNullable<BoundedStepTrace['gates']>[number]

/**
 * A refused path becomes an empty string, which drops the field from a turn and the whole row from
 * the frames.
 */
const shotPath = (value: unknown): string => (typeof value === 'string' && isShotPath(value) ? value : '')

/**
 * Accepts a number given as text, so "3" becomes 3. Blank text is not converted, because
 * `Number('')` would turn it into turn 0.
 */
const turnNumber = (value: unknown): number | undefined =>
  numberOr(trimmedText(value) ? Number(value) : value, undefined)

/**
 * An input that fits is returned as the same object, not a copy. An empty, cyclic or non-object
 * input gives undefined.
 */
export function boundInput(input: unknown): JsonObject | undefined {
  const object = asObject(input)
  const json = object && jsonOf(object)
  if (!json || json === '{}') return undefined
  if (json.length <= TRACE_LIMITS.inputChars) return object
  // Cut JSON no longer parses, so it is kept as text beside a marker.
  return { _cut: true, json: cutCharsSafe(json, TRACE_LIMITS.inputChars) }
}

function cuTurnOf(raw: unknown): TraceTurn | undefined {
  const given = asObject(raw) ?? {}
  const turn = turnNumber(given.turn)
  // Turns without a number are gone before the trace is shortened, so `turns_dropped` does not
  // count them.
  if (turn === undefined) return undefined
  return {
    turn,
    actions: listOf(given.actions)
      .slice(0, TRACE_LIMITS.cuActions)
      .map((action) => trimmedText(action, TRACE_LIMITS.cuActionChars))
      .filter(Boolean),
    ...presentFields({
      frame: trimmedText(given.frame, TRACE_LIMITS.idChars),
      reasoning: trimmedText(given.reasoning, TRACE_LIMITS.cuReasoningChars),
      shot: shotPath(given.shot),
    }),
  }
}

/**
 * A gate needs both a site and a verdict. Without either, the row is dropped.
 */
function cuGateOf(raw: unknown): TraceGate | undefined {
  const given = asObject(raw) ?? {}
  const site = trimmedText(given.site, SITE_CHARS)
  const verdict = trimmedText(given.verdict, WORD_CHARS)
  if (!site || !verdict) return undefined
  const why = trimmedText(given.why, TRACE_LIMITS.gateWhyChars)
  return { site, verdict, ...presentFields({ why, turn: turnNumber(given.turn) }) }
}

export function boundStepTrace(raw: unknown): BoundedStepTrace | undefined {
  const given = asObject(raw) ?? {}
  const all = listOf(given.turns).flatMap((turn) => cuTurnOf(turn) ?? [])
  const half = Math.floor(TRACE_LIMITS.cuTurns / 2)
  // Keeps the start and the end: of 45 turns, the first 20 and the last 20 stay and
  // `turns_dropped` is 5. With none left out, the count becomes undefined and the field is absent.
  const turns = all.length > TRACE_LIMITS.cuTurns ? [...all.slice(0, half), ...all.slice(-half)] : all
  // Frames and gates are cut to their first 40 rows before the malformed ones are removed, so a
  // bad row still uses up a place.
  const trace = presentFields({
    frames: objectsOf(given.frames)
      .slice(0, TRACE_LIMITS.cuTurns)
      .map(({ frame, shot }) => ({ frame: trimmedText(frame, TRACE_LIMITS.idChars), shot: shotPath(shot) }))
      .filter(({ shot }) => shot),
    turns,
    turns_dropped: all.length - turns.length || undefined,
    gates: listOf(given.gates)
      .slice(0, TRACE_LIMITS.gates)
      .flatMap((gate) => cuGateOf(gate) ?? []),
  })
  return Object.keys(trace).length > 0 ? trace : undefined
}

interface OldVerdict {
  askId: string
  at: number
  site: string
  act?: string
  verdict: string
  why?: string
  step?: string
}

/** The log entry for a verdict of a check that does not go through the rule engine. */
export function oldGateEntry({ askId, at, site, act, verdict, why, step }: OldVerdict): EntryOf<'gate'> {
  // The verdict goes into `old`. There is no second verdict to compare, so `new` is "n/a" and
  // `agree` is true. An empty `act` is logged as "step".
  return {
    t: 'gate',
    ask_id: askId,
    at,
    ...(step && { step }),
    gate: {
      site: site.slice(0, SITE_CHARS),
      mode: 'old',
      act: (act || 'step').slice(0, WORD_CHARS),
      effect: '',
      effect_from: 'old',
      old: verdict.slice(0, WORD_CHARS),
      new: 'n/a',
      rules: [],
      why: trimmedText(why, TRACE_LIMITS.gateWhyChars),
      agree: true,
    },
  }
}
