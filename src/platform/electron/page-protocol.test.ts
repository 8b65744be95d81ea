/*
 * Checks which files the page protocol hands out, using real files in two temporary folders and a
 * faked `protocol`. The fake keeps the registered handler in `answer`, which the test then calls
 * directly.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it, vi } from 'vitest'
import { tempFolder } from '../../../tests/temp-folder.testing.ts'
import { pageAddress } from '../page-scheme.ts'

let answer: (request: Request) => Promise<Response>
const protocol = {
  registerSchemesAsPrivileged() {},
  handle(_scheme: string, handler: typeof answer) {
    answer = handler
  },
}
vi.mock('electron', () => ({ app: { whenReady: async () => {} }, protocol }))

it('serves the pages, and other files only at the address that they were given', async () => {
  const folder = tempFolder()
  writeFileSync(join(folder, 'island.html'), 'the island')
  const outside = join(tempFolder(), 'a.mov')
  writeFileSync(outside, 'the video')
  const { createPageProtocol } = await import('./page-protocol.ts')
  const { share } = createPageProtocol(folder)
  // Lets the callback behind `whenReady` run, which registers the handler. Until then `answer` is
  // undefined.
  await Promise.resolve()
  const get = async (address: string) => {
    const response = await answer({ url: new URL(address, pageAddress('')).href } as Request)
    return `${response.status} ${response.headers.get('content-type')} ${await response.text()}`
  }
  expect(await get('island.html?a#b')).toBe('200 text/html; charset=utf-8 the island')
  expect(await get(share(outside))).toBe('200 video/quicktime the video')
  // An encoded slash survives URL parsing, so the steps upwards reach the file lookup. The very
  // file that was shared above is refused by its path.
  expect(await get(`..%2f..${encodeURIComponent(outside)}`)).toMatch(/^404/)
})
