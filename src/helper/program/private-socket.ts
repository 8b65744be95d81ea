import { once } from 'node:events'
import { createServer, type Server, type Socket } from 'node:net'

/** Listens on a socket that only this user can reach. Rejects when it is already in use. */
export async function startListening(path: string, connected: (socket: Socket) => void): Promise<Server> {
  const server = createServer(connected)
  // The socket is made within this call, and closed to other users from the start.
  const before = process.umask(0o177)
  server.listen(path)
  process.umask(before)
  await once(server, 'listening')
  return server
}
