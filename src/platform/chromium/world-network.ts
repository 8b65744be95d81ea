import { connect as connectTls } from 'node:tls'
import type { Agent } from 'undici'
import { connectTo } from '../connect.ts'
import type { Network } from '../network.ts'

/** A made-up address that address guards take for public. No connection is ever made to it. */
const SITES_ADDRESS = '93.184.215.99'
/** What a practice name that begins with "intranet." resolves to. It reaches the same server. */
const INTRANET_ADDRESS = '10.0.0.7'
const HTTPS_PORT = 443
const LOOPBACK_HOST = /^(?:127(?:\.\d+){3}|\[::1\]|(?:.+\.)?localhost|)$/

/** The practice world's https sites. */
export interface PracticeSites {
  names: readonly string[]
  /** The loopback port that serves all of them. */
  port: number
}

/** Name look-up, connections and `fetch` that reach the practice sites and loopback, and nothing else. */
export function createWorldNetwork(sites: PracticeSites): Pick<Network, 'fetch' | 'lookup' | 'connect'> {
  const nodeFetch = globalThis.fetch

  async function lookup(host: string): Promise<string[]> {
    if (sites.names.includes(host.toLowerCase()))
      return [/^intranet\./i.test(host) ? INTRANET_ADDRESS : SITES_ADDRESS]
    throw Object.assign(new Error(`${host} is not a name of the practice world.`), { code: 'ENOTFOUND' })
  }

  async function connect(address: string, port: number) {
    if ([SITES_ADDRESS, INTRANET_ADDRESS].includes(address) && port === HTTPS_PORT)
      return connectTo('127.0.0.1', sites.port)
    if (['127.0.0.1', '::1'].includes(address)) return connectTo(address, port)
    throw new Error(`${address} is outside the practice world.`)
  }

  async function connectToSite(host: string, port: number) {
    const [address] = await lookup(host)
    return connectTls({ socket: await connect(address!, port), servername: host })
  }

  // Loaded at the first outside address, to keep it out of the start.
  let agent: Promise<Agent> | undefined
  const createAgent = async () =>
    new (await import('undici')).Agent({
      connect: ({ hostname, protocol, port }, done) =>
        void connectToSite(hostname, Number(port) || (protocol === 'https:' ? HTTPS_PORT : 80)).then(
          (socket) => done(null, socket),
          (error) => done(error, null),
        ),
    })

  return {
    lookup,
    connect,
    async fetch(input, init) {
      const host = URL.parse(input instanceof Request ? input.url : String(input))?.hostname ?? ''
      if (LOOPBACK_HOST.test(host)) return nodeFetch(input, init)
      agent ??= createAgent()
      return nodeFetch(input, { dispatcher: await agent, ...init } as RequestInit)
    },
  }
}
