/*
 * Opens the socket named in the environment and makes it a two-way peer: `answers` serves the
 * Mac's calls, and the returned peer makes calls to the Mac.
 */
import { once } from 'node:events'
import { connect } from 'node:net'
import { type Answers, connectPeer, type Peer } from '../../../../src/platform/chromium/peer.ts'
import type { HelperCalls, WatcherCalls } from '../../../../src/platform/chromium/protocol.ts'

export type Mac = Peer<HelperCalls>

/** Connects a process with the practice Mac. `gone` is called when the connection has ended. */
export async function connectToMac(answers: Partial<Answers<WatcherCalls>>, gone: () => void): Promise<Mac> {
  const path = process.env.JARN_PRACTICE_SOCKET
  if (!path) throw new Error('JARN_PRACTICE_SOCKET does not name the socket of a practice Mac')
  const socket = connect(path)
  // Awaited so that a failed connection rejects here, before there is a peer and without `gone`
  // being called.
  await once(socket, 'connect').catch(() => {
    throw new Error(`no practice Mac answers at ${path}`)
  })
  return connectPeer<WatcherCalls, HelperCalls>(socket, answers, gone)
}
