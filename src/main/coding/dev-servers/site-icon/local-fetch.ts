import { request as requestHttp } from 'node:http'
import { request as requestHttps } from 'node:https'
import type { LookupFunction } from 'node:net'
import { Readable } from 'node:stream'
import { devServerEndpoints } from '../server-url.ts'

/** A `fetch` that reaches one local server only, whatever "localhost" or a redirect names. */
export const localFetch =
  (origin: string): typeof fetch =>
  (input, init) => {
    const url = new URL(String(input))
    const addresses = devServerEndpoints(url.href).map(({ host }) => ({
      address: host,
      family: host.includes(':') ? 6 : 4,
    }))
    if (url.origin !== origin || addresses.length === 0)
      return Promise.reject(new Error('Unobserved icon destination'))
    const lookup: LookupFunction = (_host, options, found) =>
      options.all ? found(null, addresses) : found(null, addresses[0]!.address, addresses[0]!.family)
    return new Promise((resolve, reject) => {
      const options = {
        agent: false,
        lookup,
        signal: init?.signal ?? undefined,
        headers: Object.fromEntries(new Headers(init?.headers)),
        // A dev server has a certificate of its own, and the connection doesn't leave this computer.
        rejectUnauthorized: false,
      }
      const call = (url.protocol === 'https:' ? requestHttps : requestHttp)(url, options, (reply) => {
        // A Response throws for some replies, such as a 204, which may have no body.
        try {
          const headers = new Headers()
          for (const [name, value] of Object.entries(reply.headers)) headers.set(name, String(value))
          const body = Readable.toWeb(reply) as ReadableStream
          resolve(new Response(body, { status: reply.statusCode, headers }))
        } catch (error) {
          reply.destroy()
          reject(error)
        }
      })
      call.on('error', reject).end()
    })
  }
