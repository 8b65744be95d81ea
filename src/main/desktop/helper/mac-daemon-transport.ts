import type { AxRpcError } from '../../../shared/desktop/helper/daemon.ts'
import { mapCliArgsToRpc } from '../../../shared/desktop/helper/lanes.ts'
import type { JsonObject } from '../../../shared/util/json.ts'
import { type AxDaemonMacClient, DAEMON_UNAVAILABLE } from './mac-daemon-client.ts'
import { type AxCliResult, type AxRunOptions, HelperRunError } from './run-result.ts'

/** These mean that the command got no answer at all. */
const LOST_REASONS = ['timeout', 'aborted', 'child_exit']
const LOST_MESSAGES = [DAEMON_UNAVAILABLE, 'Socket write failed', 'ax-missing']

const isDaemonTransportFailure = ({ reason, message }: AxRpcError): boolean =>
  LOST_REASONS.includes(reason) || LOST_MESSAGES.includes(message)

/** Runs the helper's command lines over the daemon, with the output of a one-shot run. */
export function createDaemonMacTransport(client: Pick<AxDaemonMacClient, 'call'>) {
  return {
    async run(
      helperPath: string,
      args: readonly string[],
      { timeout, signal, allowed }: AxRunOptions = {},
    ): Promise<AxCliResult> {
      const [word = ''] = args
      const request = mapCliArgsToRpc(args)
      if (!request) throw new HelperRunError(`Unsupported daemon command: ${word}`, { code: 'UNSUPPORTED' })
      const { lane, method, params } = request
      const reply = await client.call(helperPath, lane, method, params, {
        signal,
        allowed,
        timeoutMs: timeout,
      })
      if (reply.ok) return { stdout: printed(args, reply.result), stderr: '' }

      const { reason, message, data } = reply.error
      const payload = { ok: false, error: message, ...data }
      if (isDaemonTransportFailure(reply.error)) {
        throw new HelperRunError(message, {
          code: reason === 'aborted' ? 'ABORT_ERR' : 1,
          killed: reason === 'timeout',
          reason,
          stdout: JSON.stringify(payload),
        })
      }
      return { stdout: printedRefusal(args, payload), stderr: '' }
    },
  }
}

const hasBudget = (args: readonly string[]) => args.some((arg) => /^--(budget|total)-ms=/.test(arg))

/** Formats the daemon's result as a one-shot run would print it. */
function printed([word, ...args]: readonly string[], result: JsonObject): string {
  const { elements, apps, windows, volume, muted } = result
  if (word === 'dump' && Array.isArray(elements) && !hasBudget(args)) return JSON.stringify(elements)
  if (word === 'runningapps' && Array.isArray(apps)) return JSON.stringify(apps)
  if (word === 'apptabs' && Array.isArray(windows)) return JSON.stringify(windows)
  if (word === 'audiovol')
    return args.length > 0 ? 'ok' : typeof volume === 'number' ? volume.toFixed(4) : 'unavailable'
  if (word === 'audiomute') return typeof muted === 'boolean' ? String(Number(muted)) : 'unavailable'
  return JSON.stringify(result)
}

function printedRefusal([word, ...args]: readonly string[], payload: { error: string }): string {
  if (word === 'audiovol' || word === 'audiomute') return 'unavailable'
  if (payload.error === 'not-trusted') {
    if (word === 'dump') return hasBudget(args) ? '{"elements":[],"partial":false}' : '[]'
    if (word === 'apptabs') return '[]'
  }
  return JSON.stringify(payload)
}
