/*
 * Tests the probe that tells whether a site answers at all. One test uses a real local server,
 * first running and then closed. The others use a stubbed fetch to check how error messages map to
 * reasons and that some addresses send nothing.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, it, onTestFinished, vi } from 'vitest'
import type { Network } from '../../platform/network.ts'
import { probeSiteReachable } from './site-probe.ts'

/**
 * Reports being online throughout, so the offline row below gets its reason from the error
 * message.
 */
const network = { fetch: (...args) => fetch(...args), isOnline: () => true } as Pick<
  Network,
  'fetch' | 'isOnline'
>

it('counts every answer of a site, and names why there is none', async () => {
  const seen: string[] = []
  const server = createServer(({ method, url }, response) => {
    seen.push(`${method} ${url}`)
    // The target cannot resolve, so following the redirect would make the site look unreachable.
    response.writeHead(302, { location: 'http://nowhere.invalid/' }).end()
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => void server.close())
  const site = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  expect(await probeSiteReachable(network, `${site}/cart?id=7`)).toMatchObject({ reachable: true })
  // Only the root of the site is asked for, so the path and query of the page stay private.
  expect(seen).toEqual(['HEAD /'])
  // Open connections would hold up the close below, and the port must be free of a listener before
  // the next probe can be refused.
  server.closeAllConnections()
  await new Promise((resolve) => server.close(resolve))
  expect(await probeSiteReachable(network, site)).toMatchObject({ reachable: false, reason: 'refused' })
})

it.each([
  ['getaddrinfo EAI_AGAIN shop.example', 'dns'],
  ['net::ERR_NAME_NOT_RESOLVED', 'dns'],
  ['net::ERR_CERT_DATE_INVALID', 'tls'],
  ['The operation was aborted due to timeout', 'timeout'],
  ['net::ERR_TIMED_OUT', 'timeout'],
  ['net::ERR_INTERNET_DISCONNECTED', 'offline'],
  ['net::ERR_FAILED', 'other'],
])('reads "%s" as "%s"', async (message, reason) => {
  const failing = { ...network, fetch: () => Promise.reject(new TypeError(message)) }
  expect(await probeSiteReachable(failing, 'https://shop.example/')).toMatchObject({
    reachable: false,
    reason,
  })
})

it('sends nothing for an address without a site', async () => {
  const fetch = vi.fn()
  expect(await probeSiteReachable({ ...network, fetch }, 'mailto:mara')).toEqual({ reachable: true, ms: 0 })
  expect(await probeSiteReachable({ ...network, fetch }, 'not a url')).toMatchObject({ reachable: false })
  expect(fetch).not.toHaveBeenCalled()
})
