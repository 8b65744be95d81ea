/*
 * Asks a running page server for paths over HTTP and checks the status codes. The Host header is
 * set by hand, because the server chooses what to serve by it.
 */
import { get } from 'node:http'
import { expect, it } from 'vitest'
import { createHomeDisk } from './home/home-disk.ts'
import { servePages } from './page-server.ts'

it('serves the pages’ own files and nothing else', async () => {
  const screen = new URL(await servePages(createHomeDisk('/nowhere'), () => false))
  const status = (path: string, host = screen.host) =>
    new Promise((resolve, reject) => {
      get({ port: screen.port, path, headers: { host } }, (response) => {
        response.resume()
        resolve(response.statusCode)
      }).on('error', reject)
    })
  const paths = [
    '/screen/screen.ts',
    '/apps/notes.ts',
    '/apps/sites.ts',
    '/screen/keys.test.ts',
    '/mac.ts',
    '/screen/../mac.ts',
    '/screen/',
  ]
  expect(await Promise.all(paths.map((path) => status(path)))).toEqual([200, 200, 404, 404, 404, 404, 404])
  expect(await status(screen.pathname)).toBe(200)
  expect(await status(screen.pathname, 'elsewhere.example')).toBe(404)
  // The space makes the address unparsable, so the server has no URL at all and must still answer.
  expect(await status(screen.pathname, 'no host')).toBe(404)
})
