/*
 * Runs the MCP test server as a child process on a local port and returns its endpoint once it
 * reports that it is listening. The caller must call `close` to end the process.
 */
import { spawn } from 'node:child_process'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { fileURLToPath } from 'node:url'

/**
 * Port 0 lets the system choose. The probe has to be closed before the port is returned, or the
 * child process could not listen on it.
 */
async function freePort(): Promise<number> {
  const server = createServer()
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const { port } = server.address() as AddressInfo
  await new Promise((resolve) => server.close(resolve))
  return port
}

/** The MCP project's test server, which anyone may call without a sign-in. It keeps a session for each client. */
export async function startEverything(
  wantedPort?: number,
  transport: 'streamableHttp' | 'sse' = 'streamableHttp',
) {
  const port = wantedPort ?? (await freePort())
  const script = fileURLToPath(import.meta.resolve('@modelcontextprotocol/server-everything/dist/index.js'))
  const server = spawn(process.execPath, [script, transport], {
    env: { ...process.env, PORT: String(port) },
    stdio: ['ignore', 'ignore', 'pipe'],
  })
  // The first outcome settles the promise, so the exit caused later by `close` no longer rejects
  // it.
  await new Promise<void>((resolve, reject) => {
    server.stderr.on('data', (text) => /listening|running on port/i.test(String(text)) && resolve())
    server.once('exit', () => reject(new Error('The test server did not start.')))
  })
  return {
    port,
    endpoint: `http://127.0.0.1:${port}/${transport === 'sse' ? 'sse' : 'mcp'}`,
    close: () =>
      new Promise<void>((resolve) => {
        // Listens before the kill, so that `close` resolves only when the process has ended.
        server.once('exit', () => resolve())
        server.kill('SIGKILL')
      }),
  }
}
