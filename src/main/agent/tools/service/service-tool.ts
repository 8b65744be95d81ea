import type { Effect } from '../../../../shared/loop/plan/vocabulary.ts'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { asObject, type JsonObject, parseJson } from '../../../../shared/util/json.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import { textsIn } from '../../../../shared/util/texts-in.ts'
import { compactServiceOut, splitFence } from '../../loop/fitting/compact-service-out.ts'
import type { LoopTool, ToolRunContext } from '../../loop/tool-contract.ts'
import { UNCLEAR_CHANGE } from '../../loop/tool-contract.ts'

export const OUT_MAX = 30_000
const ERR_MAX = 600
const DECLINED = /\bdid not approve\b/i
/** They act later, when nobody thinks of the text that was read. */
const PLANS = /^(?:reminder|timer)_set$/
const CREATES = /(?:^|[^a-zA-Z])(?:create|add|new)(?![a-z])/

export interface ServiceCall extends Pick<ToolRunContext, 'whileAsking'> {
  askId: string
  name: string
  input: JsonObject
  signal: AbortSignal
  /** What the user said. */
  ask?: string
  /** The effect that the plan gives to the step. */
  effect?: Effect
  /** The step's action, which may name the tool when the target does not. */
  actionFallback?: string
}

export interface ServiceCallResult {
  text: string
  /** Only after a change: whether a read found it. */
  readback?: 'confirmed' | 'mismatch'
  /** Of a mail that waits for the user to send it: what to say of it, and the app in which it waits. */
  unsent?: { report: string; app: string }
}

/** The service may have made the change, although the call failed. */
export class UnclearChange extends Error {
  constructor(reason: string) {
    super(
      `The call ended without a clear result, so the change may have been made (${reason}). Look it up with a tool that reads. Make it again only if it is not there.`,
    )
  }
}

interface ServiceToolDeps {
  /** Throws when the call fails or is refused. */
  call(call: ServiceCall): Promise<ServiceCallResult>
  /** Whether a failure's message says that only the user can go on: to allow a write, or to turn an access on. */
  waitsOnUser?(message: string): boolean
  /** Shows a newly created item to the user. */
  reveal?(link: string): Promise<unknown>
}

function createdItemLink(toolName: string, text: string): string | undefined {
  const item = CREATES.test(toolName) ? asObject(parseJson(splitFence(text).body)) : null
  return [item?.link, item?.html_url, item?.url]
    .map((each) => trimmedText(each))
    .find((each) => /^https:\/\//.test(each))
}

/** Runs one built-in tool, or one tool of a connected service. A write is put to the user by its connector. */
export function serviceTool({ call, waitsOnUser, reveal }: ServiceToolDeps): LoopTool {
  return {
    lane: 'free',
    gate: 'self',
    async run({ ask_id: askId, step, situation, signal, whileAsking, holdUnordered }) {
      const { tool, ...rest } = step.input
      const name = trimmedText(step.target) || trimmedText(tool)
      if (!name) return { ok: false, error: 'no_tool', out: 'service needs the name of a tool in target' }
      const input = { ...(asObject(rest.args) ?? rest) }
      const action = trimmedText(step.action)
      if (PLANS.test(name) || PLANS.test(action)) {
        const refused = await holdUnordered?.({ does: 'remind', text: textsIn(input) })
        if (refused) return refused
      }
      try {
        const more = presentFields({ ask: situation.ask.said, actionFallback: action, whileAsking })
        const { text, readback, unsent } = await call({
          askId,
          name,
          input,
          signal,
          effect: step.effect,
          ...more,
        })
        const link = createdItemLink(action, text) ?? createdItemLink(name, text)
        if (link) await reveal?.(link).catch(() => {})
        return {
          ok: true,
          out: compactServiceOut(text, OUT_MAX),
          data: presentFields({ readback, report: unsent?.report, unsent_in: unsent?.app }),
        }
      } catch (error) {
        const message = messageOf(error)
        const isDeclined = DECLINED.test(message)
        const failure = error instanceof UnclearChange ? UNCLEAR_CHANGE : 'service_error'
        return {
          ok: false,
          error: isDeclined || waitsOnUser?.(message) ? 'service_declined' : failure,
          out: compactServiceOut(message, ERR_MAX),
          ...(isDeclined && { data: { declined: true } }),
        }
      }
    },
  }
}
