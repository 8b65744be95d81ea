import type { StepTrace, ToolReceipt } from '../../loop/tool-contract.ts'

const FRAMES_NAMED = 3

/** The frames that the step read last, each once. */
function framesSeen({ turns = [] }: StepTrace, count = FRAMES_NAMED): string[] {
  const ids = turns.flatMap(({ frame }) => (frame && /^[\w.:-]{1,64}$/.test(frame) ? frame : []))
  return [...new Set(ids.reverse())].slice(0, count).reverse()
}

/** Adds the step's trace, with the files of its screenshots, to the receipt. */
export function withTrace(
  receipt: ToolReceipt,
  given: StepTrace,
  frames: NonNullable<StepTrace['frames']>,
): ToolReceipt {
  const turns = given.turns?.map((turn) => {
    const shot = frames.find(({ frame }) => frame === turn.frame)?.shot
    return shot ? { ...turn, shot } : turn
  })
  const trace = { ...given, turns, ...(frames.length > 0 && { frames }) }
  const seen = receipt.ok ? framesSeen(trace) : []
  const out = seen.length > 0 ? `${receipt.out ?? ''}\n(read on frames ${seen.join(', ')})` : receipt.out
  return { ...receipt, out, data: { ...receipt.data, trace } }
}
