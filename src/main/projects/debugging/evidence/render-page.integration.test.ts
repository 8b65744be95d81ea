/*
 * Renders local pages in a real browser to check the text, media count and console errors that
 * exist once the scripts have run.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, it, onTestFinished } from 'vitest'
import { launchForTests } from '../../../browsers/own-browser/own-browser.testing.ts'
import { createRenderPage } from './render-page.ts'

/**
 * In /blank nothing defines cart, so the call throws after the logged error. The text of /late
 * comes after half a second, so a reading taken right at load would miss it.
 */
const PAGES: Record<string, string> = {
  '/blank': '<div id="root"></div><script>console.error("No key"); cart.open()</script>',
  '/late': '<div id="root"></div><script>setTimeout(() => { root.textContent = "Tea" }, 500)</script>',
  '/drawing': '<canvas width="40" height="40"></canvas>',
}

it('sees what the scripts of a page draw, and what they report', async () => {
  const server = createServer(({ url }, response) => {
    response.writeHead(200, { 'content-type': 'text/html' }).end(PAGES[url!])
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => void server.close())
  const missing = async () => Promise.reject(new Error('not installed'))
  // The first launcher rejects, so each result below also proves that the next one is tried.
  const render = createRenderPage([missing, launchForTests])
  const look = (path: string) =>
    render(`http://127.0.0.1:${(server.address() as AddressInfo).port}${path}`, 90_000)

  expect(await look('/blank')).toEqual({
    text: '',
    media: 0,
    consoleErrors: ['No key', 'Uncaught cart is not defined'],
  })
  expect(await look('/late')).toMatchObject({ text: 'Tea' })
  expect(await look('/drawing')).toMatchObject({ text: '', media: 1 })
  // When no launcher works the answer is null, not a rejection.
  expect(await createRenderPage([missing])('http://127.0.0.1/', 90_000)).toBeNull()
})
