/*
 * Opens TCP connections that fail if they aren't established within five seconds.
 */
import { connect, type Socket } from 'node:net'

const CONNECT_TIMEOUT_MS = 5000

/** Opens a TCP connection to an IP address. */
export function connectTo(address: string, port: number): Promise<Socket> {
  return new Promise((resolve, reject) => {
    const socket = connect({ host: address, port })
    // Destroying the socket with an error emits `error`, which rejects the promise; `close` then
    // clears the timer.
    const timer = setTimeout(() => socket.destroy(new Error('The connection timed out.')), CONNECT_TIMEOUT_MS)
    socket.once('error', reject)
    socket.once('close', () => clearTimeout(timer))
    socket.once('connect', () => {
      clearTimeout(timer)
      resolve(socket)
    })
  })
}
