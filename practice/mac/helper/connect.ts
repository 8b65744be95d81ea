/*
 * Lets another process ask the practice Mac over a local socket, with a connection of its own for
 * each call.
 */
import { once } from 'node:events'
import { connect } from 'node:net'
import { connectPeer, type Peer } from '../../../src/platform/chromium/peer.ts'
import type { HelperCalls } from '../../../src/platform/chromium/protocol.ts'

/** Asks the practice Mac something from a process of its own. */
export async function askMac<T>(question: (mac: Peer<HelperCalls>) => Promise<T>): Promise<T> {
  const path = process.env.JARN_PRACTICE_SOCKET
  if (!path) throw new Error('JARN_PRACTICE_SOCKET does not name the socket of a practice Mac')
  const socket = connect(path)
  await once(socket, 'connect').catch(() => {
    throw new Error(`no practice Mac answers at ${path}`)
  })
  const mac = connectPeer<object, HelperCalls>(socket, {})
  try {
    // Without this await, the finally block would close the connection before the question was
    // answered.
    return await question(mac)
  } finally {
    mac.close()
  }
}
