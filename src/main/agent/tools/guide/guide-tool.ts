/*
 * Turns a plan step into a request for a guide on the screen, and the answer into a receipt. The
 * step's words are checked first, then the target is brought forward, and only then does `start`
 * get the request. A check that fails returns its receipt at once, so nothing after it runs.
 */
import type { GuideEvent } from '../../../../shared/loop/events.ts'
import { normalizeGuideStops } from '../../../../shared/overlay/guide-stops.ts'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import type { LoopTool, ToolReceipt } from '../../loop/tool-contract.ts'

const GUIDE_TEXT_MAX = 400
/**
 * An action without an entry here ends as `bad_action`; "walkthrough" is sent on as "walk".
 */
const ACTIONS = new Map<string, GuideEvent['action']>([
  ['tour', 'tour'],
  ['walk', 'walk'],
  ['walkthrough', 'walk'],
])

interface GuideToolDeps {
  /** Brings a handle's window or a named app forward. Resolves to null when the target names nothing. */
  focus(target: string, askId: string): Promise<{ ok: boolean; app?: string } | null>
  /** Whether the text may be part of a web search. */
  maySearch(askId: string, text: string): Promise<boolean>
  start(request: Omit<GuideEvent, 'kind'>, signal: AbortSignal): Promise<ToolReceipt | null>
}

const failure = (error: string, out: string): ToolReceipt => ({ ok: false, error, out })

/** Ends a plan by showing the user something on the screen. The character page runs the guide when the ask ends. */
export function guideTool(deps: GuideToolDeps): LoopTool {
  return {
    lane: 'screen',
    gate: 'none',
    async run({ ask_id, step, signal }) {
      const action = ACTIONS.get(trimmedText(step.action).toLowerCase())
      if (!action) return failure('bad_action', 'guide action is tour or walk')
      const text = trimmedText(oneLine(trimmedText(step.text)), GUIDE_TEXT_MAX)
      if (!text) return failure('no_text', 'guide needs what to show in text')
      const target = trimmedText(step.target) || 'front'
      const stops = normalizeGuideStops(step.input.stops)

      // A focus that throws is treated like a target that names nothing, so the planner gets a
      // receipt with advice instead of an exception.
      const focused = await deps.focus(target, ask_id).catch(() => null)
      if (!focused)
        return failure(
          'unknown_target',
          `no window ${target} to guide on; use a window id from the Situation or "front"`,
        )
      const { app } = focused
      if (!focused.ok) return failure('focus_failed', `could not bring ${app || target} to the front`)
      // The ask can be cancelled while the focus is awaited, and no guide may start after that.
      if (signal.aborted) return { ok: false, error: 'cancelled' }

      // The answer is turned round: a text that may not be searched is private. `presentFields`
      // leaves a false `isPrivate` out, so an ordinary request does not have the field.
      const isPrivate = !(await deps.maySearch(ask_id, text))
      const request = { ask_id, action, text, ...presentFields({ app, stops, isPrivate }) }
      // A rejection counts as no answer, the same as null.
      const receipt = await deps.start(request, signal).catch(() => null)
      if (!receipt)
        return {
          ...failure('no_host', 'the guide did not answer; nothing is shown'),
          data: { task_state: 'none' },
        }
      // Without stops this is `false`, which spreads to nothing. The data of the host's own
      // receipt is spread last below, so it wins over `task_state` and the count.
      const counted = stops.length > 0 && { stops: stops.length }
      return {
        ...receipt,
        data: { task_state: receipt.ok ? 'started' : 'none', ...counted, ...receipt.data },
      }
    },
  }
}
