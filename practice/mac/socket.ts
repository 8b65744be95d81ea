import { once } from 'node:events'
import { renameSync, rmSync } from 'node:fs'
import { connect, type Server, type Socket } from 'node:net'
import { startListening } from '../../src/helper/program/private-socket.ts'

/** Names longer than this can't be a socket's on every system. */
const MAX_PATH_BYTES = 103

async function answers(path: string): Promise<boolean> {
  const socket = connect(path)
  try {
    await once(socket, 'connect')
    return true
  } catch {
    return false
  } finally {
    socket.destroy()
  }
}

/** Listens on a socket that only this user can reach. Rejects when it is already in use. */
export async function listenPrivately(path: string, connected: (socket: Socket) => void): Promise<Server> {
  if (Buffer.byteLength(path) > MAX_PATH_BYTES) {
    throw new Error(
      `The folder's name is too long for a socket: ${path} has more than ${MAX_PATH_BYTES} bytes.`,
    )
  }
  const taken = () => new Error(`A practice Mac runs already at ${path}.`)
  for (;;) {
    try {
      return await startListening(path, connected)
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EADDRINUSE') throw error
    }
    if (await answers(path)) throw taken()
    // A stale socket of a killed process. It is checked again after the move, because another start may have
    // replaced it.
    const aside = `${path}.${process.pid}`
    try {
      renameSync(path, aside)
    } catch {
      continue
    }
    if (await answers(aside)) {
      renameSync(aside, path)
      throw taken()
    }
    rmSync(aside, { force: true })
  }
}
