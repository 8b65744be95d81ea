/*
 * Tests the favicon search on a site held in memory, the public fetch on addresses that it must
 * refuse, and the HTTP endpoint on bad domains. `siteWith` takes the place of the fetch and throws
 * for a path it does not hold, so the search moves on to its next candidate.
 */
import sharp from 'sharp'
import { expect, it } from 'vitest'
import { serviceForTests } from '../../practice/service/service.testing.ts'
import { findFavicon } from './find-favicon.ts'
import { fetchPublic } from './public-fetch.ts'

const service = serviceForTests()

const siteWith = (files: Record<string, Buffer | string>) => async (url: URL) => {
  const file = files[url.pathname]
  if (file === undefined) throw new Error('Not found.')
  return { url, body: Buffer.from(file) }
}

it('scales the icon that the home page links to', async () => {
  const png = await sharp({ create: { width: 20, height: 20, channels: 3, background: 'red' } })
    .png()
    .toBuffer()
  // The relative `href` resolves to /art/mark.png, and `rel` only has to contain "icon".
  const read = siteWith({ '/': '<link href="art/mark.png" rel="shortcut icon">', '/art/mark.png': png })
  const icon = await findFavicon('example.com', 128, read)
  expect(await sharp(icon!.body).metadata()).toMatchObject({ format: 'png', width: 128, height: 128 })
})

it('skips a file that is no bitmap and falls back to favicon.ico', async () => {
  const ico = Buffer.from('000001000100', 'hex')
  const svg = '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>'
  // Without a home page no links are tried. The SVG has none of the accepted signatures, so the
  // search goes on to the ICO file, which is returned undecoded.
  const read = siteWith({ '/apple-touch-icon.png': svg, '/favicon.ico': ico })
  expect(await findFavicon('example.com', 128, read)).toEqual({ type: 'image/x-icon', body: ico })
})

// `localhost` gets past the checks on the URL and is refused by the look-up.
it.each([
  'https://localhost/',
  'https://127.0.0.1/',
  'https://[::1]/',
  'http://example.com/',
  'https://example.com:8443/',
])('refuses to read %s', (address) =>
  expect(fetchPublic(new URL(address), AbortSignal.timeout(30_000))).rejects.toThrow(/not a public/),
)

it.each(['127.0.0.1', 'example.com/admin', 'user@example.com', ''])(
  'answers 400 for the domain "%s"',
  async (domain) => {
    const response = await fetch(
      `http://127.0.0.1:${service.port}/s2/favicons?${new URLSearchParams({ domain, sz: '128' })}`,
    )
    expect(response.status).toBe(400)
  },
)
