/*
 * Turns the deltas of one reply into the growing plan text and an early first step. A delta is
 * either plain text, added to what came before, or a control frame that starts, extends, stops or
 * resets a numbered block. Both routes meet in `offerFirstStep`, and their state lies in `stream`,
 * which a reset replaces whole, so a new first step can follow it.
 */
import type { WireStep } from '../../../../../shared/loop/plan/wire-plan.ts'
import { LOOP_STREAM_CONTROL_PREFIX } from '../../../../../shared/loop/planner.ts'
import { asObject, type JsonObject, numberOr, parseJson, textOr } from '../../../../../shared/util/json.ts'
import type { StreamHooks } from '../records.ts'
import { asWireStep, firstStepOf, isReadOnlyWireStep, wireStepFromToolUse } from './wire-steps.ts'

const PLAN_BLOCK = 'plan'

const emptyStream = () => ({
  plainText: '',
  planText: '',
  blocks: new Map<number, { name: string; json: string }>(),
  firstStepDecided: false,
})

function callHook<Value>(hook: ((value: Value) => void) | undefined, value: Value): void {
  try {
    hook?.(value)
  } catch {
    // A hook only saves time. The complete plan arrives without it.
  }
}

/** Returns a function that takes the deltas of one planner reply, in order. */
export function createStreamPlanConsumer({
  onText,
  onPiece,
  onFirstStep,
}: StreamHooks): (delta: string) => void {
  let stream = emptyStream()

  /** The first candidate decides, even when it is not handed on. */
  function offerFirstStep(read: () => WireStep | null): void {
    // `read` runs only while the step is undecided and someone listens, which saves parsing on
    // each later delta.
    const step = stream.firstStepDecided || !onFirstStep ? null : read()
    if (!step) return
    // Set before the check, so a later read cannot overtake a first step that sends.
    stream.firstStepDecided = true
    if (isReadOnlyWireStep(step)) callHook(onFirstStep, step)
  }

  function takeFrame(frame: JsonObject): void {
    const index = numberOr(frame.i, 0)
    // Later frames may leave out the name, which then comes from the block's start; a missing `i`
    // means block 0.
    const name = textOr(frame.name, stream.blocks.get(index)?.name ?? '')
    const json = stream.blocks.get(index)?.json ?? ''
    if (frame.t === 'reset') {
      stream = emptyStream()
    } else if (frame.t === 'start') {
      stream.blocks.set(index, { name, json: '' })
    } else if (frame.t === 'delta' && typeof frame.d === 'string') {
      stream.blocks.set(index, { name, json: json + frame.d })
      if (name !== PLAN_BLOCK) return
      stream.planText += frame.d
      callHook(onText, stream.planText)
    } else if (frame.t === 'stop') {
      offerFirstStep(() => {
        // The stop frame's own input wins over the joined deltas.
        const input = asObject(frame.input) ?? asObject(parseJson(json)) ?? {}
        if (name !== PLAN_BLOCK) return wireStepFromToolUse(name, input, `s${index + 1}`)
        return (Array.isArray(input.steps) ? asWireStep(input.steps[0]) : null) ?? firstStepOf(json)
      })
    }
  }

  return (delta) => {
    onPiece?.()
    if (delta.startsWith(LOOP_STREAM_CONTROL_PREFIX)) {
      // A frame that does not parse is dropped and not shown as plan text.
      const frame = asObject(parseJson(delta.slice(LOOP_STREAM_CONTROL_PREFIX.length)))
      if (frame) takeFrame(frame)
      return
    }
    stream.plainText += delta
    callHook(onText, stream.plainText)
    offerFirstStep(() => firstStepOf(stream.plainText))
  }
}
