/*
 * Carries a function call from the service to the asks and sends the result back under the same
 * call id. The slot is marked as busy with a tool in between.
 */
import { asObject, parseJson } from '../../../../shared/util/json.ts'
import { functionOutputEvent } from '../../../../shared/voice/realtime/client-events.ts'
import type { ServerEventOf } from '../../../../shared/voice/realtime/server-events.ts'
import type { Line } from '../line.ts'

type ToolLine = Pick<Line, 'channel' | 'slot' | 'turns' | 'asks' | 'output' | 'life'>

/** Runs a function call of the voice model and returns its result. No response is requested meanwhile. */
export async function answerFunctionCall(
  line: ToolLine,
  call: ServerEventOf<'response.function_call_arguments.done'>,
): Promise<void> {
  const { channel, slot, turns, output } = line
  // Watched before the wait, so that a turn superseded meanwhile gets no spoken reply.
  const turnIsCurrent = turns.watch()
  // Malformed or non-object arguments become {}, and the call still runs.
  const args = asObject(parseJson(call.arguments)) ?? {}
  slot.toolStarted()
  const result = await line.asks
    .runToolCall(call.name, args, slot.active?.turnSeq ?? turns.commitSeq)
    .catch((error: unknown) => {
      console.warn(`[jarn-realtime] the call of ${call.name} failed`, error)
      return { output: 'failed: the tool did not run', reply: true }
    })
  slot.toolEnded()
  if (line.life.closed) return

  // Sent even for a superseded turn, so that the model's call does not stay unanswered.
  channel.send(functionOutputEvent(call.call_id, result.output))
  if (result.reply && turnIsCurrent()) output.requestResponse('tool-result')
  else output.drain()
}
