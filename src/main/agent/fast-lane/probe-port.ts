/*
 * Tries one TCP connection within a short limit, and turns a refusal, timeout or abort into false.
 */
import { once } from 'node:events'
import { connect } from 'node:net'

const PROBE_MS = 300

/** Whether something accepts connections on the port. */
export async function probePort(
  host: string,
  port: number,
  signal: AbortSignal,
  limitMs = PROBE_MS,
): Promise<boolean> {
  if (signal.aborted || !Number.isInteger(port) || port < 1 || port > 65_535) return false
  const socket = connect({ host, port })
  try {
    await once(socket, 'connect', { signal: AbortSignal.any([signal, AbortSignal.timeout(limitMs)]) })
    return true
  } catch {
    return false
  } finally {
    // The listeners of once are gone by now, so a late socket error would otherwise be thrown as
    // unhandled.
    socket.on('error', () => {}).destroy()
  }
}
