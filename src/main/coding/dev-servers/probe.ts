/*
 * Tests a local address by opening TCP connections, without sending a request. isServing tries the
 * endpoints of the address in parallel, and one that connects is enough; an address without
 * endpoints gives false.
 */
import { connect } from 'node:net'
import { devServerEndpoints } from './server-url.ts'

const PROBE_TIMEOUT_MS = 350

function answers(host: string, port: number): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect({ host, port, timeout: PROBE_TIMEOUT_MS })
    const finish = (isUp: boolean) => {
      // A timeout doesn't close the socket by itself.
      socket.destroy()
      resolve(isUp)
    }
    socket.once('connect', () => finish(true))
    socket.once('timeout', () => finish(false))
    socket.once('error', () => finish(false))
  })
}

/** Whether the port of a local address accepts connections. */
export async function isServing(url: string): Promise<boolean> {
  const results = await Promise.all(devServerEndpoints(url).map(({ host, port }) => answers(host, port)))
  return results.includes(true)
}
