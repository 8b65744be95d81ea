/*
 * Lists the dev servers of this Mac from two runs of lsof: the first finds listening sockets of
 * known commands, the second the working folder of each process, which gives the place its name.
 * Both ways to ask share one cache and one running read: fresh waits for a reading, while latest
 * answers at once from the cache.
 */
import { basename } from 'node:path'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { withoutEscapes } from '../../desktop/terminals/processes.ts'

/**
 * The lookahead lets a version follow, as in python3.11, but no further letter: go doesn't match
 * gopls.
 */
const DEV_SERVER_COMMAND_RE =
  /^(?:node|bun|deno|python|ruby|rails|puma|php|java|gradle|go|air|cargo|dotnet|hugo|jekyll|caddy|vite|next|esbuild|uvicorn|gunicorn|flask|beam)(?![a-z])/i
const LOCAL_LISTEN_HOSTS = ['*', 'localhost', '127.0.0.1', '[::1]', '[::]', '0.0.0.0']
/** Debuggers, databases and AirPlay. */
const SKIP_PORTS = new Set([5432, 6379, 7000, 9222, 9229, 27_017])
const TTL_MS = 10_000
const SERVERS_MAX = 8
const LSOF_LIMITS = { timeoutMs: 3000, maxBytes: 1024 * 1024 }

interface ListeningSocket {
  pid: number
  command: string
  port: number
}

/** A dev server found by its listening socket, as a place that an ask can open. */
interface ServerPlace {
  name: string
  url: string
  from: 'site'
  cwd: string
  /** The program that listens. */
  command: string
}

/** The port of a socket that accepts connections from this computer. */
function parseListenPort(address: string): number | null {
  // The greedy host runs to the last colon, so [::1]:3000 splits into [::1] and 3000. Without a
  // match the host is empty, which the list of hosts refuses.
  const [, host = '', port = ''] = /^(.*):(\d+)$/.exec(address.replace(/\s*\(LISTEN\)$/, '')) ?? []
  const number = Number(port)
  return LOCAL_LISTEN_HOSTS.includes(host.toLowerCase()) && number >= 1024 && number <= 65_535 ? number : null
}

/** Reads `lsof -Fpcn`. */
function parseListeningDevSockets(output: string, selfPid: number): ListeningSocket[] {
  const byPort = new Map<number, ListeningSocket>()
  let [pid, command] = [0, '']
  for (const line of output.split('\n')) {
    const value = line.slice(1)
    // lsof names the process and its command once, before its sockets, so both carry over to the n
    // lines that follow.
    if (line.startsWith('p')) [pid, command] = [Number(value) || 0, '']
    else if (line.startsWith('c')) command = value
    else if (line.startsWith('n') && pid && pid !== selfPid && DEV_SERVER_COMMAND_RE.test(command)) {
      const port = parseListenPort(value)
      // The first socket of a port wins, so a server on both IPv4 and IPv6 is listed once.
      if (port && !SKIP_PORTS.has(port) && !byPort.has(port)) byPort.set(port, { pid, command, port })
    }
  }
  return [...byPort.values()]
}

function foldersByPid(output: string): Map<number, string> {
  const folders = new Map<number, string>()
  let pid = 0
  for (const line of output.split('\n')) {
    if (line.startsWith('p')) pid = Number(line.slice(1))
    else if (line.startsWith('n') && !folders.has(pid)) folders.set(pid, withoutEscapes(line.slice(1)))
  }
  return folders
}

/** Reads the dev servers that listen on this Mac. */
export function createLiveDevServers(
  os: Pick<OperatingSystem, 'name' | 'run'>,
  { now = Date.now, selfPid = process.pid } = {},
) {
  // Minus infinity makes the first call of latest start a reading.
  let cached: { at: number; places: ServerPlace[] } = { at: Number.NEGATIVE_INFINITY, places: [] }
  let reading: Promise<ServerPlace[]> | undefined

  const lsof = async (args: string[]) => (await os.run('/usr/sbin/lsof', args, LSOF_LIMITS)).stdout

  async function read(): Promise<ServerPlace[]> {
    // -nP keeps hosts and ports numeric, as parseListenPort needs them.
    const sockets = parseListeningDevSockets(await lsof(['-nP', '-iTCP', '-sTCP:LISTEN', '-Fpcn']), selfPid)
    if (sockets.length === 0) return []
    const pids = [...new Set(sockets.map(({ pid }) => pid))].join(',')
    // -a joins the conditions; without it lsof would list files that meet either one.
    const folders = foldersByPid(await lsof(['-a', '-d', 'cwd', '-Fpn', '-p', pids]))
    return sockets
      .flatMap(({ pid, command, port }) => {
        const cwd = folders.get(pid) ?? ''
        // Empty for an unknown folder and for the root, and such a server is left out.
        const name = basename(cwd)
        return name
          ? {
              name: `${name} (running dev server)`,
              url: `http://localhost:${port}/`,
              from: 'site' as const,
              cwd,
              command,
            }
          : []
      })
      .slice(0, SERVERS_MAX)
  }

  async function renew(): Promise<ServerPlace[]> {
    // Stays empty when the read fails. That is cached too, so latest then returns nothing and
    // waits out the TTL before it tries again.
    let places: ServerPlace[] = []
    try {
      places = await read()
      return places
    } finally {
      cached = { at: now(), places }
      reading = undefined
    }
  }

  /** Rejects when they can't be read. */
  const fresh = () => (reading ??= renew())

  return {
    fresh,

    /** Returns the last reading at once, and renews an old one for the next call. */
    latest(): ServerPlace[] {
      if (os.name === 'darwin' && now() - cached.at >= TTL_MS) void fresh().catch(() => {})
      return cached.places
    },
  }
}
