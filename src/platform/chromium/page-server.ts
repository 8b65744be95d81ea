import { randomInt, randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { createServer, type IncomingMessage, type Server } from 'node:http'
import { extname } from 'node:path'
import type { Duplex } from 'node:stream'
import { type WebSocket, WebSocketServer } from 'ws'
import { STORAGE_PATH } from './bridge-script.ts'
import { decode, encode } from './codec.ts'
import { serveFile, servePageFile } from './page-files.ts'
import type { PageStorage } from './page-storage.ts'

/** The connection of one document's bridge. It closes with the document. */
export interface PageConnection {
  send(message: unknown[]): void
  close(): void
}

/** A window that is waiting for its document's bridge to connect. */
interface ExpectedPage {
  /** The only origin that the document may have. */
  origin(): string | undefined
  /** Returns the callbacks for the page's messages and for the end of the connection. */
  connected(connection: PageConnection): { take(message: unknown[]): void; closed(): void }
}

export interface PageServer {
  /** Set once the server listens. */
  readonly port: number
  listen(): Promise<void>
  /** Serves a file to the pages, and returns its address there. */
  share(file: string): string
  /** Registers the window whose bridge will present this secret. */
  expect(secret: string, page: ExpectedPage): void
  forget(secret: string): void
}

/** A page that loses its connection stays without a bridge, and on a busy machine it may take long to send its secret. */
const PROOF_TIMEOUT_MS = 60_000

/** Serves the built pages and their storage, and carries their messages, on loopback only. */
export function createPageServer(folder: string, storage: Pick<PageStorage, 'text'>): PageServer {
  const expected = new Map<string, ExpectedPage>()
  const sockets = new WebSocketServer({ noServer: true, perMessageDeflate: false })
  /** The files outside the folder, by their address. */
  const shared = new Map<string, string>()
  let port = 0

  const isOurHost = (host: string | undefined) => host?.endsWith(`.localhost:${port}`)

  function makeServer(): Server {
    const server = createServer((request, response) => {
      // Checks the host name, because a web page could point its own name here and gain this origin's rights.
      if (!isOurHost(request.headers.host)) response.writeHead(404).end()
      else if (request.url === STORAGE_PATH) response.end(storage.text())
      else {
        const file = shared.get(request.url ?? '')
        void (file ? serveFile(file, request, response) : servePageFile(folder, request, response))
      }
    })
    server.on('upgrade', (request: IncomingMessage, stream: Duplex, head: Buffer) => {
      const { origin } = request.headers
      const known = [...expected.values()].some((page) => page.origin() === origin)
      if (!origin || !known) stream.destroy()
      else sockets.handleUpgrade(request, stream, head, (socket) => awaitProof(socket, origin))
    })
    return server
  }

  function awaitProof(socket: WebSocket, origin: string) {
    const timer = setTimeout(() => socket.terminate(), PROOF_TIMEOUT_MS)
    socket.on('error', () => socket.terminate())
    socket.once('message', (secret) => {
      clearTimeout(timer)
      const page = expected.get(String(secret))
      if (page?.origin() !== origin) {
        socket.terminate()
        return
      }
      const ends = page.connected({
        send: (message) => socket.send(encode(message)),
        close: () => socket.terminate(),
      })
      socket.on('message', (text) => ends.take(decode(String(text)) as unknown[]))
      socket.on('close', ends.closed)
    })
  }

  async function tryPort(wanted: number): Promise<boolean> {
    const servers: Server[] = []
    // Page host names resolve to both addresses, and another process on the other one could impersonate this
    // server.
    for (const host of ['127.0.0.1', '::1']) {
      const server = makeServer()
      try {
        server.listen(wanted, host)
        await once(server, 'listening')
        servers.push(server)
      } catch (error) {
        const { code } = error as NodeJS.ErrnoException
        if (host === '::1' && (code === 'EADDRNOTAVAIL' || code === 'EAFNOSUPPORT')) continue
        for (const other of servers) other.close()
        if (code === 'EADDRINUSE') return false
        throw error
      }
    }
    port = wanted
    return true
  }

  return {
    get port() {
      return port
    },
    async listen() {
      // This range is below the system's ephemeral ports.
      while (!(await tryPort(randomInt(20_000, 32_000))));
    },
    share(file) {
      const address = `/${randomUUID()}${extname(file)}`
      shared.set(address, file)
      return address
    },
    expect: (secret, page) => void expected.set(secret, page),
    forget: (secret) => void expected.delete(secret),
  }
}
