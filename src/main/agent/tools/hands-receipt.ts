/*
 * Turns the result of a computer run into the receipt that the loop works with. Only a finished
 * run is `ok`, and its `out` is JSON text cut to a limit. For the other statuses `out` is a plain
 * sentence or question. The receipts in `data` are passed on unshortened in either case.
 */
import { presentFields } from '../../../shared/util/present.ts'
import type { ToolReceipt } from '../loop/tool-contract.ts'
import type { HandsResult } from './hands-contract.ts'

export const STOPPED_SUMMARY = 'The user stopped the run, and nothing more was done.'

const OUT_MAX = 2000
const SUMMARY_CUT_STEP = 64

/**
 * The dots count towards `max`, so the result is never longer. An empty text becomes undefined,
 * and `JSON.stringify` then leaves the field out.
 */
function bounded(text: string | undefined, max: number): string | undefined {
  if (!text) return undefined
  return text.length > max ? `${text.slice(0, max - 3)}...` : text
}

/** The JSON text of a finished run for the planner. The oldest acts are dropped first. */
export function serializeHandsOut(result: HandsResult, limit = OUT_MAX): string {
  const out = {
    summary: bounded(result.summary, 400) ?? '',
    receipts: result.receipts.map(({ step, action, targetLabel, verified, note, error }) => ({
      step,
      action,
      targetLabel: bounded(targetLabel, 80),
      verified,
      note: bounded(note, 160),
      error: bounded(error, 160),
    })),
    lastFrameRef: result.lastFrameRef || undefined,
  }
  // The whole text is measured anew after each cut, because keys, quotes and escapes count towards
  // the limit as well.
  const isTooLong = () => JSON.stringify(out).length > limit
  // Receipts are in the order of the acts, so `shift` keeps the newest, which tell how the run
  // ended.
  while (out.receipts.length > 0 && isTooLong()) out.receipts.shift()
  if (isTooLong()) out.lastFrameRef = undefined
  // A summary of 64 characters or fewer becomes empty in one cut, so the loop ends. The empty JSON
  // still has 28 characters, so `limit` must be at least that.
  while (out.summary && isTooLong()) out.summary = out.summary.slice(0, -SUMMARY_CUT_STEP)
  return JSON.stringify(out)
}

export function handsResultToReceipt(result: HandsResult): ToolReceipt {
  const { summary, receipts, lastFrameRef, heldQuestion: held, pressed } = result
  const data = { receipts, ...(lastFrameRef && { lastFrameRef }) }
  switch (result.status) {
    case 'done':
      return {
        ok: true,
        out: serializeHandsOut(result),
        data: { summary, ...data, ...presentFields({ unresolved: result.unresolved, pressed }) },
      }
    case 'needs_user': {
      // `||` rather than `??`, so that an empty held question also falls back to the summary.
      const question = held?.question || summary
      return {
        ok: false,
        error: 'needs_user',
        out: question,
        data: {
          question,
          ...(held?.kind && { question_kind: held.kind }),
          ...(held?.choices && { choices: held.choices }),
          ...(held?.danger && { danger: held.danger }),
          ...presentFields({ draft: result.draft, pressed }),
          ...data,
        },
      }
    }
    case 'stopped':
      return { ok: false, error: result.error || 'stopped', out: summary || STOPPED_SUMMARY, data }
    // "failed" lands here, and so would a status added later, which keeps an unknown outcome from
    // passing as a success.
    default:
      return { ok: false, error: result.error || 'hands_failed', out: summary, data }
  }
}
