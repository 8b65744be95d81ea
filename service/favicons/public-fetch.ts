import { lookup } from 'node:dns'
import { isIP, type LookupFunction } from 'node:net'
import ipaddr from 'ipaddr.js'
import { Agent, request } from 'undici'

const MAX_REDIRECTS = 3
const MAX_BYTES = 1_000_000

/** Checked at the moment of connecting, so that a name cannot resolve differently for the check. */
const lookUpPublic: LookupFunction = (host, options, callback) =>
  lookup(host, { ...options, all: true }, (error, found) => {
    if (error) return callback(error, '')
    if (found.some(({ address }) => ipaddr.process(address).range() !== 'unicast')) {
      return callback(new Error(`${host} is not a public address.`), '')
    }
    callback(null, options.all ? found : found[0]!.address, found[0]!.family)
  })

/**
 * Reads an https address on the public internet. Throws for any other address, also behind a redirect. The cause of
 * the error is the status when the site refused.
 */
export async function fetchPublic(address: URL, signal: AbortSignal): Promise<{ url: URL; body: Buffer }> {
  const dispatcher = new Agent({ connect: { lookup: lookUpPublic }, maxResponseSize: MAX_BYTES })
  try {
    let url = address
    for (let redirects = 0; redirects <= MAX_REDIRECTS; redirects++) {
      // A literal address is connected to without a look-up.
      const literal = isIP(url.hostname) !== 0 || url.hostname.startsWith('[')
      if (url.protocol !== 'https:' || url.port !== '' || literal)
        throw new Error(`${url.host} is not a public site.`)
      const { statusCode, headers, body } = await request(url, { dispatcher, signal })
      if (statusCode === 200) return { url, body: Buffer.from(await body.arrayBuffer()) }
      await body.dump()
      if (typeof headers.location !== 'string')
        throw new Error(`${url.host} answered ${statusCode}.`, { cause: statusCode })
      url = new URL(headers.location, url)
    }
    throw new Error('Too many redirects.')
  } finally {
    await dispatcher.destroy()
  }
}
