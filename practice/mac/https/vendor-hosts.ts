import type { IncomingMessage, ServerResponse } from 'node:http'
import { buffer, json } from 'node:stream/consumers'
import { grantOf } from '../../service/vendors/grants.ts'
import type { PlayedVendor } from '../../service/vendors/vendor.ts'
import { playVendors } from '../../service/vendors/vendors.ts'

/** How the vendors' interfaces fail. A test or a developer sets it at `/control` of any of their hosts. */
interface Faults {
  /** Never answers requests whose address contains this text. */
  hangsAt: string
  /** Does what was asked, and closes the connection in place of an answer. Holds for one request that changes something. */
  losesReply: boolean
  /** Refuses the access tokens that were issued before this time. */
  expiredBefore: number
  /** Refuses the refresh tokens that were issued before this time, so that the user has to sign in again. */
  signedOutBefore: number
}

async function toRequest(request: IncomingMessage, url: URL): Promise<Request> {
  const { method = 'GET', headers } = request
  const body = method === 'GET' ? undefined : new Uint8Array(await buffer(request))
  const entries = Object.entries(headers).map(([name, value]) => [name, String(value)] as [string, string])
  return new Request(url, { method, headers: entries, body })
}

async function send(reply: Response, response: ServerResponse): Promise<void> {
  response.writeHead(reply.status, Object.fromEntries(reply.headers))
  response.end(Buffer.from(await reply.arrayBuffer()))
}

/** The https hosts of the vendors whose services can be connected on the practice Mac. */
export function createVendorHosts() {
  const vendors: PlayedVendor[] = playVendors()
  const hosts = new Map(vendors.flatMap((vendor) => Object.entries(vendor.hosts)))
  const faults: Faults = { hangsAt: '', losesReply: false, expiredBefore: 0, signedOutBefore: 0 }
  const requests: string[] = []

  async function answer(incoming: IncomingMessage, response: ServerResponse): Promise<void> {
    const { method, headers } = incoming
    const url = new URL(incoming.url ?? '/', `https://${headers.host}`)
    if (url.pathname === '/control') {
      if (method === 'POST') Object.assign(faults, await json(incoming))
      const contents = vendors.map((vendor) => vendor.contents)
      return send(Response.json({ faults, requests, contents: Object.assign({}, ...contents) }), response)
    }
    requests.push(`${method} ${url.host}${url.pathname}`)
    const request = await toRequest(incoming, url)
    const refreshed = grantOf(new URLSearchParams(await request.clone().text()).get('refresh_token'))
    if (refreshed && refreshed.issuedAt < faults.signedOutBefore)
      return send(Response.json({ error: 'invalid_grant' }, { status: 400 }), response)
    const [, token] = /^Bearer (.+)$/.exec(headers.authorization ?? '') ?? []
    const grant = grantOf(token)
    if (grant && grant.issuedAt < faults.expiredBefore)
      return send(new Response('', { status: 401 }), response)
    if (faults.hangsAt && url.href.includes(faults.hangsAt)) return
    const reply = await hosts.get(url.host)!(request, url)
    if (!faults.losesReply || !token || method === 'GET') return send(reply, response)
    faults.losesReply = false
    response.destroy()
  }

  return {
    names: [...hosts.keys()],
    /** Returns false when the request is for another host. */
    serve(request: IncomingMessage, response: ServerResponse): boolean {
      if (!hosts.has(request.headers.host ?? '')) return false
      answer(request, response).catch((error) => response.writeHead(500).end(String(error)))
      return true
    },
  }
}
