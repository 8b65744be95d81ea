import type { IncomingMessage, ServerResponse } from 'node:http'
import { GEOCODING_HOST } from '../../../src/shared/asks/geocoding-host.ts'
import { searchPlaces } from './place-search.ts'

/** The practice world resolves a name that begins with "intranet." to a private address. */
const INTRANET_HOST = 'intranet.harbour-ferries.com'
const REDIRECT_HOST = 'practice-links.net'

/** The https hosts that are not sites for the browser: a public JSON service, a redirector and a private server. */
export function createOtherHosts() {
  let searches = 0
  const hosts: Record<string, (url: URL, response: ServerResponse) => void> = {
    [GEOCODING_HOST]({ pathname, searchParams }, response) {
      if (pathname !== '/v1/search') return void response.writeHead(404).end()
      // The count lets a test see whether a request was made.
      const body = { ...searchPlaces(searchParams), search_number: ++searches }
      response.writeHead(200, { 'content-type': 'application/json' }).end(JSON.stringify(body))
    },
    [REDIRECT_HOST]({ searchParams }, response) {
      response.writeHead(302, { location: URL.parse(searchParams.get('to') ?? '')?.href ?? '/' }).end()
    },
    [INTRANET_HOST](_url, response) {
      response.writeHead(200, { 'content-type': 'text/plain' }).end('The crew roster. For staff only.')
    },
  }
  return {
    names: Object.keys(hosts),
    /** Returns false when the request is for another host. */
    serve({ headers: { host = '' }, url = '/' }: IncomingMessage, response: ServerResponse): boolean {
      if (!Object.hasOwn(hosts, host)) return false
      hosts[host]!(new URL(url, `https://${host}`), response)
      return true
    },
  }
}
