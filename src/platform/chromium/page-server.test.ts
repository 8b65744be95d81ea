/*
 * Exercises a real page server over loopback: which paths and host names get a file, and which
 * sockets get through to a window's callbacks. All tests share one server and one temporary
 * folder, so what a test registers with `share` or `expect` stays for those after it. HTTP answers
 * are compared as one string of status, content type and body.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { get } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeAll, expect, it, onTestFinished } from 'vitest'
import { WebSocket } from 'ws'
import { soon } from '../../../tests/soon.testing.ts'
import { encode } from './codec.ts'
import { createPageServer, type PageServer } from './page-server.ts'

const folder = mkdtempSync(join(tmpdir(), 'jarn-server-'))
const pages = join(folder, 'renderer')
let server: PageServer

beforeAll(async () => {
  mkdirSync(join(pages, 'assets'), { recursive: true })
  writeFileSync(join(pages, 'island.html'), 'the island')
  writeFileSync(join(pages, 'assets', 'a b.js'), 'the script')
  // Lies beside the served folder, so that the climbing paths and the symbolic link below aim at a
  // file that exists.
  writeFileSync(join(folder, 'secret.txt'), 'a secret')
  symlinkSync(join(folder, 'secret.txt'), join(pages, 'link.txt'))
  server = createPageServer(pages, { text: () => '[0,[]]' })
  await server.listen()
  // Vitest runs a function returned from `beforeAll` once the tests are done.
  return () => rmSync(folder, { recursive: true })
})

/** Sends the path unchanged, which `fetch` would normalise. */
const request = (path: string, host = `island.localhost:${server.port}`, address = '127.0.0.1') =>
  new Promise<string>((resolve, reject) => {
    // Connects to loopback whatever the `Host` header says, so a foreign name such as
    // `example.com` can be tried without resolving it.
    get({ host: address, port: server.port, path, headers: { host } }, async (response) => {
      const text = (await response.toArray()).join('')
      resolve(`${response.statusCode} ${response.headers['content-type']} ${text}`)
    }).on('error', reject)
  })

it('serves page files and refuses every other path', async () => {
  expect(await request('/island.html?a=1')).toBe('200 text/html; charset=utf-8 the island')
  expect(await request('/assets/a%20b.js')).toBe('200 text/javascript; charset=utf-8 the script')
  // `new URL` in the server already turns `/../` and `/%2e%2e/` into `/secret.txt`, whereas
  // `/..%2f` keeps its encoded slash until the file lookup. `%zz` is no valid escape.
  const others = [
    '/',
    '/assets',
    '/../secret.txt',
    '/%2e%2e/secret.txt',
    '/..%2fsecret.txt',
    '/link.txt',
    '/%zz',
  ]
  for (const path of others) expect(await request(path), path).toMatch(/^404 /)
  expect(await request('/island.html', `example.com:${server.port}`)).toMatch(/^404 /)
})

it('serves a file outside the folder only at the address that it was given', async () => {
  const address = server.share(join(folder, 'secret.txt'))
  expect(await request(address)).toBe('200 application/octet-stream a secret')
  // Shared files are looked up by the whole request URL, so any suffix misses the entry and falls
  // back to the folder.
  expect(await request(`${address}/../secret.txt`)).toMatch(/^404 /)
  expect(await request(address, `example.com:${server.port}`)).toMatch(/^404 /)
})

it.each([
  ['another origin', 'https://example.com', 'the secret', false],
  ["another window's origin", 'other', 'the secret', false],
  ['another secret', 'island', 'a guess', false],
  ['the right secret and origin', 'island', 'the secret', true],
])('with %s', async (_what, site, proof, accepted) => {
  const origin = (name: string) => (name.includes(':') ? name : `http://${name}.localhost:${server.port}`)
  const messages: unknown[] = []
  const connected = () => ({ take: (message: unknown[]) => messages.push(message), closed() {} })
  server.expect('the secret', { origin: () => origin('island'), connected })
  // Makes the other window's origin known, so that its row passes the upgrade and fails only
  // because the secret belongs to `island`.
  server.expect('another window', { origin: () => origin('other'), connected })
  const socket = new WebSocket(`ws://127.0.0.1:${server.port}/`, { origin: origin(site) })
  onTestFinished(() => socket.terminate())
  // A refused upgrade raises `error`, which would be thrown without a listener; a wrong secret
  // just closes the socket.
  const closed = new Promise((resolve) => {
    socket.on('close', resolve)
    socket.on('error', resolve)
  })
  socket.on('open', () => {
    socket.send(proof)
    // Follows the secret without waiting for a verdict. The `undefined` must survive the codec;
    // plain JSON would make it null.
    socket.send(encode(['tell', 'a', [undefined]]))
  })
  if (accepted) await soon(() => messages).toEqual([['tell', 'a', [undefined]]])
  else {
    await closed
    expect(messages).toEqual([])
  }
})
