/*
 * Runs the icon code against a local HTTP server that plays the public hosts. A fake lookup and
 * connection sit beneath the guarded fetch, so redirects, address checks and caching take their
 * normal path without outside traffic. The log of requests shows which addresses were asked and in
 * what order, and so also what was never asked. The last two tests call the image and link
 * functions directly.
 */
import { symlinkSync } from 'node:fs'
import { createServer, type RequestListener } from 'node:http'
import { type AddressInfo, connect } from 'node:net'
import { join } from 'node:path'
import sharp from 'sharp'
import { expect, it, onTestFinished } from 'vitest'
import { tempFolder } from '../../../../tests/temp-folder.testing.ts'
import { writeFiles } from '../../desktop/toolchain/git/git.testing.ts'
import { guardedFetch } from '../../network/guarded-fetch.ts'
import { createFetchResource } from './fetch-resource.ts'
import { iconLinks } from './icon-links.ts'
import { createProjectIconResolver } from './icon-resolver.ts'
import { normalizeProjectIcon } from './normal-icon.ts'

const picture = (width: number, height: number) =>
  sharp({ create: { width, height, channels: 3, background: 'red' } })

/** Every public host is this server; "intranet.example.com" resolves to a private address. */
async function openWeb(answer: RequestListener) {
  // Host and path together, since one server answers for several hosts.
  const requests: string[] = []
  const server = createServer((request, response) => {
    requests.push(`${request.headers.host}${request.url}`)
    answer(request, response)
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => void server.close())
  const { port } = server.address() as AddressInfo
  const network = {
    lookup: async (host: string) => [host.startsWith('intranet') ? '10.0.0.8' : '93.184.215.14'],
    connect: async () => connect(port, '127.0.0.1'),
  }
  const fetchResource = createFetchResource(guardedFetch(network, { allowHttp: true }))
  return { requests, resolve: createProjectIconResolver({ fetchResource, isReadable: async () => true }) }
}

const sizeOf = async (src: string | undefined) => {
  const { width, height } = await sharp(Buffer.from(src!.split(',')[1]!, 'base64')).metadata()
  return [width, height]
}

it('takes the best icon that a site declares, over its redirects', async () => {
  const png = await picture(200, 100).png().toBuffer()
  // The SVG is left out, the plain icon scores 1 and the touch icon 2. So /c.png is asked first,
  // and its 404 leads on to /b.png.
  const page =
    '<link rel=icon href=/a.svg><link rel="icon" href="/b.png"><link rel="apple-touch-icon" href="/c.png">'
  const { requests, resolve } = await openWeb(({ url }, response) => {
    if (url === '/') response.writeHead(301, { location: 'http://www.shop.com/home' }).end()
    else if (url === '/home') response.writeHead(200, { 'content-type': 'text/html' }).end(page)
    else response.writeHead(url === '/c.png' ? 404 : 200).end(png)
  })
  const request = { liveUrl: 'http://shop.com' }
  // The two calls at once share one lookup, and the third call below is answered from the cache.
  // The log therefore holds each address once.
  const [icon, same] = await Promise.all([resolve(request), resolve(request)])
  expect(icon).toMatchObject({ source: 'site', location: 'http://www.shop.com/b.png' })
  // 200 by 100 is just within the allowed ratio of two to one, and fits a 64 pixel square as 64 by
  // 32.
  expect(await sizeOf(icon?.src)).toEqual([64, 32])
  expect(same).toBe(icon)
  expect(await resolve(request)).toBe(icon)
  expect(requests).toEqual(['shop.com/', 'www.shop.com/home', 'www.shop.com/c.png', 'www.shop.com/b.png'])
})

it('reaches no private address, also not over a redirect, and then takes an icon of the project', async () => {
  const { requests, resolve } = await openWeb((_, response) => {
    response.writeHead(302, { location: 'http://intranet.example.com/icon.png' }).end()
  })
  expect(await resolve({ liveUrl: 'http://shop.com' })).toBeNull()
  expect(await resolve({ liveUrl: 'http://intranet.example.com' })).toBeNull()
  // Both requests come from the first call, for the page and for the usual icon address. Each was
  // redirected to the private host, which never shows up here, not even when it is asked for
  // directly.
  expect(requests).toEqual(['shop.com/', 'shop.com/favicon.ico'])

  const projectPath = tempFolder()
  writeFiles(projectPath, { 'public/logo.png': await picture(16, 16).png().toBuffer() })
  // The project path makes this a new key, so the cached miss for the same site does not answer
  // it.
  const icon = await resolve({ liveUrl: 'http://shop.com', projectPath })
  expect(icon).toMatchObject({ source: 'repository', location: 'public/logo.png' })
  expect(await sizeOf(icon?.src)).toEqual([64, 64])
})

it('finds the site of a tool by its installed package, unless that lies outside the project', async () => {
  const png = await picture(32, 32).png().toBuffer()
  // The 404 for the page leaves no links, so only /favicon.ico can give an icon.
  const { resolve } = await openWeb(
    ({ url }, response) => void response.writeHead(url === '/' ? 404 : 200).end(png),
  )
  const [projectPath, outside] = [tempFolder(), tempFolder()]
  const tool = (name: string, homepage: string) => JSON.stringify({ name, homepage })
  writeFiles(projectPath, {
    'package.json': JSON.stringify({
      dependencies: { vite: '8', hosted: '1' },
      devDependencies: { linked: '1' },
    }),
    'node_modules/vite/package.json': tool('vite', 'http://vite.dev'),
    'node_modules/hosted/package.json': tool('hosted', 'https://github.com/ada/hosted#readme'),
    'logo.png': png,
  })
  writeFiles(outside, { 'package.json': tool('linked', 'http://linked.dev') })
  // The server would answer for linked.dev as well, so a null below means that the manifest behind
  // this link was not used.
  symlinkSync(outside, join(projectPath, 'node_modules/linked'))
  // The version is cut off and the name compared without regard to case, but the folder is opened
  // under the declared spelling, vite.
  expect(await resolve({ projectPath, toolName: 'Vite@^8' })).toMatchObject({
    location: 'http://vite.dev/favicon.ico',
  })
  // In turn: a home page on a shared host, a package outside the project, one that is not
  // declared, and a name that is a path. The project's logo.png must not stand in for any of them.
  for (const toolName of ['hosted', 'linked', 'missing', '../vite'])
    expect(await resolve({ projectPath, toolName })).toBeNull()
})

it('answers nothing to a malformed request, and to more lookups than it runs at once', async () => {
  const { requests, resolve } = await openWeb((_, response) => void response.writeHead(404).end())
  // In turn: no object, neither a path nor a site, a value that is no string, and one longer than
  // 2048 characters.
  for (const request of [null, { repoFullName: 'ada/shop' }, { liveUrl: 7 }, { liveUrl: 'x'.repeat(3000) }])
    expect(await resolve(request)).toBeNull()
  expect(requests).toEqual([])
  // Calls 0 to 31 fill the 32 places before any has ended, so the last one, at index 32, is turned
  // away without a request.
  const many = Array.from({ length: 33 }, (_, n) => resolve({ liveUrl: `http://shop${n}.com` }))
  expect(await many[32]).toBeNull()
  expect(requests.some((url) => url.startsWith('shop32.'))).toBe(false)
  await Promise.all(many)
})

it('reads the PNG of an icon file, and refuses what is no small square picture', async () => {
  const png = await picture(16, 16).png().toBuffer()
  const iconFile = (image: Buffer) => {
    // A header of 6 bytes and one entry of 16 make 22, which is where the image starts. The entry
    // keeps the image's length at 6 + 8 = 14 and its start at 6 + 12 = 18.
    const head = Buffer.alloc(22)
    head.writeUInt32LE(0x10000, 0)
    head.writeUInt16LE(1, 4)
    head.writeUInt32LE(image.length, 14)
    head.writeUInt32LE(22, 18)
    return Buffer.concat([head, image])
  }
  expect(await sizeOf((await normalizeProjectIcon(iconFile(png)))!)).toEqual([64, 64])
  expect(
    await sizeOf((await normalizeProjectIcon(await picture(80, 80).jpeg({ progressive: true }).toBuffer()))!),
  ).toEqual([64, 64])
  // In turn: an entry without the PNG mark, a picture three times as wide as high, a PNG cut off
  // after 40 bytes, and an SVG.
  const refused = [
    iconFile(Buffer.alloc(400)),
    await picture(300, 100).png().toBuffer(),
    png.subarray(0, 40),
    Buffer.from('<svg/>'),
  ]
  for (const bytes of refused) expect(await normalizeProjectIcon(bytes)).toBeNull()
})

it('prefers a logo of the page to a seasonal icon', () => {
  // The first image has no logo word and the old icon sits in a comment, so neither counts. The
  // seasonal icon scores 1 - 4 = -3, below the logo at 0.
  const html = `<img src="/x.png" alt="team"><img class="Logo" src="/logo.png?a=1&amp;b=2">
    <!-- <link rel="icon" href="/old.png"> --><link rel="shortcut icon" href="/halloween.png">`
  expect(iconLinks(html)).toEqual(['/logo.png?a=1&b=2', '/halloween.png'])
})
