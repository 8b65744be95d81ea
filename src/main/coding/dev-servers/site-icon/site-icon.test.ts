/*
 * Tests the SVG check on single drawings, and the icon resolver against real HTTP servers on this
 * computer. The servers record the paths they are asked for, so the tests can check the order of
 * requests and that some are never made, not just the icon that comes out.
 */
import { createServer, type RequestListener } from 'node:http'
import type { AddressInfo } from 'node:net'
import sharp from 'sharp'
import { afterEach, expect, it } from 'vitest'
import { safeSvg } from './safe-svg.ts'
import { createLiveSiteIconResolver } from './site-icons.ts'

const SVG = (inside: string) => `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 8 8">${inside}</svg>`
const GRADIENT = '<defs><linearGradient id="a"/></defs><path fill="url(#a)" d="M0 0h8v8z"/>'

it.each([
  [`<?xml version="1.0"?>\n${SVG(GRADIENT)}\n`, true],
  [SVG('<use xlink:href="#a"/>'), true],
  [SVG('<script>alert(1)</script>'), false],
  [SVG('<path onclick="alert(1)"/>'), false],
  [SVG('<path onclick=alert(1) />'), false],
  [SVG('<image href="https://example.com/a.png"/>'), false],
  [SVG('<use href="other.svg#a"/>'), false],
  [SVG('<path fill="url(//example.com/a)"/>'), false],
  [SVG('<path fill="url(#a"/>'), false],
  [SVG('<style>@import "a"</style>'), false],
  ['<svg xmlns="http://www.w3.org/1999/xhtml"></svg>', false],
  [SVG(' '.repeat(40_000)), false],
  ['<html></html>', false],
])('lets the drawing %j through: %s', (source, isSafe) => {
  expect(safeSvg(source) !== null).toBe(isSafe)
})

/**
 * Filled by serve and emptied by splice after each test, so no server is closed twice.
 */
const servers: ReturnType<typeof createServer>[] = []
afterEach(() => {
  for (const server of servers.splice(0)) server.close()
})

/**
 * Port 0 lets the system pick a free port, which address() knows only after "listening". The
 * result says "localhost" even when the host is "::1", so the resolver has to find the right
 * address family itself.
 */
async function serve(listener: RequestListener, host = '127.0.0.1'): Promise<string> {
  const server = createServer(listener).listen(0, host)
  servers.push(server)
  await new Promise((resolve) => server.once('listening', resolve))
  return `http://localhost:${(server.address() as AddressInfo).port}/`
}

/**
 * Answers from a map of paths. A text that starts with "http" becomes a redirect to it, other
 * content is sent with 200, and an absent path gives 404. The asked list grows in order of
 * arrival, whatever the answer is.
 */
const served = (files: Record<string, string | Buffer>): RequestListener & { asked: string[] } => {
  const asked: string[] = []
  const listener: RequestListener = ({ url = '' }, reply) => {
    asked.push(url)
    const file = files[url]
    if (typeof file === 'string' && file.startsWith('http')) reply.writeHead(302, { location: file }).end()
    else reply.writeHead(file ? 200 : 404).end(file)
  }
  return Object.assign(listener, { asked })
}

const png = () =>
  sharp({ create: { width: 8, height: 8, channels: 4, background: 'red' } })
    .png()
    .toBuffer()

it('takes the declared icon before the one for phones, also from a server that only listens on IPv6', async () => {
  // The commented-out link must be ignored. The phone icon stands first in the page, so a choice
  // by position would ask for /phone.png.
  const html =
    '<!-- <link rel=icon href=/old.svg> --><link rel="apple-touch-icon" href="/phone.png"><link rel="icon" href="/vite.svg">'
  const site = served({ '/': html, '/vite.svg': SVG(GRADIENT), '/phone.png': await png() })
  const siteIcon = createLiveSiteIconResolver()
  const address = await serve(site, '::1')
  expect(await siteIcon(address)).toMatch(/^data:image\/svg/)
  // Comes from the cache, so the list of requests below stays at two.
  await siteIcon(address)
  expect(site.asked).toEqual(['/', '/vite.svg'])
})

it('falls back to the manifest and to favicon.ico, and follows no redirect to another server', async () => {
  const siteIcon = createLiveSiteIconResolver()
  const manifest = served({
    '/': '<link rel=manifest href=/m.json>',
    '/m.json': '{"icons":[{"src":"i.png"}]}',
  })
  expect(await siteIcon(await serve(manifest))).toBeNull()
  // "i.png" is resolved against the manifest's address. It gives a 404 here, which must lead on to
  // /favicon.ico rather than end the search.
  expect(manifest.asked).toEqual(['/', '/m.json', '/i.png', '/favicon.ico'])
  expect(await siteIcon(await serve(served({ '/favicon.ico': await png() })))).toMatch(/^data:image\/png/)

  // A Response with status 204 may not have a body, so building one throws inside localFetch. The
  // resolver has to turn that into null.
  const empty = await serve((_request, reply) => reply.writeHead(204).end())
  expect(await siteIcon(empty)).toBeNull()

  const other = served({ '/favicon.ico': await png() })
  const elsewhere = served({ '/favicon.ico': `${await serve(other)}favicon.ico` })
  expect(await siteIcon(await serve(elsewhere))).toBeNull()
  // The other server differs only in its port, which already makes it another origin. The empty
  // list shows that no request reached it.
  expect(other.asked).toEqual([])
})
