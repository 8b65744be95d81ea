/*
 * Checks the shape of a computer call from the model, hands it to one shared toolset and answers
 * with a tool result, also when the call is malformed or throws. The toolset gets its preflight,
 * the execution of actions, the captures and the current geometry from here. Each running call has
 * an abort controller in a map under its id. An abort goes through that map, while the end of a
 * wait is passed on to the toolset by id.
 */
import type {
  ComputerObservation,
  ExecActionInput,
  ExecActionResult,
  ObservationRef,
} from '../../../../shared/ipc/computer-acts.ts'
import { asObject, isPlainObject, type JsonObject, textOr } from '../../../../shared/util/json.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'
import { JarnComputerToolset, type ToolsetCallResult } from '../toolset/computer-toolset.ts'
import { ACTION_FAILED_TEXT } from '../toolset/failure-texts.ts'
import type { Aiming } from './actions/aim.ts'
import { PIXEL_GATED_ACTIONS } from './actions/exec-action.ts'
import type { Checks } from './checks.ts'

const ID_MAX = 200

interface ToolsetCallDeps {
  checks: Pick<Checks, 'run' | 'dialogs' | 'terminalRefusal'>
  aiming: Pick<Aiming, 'toDesktop' | 'inspect'>
  cursor(): { x: number; y: number }
  execAction(input: ExecActionInput, options: { dialogChecked: boolean }): Promise<ExecActionResult>
  computerTurn(request: ObservationRef): Promise<ComputerObservation>
}

/**
 * Keeps a field only when it has the right type, so a malformed reference turns into an empty one
 * instead of an error. A requireObservation of "true" or 1 is dropped, as is false.
 */
export function observationRefOf(value: unknown): ObservationRef {
  const { observationId, requireObservation } = asObject(value) ?? {}
  return {
    ...(typeof observationId === 'string' && { observationId }),
    ...(requireObservation === true && { requireObservation }),
  }
}

/** Runs the model's calls of the computer toolset. */
export function createToolsetCalls({ checks, aiming, cursor, execAction, computerTurn }: ToolsetCallDeps) {
  const toolsetCalls = new Map<string, AbortController>()

  // Null lets the action go ahead; a result stops it and becomes the answer. The first refusal
  // wins, in the order of open dialogs, the points of pixel-gated actions and the terminal.
  async function toolsetPreflight(
    member: string,
    input: JsonObject,
    pixels: unknown[],
  ): Promise<ExecActionResult | null> {
    // No check may leave the button down.
    if (member === 'left_mouse_up') return null
    const dialog = await checks.dialogs.check(`toolset ${member}`)
    if (dialog) return dialog
    if (PIXEL_GATED_ACTIONS.includes(member)) {
      // An action without coordinates acts where the cursor is, so that point is inspected in
      // their place.
      for (const point of pixels.length > 0 ? pixels.map(aiming.toDesktop) : [cursor()]) {
        // A point that carries "ok" is already a refusal from the conversion, so there is nothing
        // left to inspect.
        const inspection = 'ok' in point ? point : await aiming.inspect(point)
        // The toolset words the refusal of a coordinate that is outside the screenshot.
        if ('ok' in inspection && inspection.error !== 'bad-coordinate') return inspection
      }
    }
    const held = await checks.terminalRefusal(member, textOr(input.text, ''), { peek: true })
    return held?.ok ? null : held
  }

  const toolset = new JarnComputerToolset<ExecActionResult, ComputerObservation>({
    preflight: toolsetPreflight,
    exec: execAction,
    capture: computerTurn,
    geometry: () => checks.run.memory.current()?.capture ?? null,
  })

  return {
    async runToolsetCall(
      request: unknown,
    ): Promise<ToolsetCallResult<ExecActionResult, ComputerObservation>> {
      const { toolUse, extras } = asObject(request) ?? {}
      const { type, id: givenId, name, input, toolset_name } = asObject(toolUse) ?? {}
      // An id of more than 200 characters is treated like a missing one. The call is then refused
      // as malformed, with an empty tool_use_id.
      const id = typeof givenId === 'string' && givenId.length <= ID_MAX ? givenId : ''
      const failed = (content: string) => ({
        result: {
          type: 'tool_result',
          tool_use_id: id,
          toolset_name: 'computer',
          is_error: true,
          content,
        } as const,
      })
      if (
        !id ||
        type !== 'tool_use' ||
        toolset_name !== 'computer' ||
        typeof name !== 'string' ||
        !isPlainObject(input)
      )
        return failed('Not executed: malformed computer call.')

      const { guard, observe } = asObject(extras) ?? {}
      const handle = new AbortController()
      toolsetCalls.set(id, handle)
      try {
        return await toolset.toolResultFor(
          { type, id, name, input, toolset_name },
          {
            signal: handle.signal,
            extras: { guard: observationRefOf(guard), observe: observationRefOf(observe) },
          },
        )
      } catch (error) {
        // The log gets the actual error, while the model gets the fixed text.
        console.log('[jarn-desktop] computerToolset FAILED:', messageOf(error))
        return failed(ACTION_FAILED_TEXT)
      } finally {
        // A later call with the same id replaces the entry, so an earlier call that ends must not
        // remove the controller of the later one.
        if (toolsetCalls.get(id) === handle) toolsetCalls.delete(id)
      }
    },

    /** Returns whether a call was running. */
    signalToolset(request: unknown): boolean {
      const { kind, id } = asObject(request) ?? {}
      if (kind === 'finish-wait') return toolset.finishWait(textOr(id, ''))
      if (kind !== 'abort') return false
      for (const handle of toolsetCalls.values()) handle.abort()
      // Aborted calls leave the map in their own finally block, which runs later, so the size
      // still counts the calls that were just aborted.
      return toolsetCalls.size > 0
    },
  }
}
