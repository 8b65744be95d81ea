/*
 * Reads a real page in a headless Chromium and checks what the screen reader makes of it. A local
 * server provides a desktop page with two windows, and frames from other hosts. The setup launches
 * the browser, loads the page, scrolls or hangs its frames and then takes one reading, which all
 * the tests share without changing it.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { soon } from '../../../tests/soon.testing.ts'
import { type Chromium, launchChromium } from '../chromium/launch.ts'
import { createScreenReader, type ScreenElement, type ScreenReading } from './accessibility.ts'

const desktopPage = (port: number) => `<!doctype html><title>Desktop</title>
<style>body { margin: 0 } section, button, iframe { position: absolute; border: 0 } [hidden] { display: none }</style>
<button style="left: 5px; top: 1px">Menu</button>
<section data-app="Front" data-pid="4194400" aria-label="Letter" style="z-index: 2; left: 100px; top: 50px; width: 400px; height: 300px">
  <button style="left: 10px; top: 20px; width: 80px; height: 30px">Send <b>now</b></button>
  <button disabled>Archive</button>
  <input aria-label="Subject" value="Tea">
  <input type="password" aria-label="Password" value="open sesame">
  <input type="checkbox" role="switch" aria-label="Urgent" checked>
  <div role="listbox" aria-label="Drafts"><div role="option" aria-selected="true" tabindex="0">First</div></div>
  <button aria-expanded="false">More</button>
  <p>Plain words</p>
  <iframe src="http://page.localhost:${port}/inner" style="left: 40px; top: 100px; width: 200px; height: 150px"></iframe>
  <iframe src="http://busy.localhost:${port}/inner"></iframe>
  <iframe hidden src="http://hidden.localhost:${port}/inner"></iframe>
</section>
<section data-app="Back" aria-label="Behind" style="z-index: 1; left: 0; top: 0; width: 300px; height: 300px"></section>`

const innerPage = `<!doctype html><title>Inner</title><body style="margin: 0; height: 2000px">
<a href="/next" style="position: absolute; left: 10px; top: 530px; width: 60px; height: 20px">Next</a>`

const folder = mkdtempSync(join(tmpdir(), 'jarn-accessibility-'))
let chromium: Chromium
let reading: ScreenReading
/**
 * The port is known only once the server listens, so the desktop page is built for each request,
 * with frame addresses that contain it.
 */
const server = createServer((request, response) => {
  const { port } = server.address() as AddressInfo
  response.setHeader('content-type', 'text/html')
  response.end(request.url === '/inner' ? innerPage : desktopPage(port))
})

beforeAll(async () => {
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening))
  // On such a display the engine measures in smaller pixels than pages do.
  const fine = join(folder, 'chromium')
  const program = process.env.JARN_CHROMIUM ?? 'chromium'
  // The wrapper puts the scale flag before the arguments it is given. With `exec` Chromium
  // replaces the shell, so killing the process ends the browser itself.
  writeFileSync(fine, `#!/bin/sh\nexec "${program}" --force-device-scale-factor=2 "$@"\n`, { mode: 0o755 })
  chromium = launchChromium({ folder, headless: true, environment: { ...process.env, JARN_CHROMIUM: fine } })
  const { devtools } = chromium
  const { targetId } = await devtools.send('Target.createTarget', { url: 'about:blank' })
  const { sessionId: screen } = await devtools.send('Target.attachToTarget', { targetId, flatten: true })
  const readScreen = createScreenReader({ devtools, screen })
  const frames: string[] = []
  // Added after the screen was attached, so that its own session is not in the list, and before
  // auto-attach, so that no frame is missed.
  devtools.on('Target.attachedToTarget', ({ sessionId }) => frames.push(sessionId))
  await devtools.send(
    'Target.setAutoAttach',
    { autoAttach: true, waitForDebuggerOnStart: false, flatten: true },
    screen,
  )
  // Listens before the navigation starts, because a load event that came earlier would leave the
  // setup waiting forever.
  const loaded = new Promise((done) => devtools.on('Page.loadEventFired', done))
  await devtools.send('Page.enable', {}, screen)
  const { port } = server.address() as AddressInfo
  await devtools.send('Page.navigate', { url: `http://desktop.localhost:${port}/` }, screen)
  await loaded
  // A frame forgets how far it was scrolled when it first gets its size, so it is scrolled only now.
  const expression = `location.host.startsWith('busy') ? setTimeout(() => { for (;;); }) : scrollTo(0, 500)`
  // The endless loop starts from a timer, so that this call still gets its answer before the busy
  // page hangs.
  for (const frame of frames) await devtools.send('Runtime.evaluate', { expression }, frame)
  // On a busy machine, a page may answer too late and is then left out.
  reading = await soon.passes(async () => {
    const read = await readScreen()
    expect(JSON.stringify(read)).toContain('Next')
    return read
  })
})

afterAll(async () => {
  // The browser is unset if the setup failed early. Its folder is removed only after it has ended,
  // since it may write there until then.
  chromium?.kill()
  await chromium?.ended
  server.close()
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
})

const named = (name: string): ScreenElement | undefined =>
  [...reading.desktop, ...reading.windows.flatMap((window) => window.elements)].find(
    (element) => element.name === name,
  )

test('finds the windows from front to back, and the elements outside any window', () => {
  expect(reading.windows).toMatchObject([
    { app: 'Front', pid: 4194400, title: 'Letter', bounds: { x: 100, y: 50, width: 400, height: 300 } },
    { app: 'Back', pid: null, title: 'Behind', elements: [] },
  ])
  // The Menu button lies within the bounds of the window Behind, but not inside its element, so it
  // counts as part of the desktop.
  expect(reading.desktop.map((element) => element.name)).toEqual(['Menu'])
})

// Only the listed properties are compared. Bounds are in the page's pixels from the screen's
// corner: Send now is at 100 + 10 = 110 and 50 + 20 = 70, not at twice that as the scale factor of
// 2 might give.
test.each<[string, Partial<ScreenElement>]>([
  ['Send now', { role: 'button', enabled: true, bounds: { x: 110, y: 70, width: 80, height: 30 } }],
  ['Archive', { role: 'button', enabled: false }],
  ['Subject', { role: 'textbox', value: 'Tea' }],
  ['Urgent', { role: 'switch', checked: true }],
  ['First', { role: 'option', selected: true }],
  ['More', { role: 'button', expanded: false }],
  ['Plain words', { role: 'text' }],
])('reads %s', (name, expected) => {
  expect(named(name)).toMatchObject(expected)
})

test('reads an out-of-process page at its scrolled position, even while another page hangs', () => {
  // The window is at 100, 50 and the frame at 40, 100 inside it. The link is at 10, 530 in a page
  // scrolled by 500, so x is 100 + 40 + 10 = 150 and y is 50 + 100 + 530 - 500 = 180.
  expect(named('Next')).toMatchObject({ role: 'link', bounds: { x: 150, y: 180, width: 60, height: 20 } })
  // Of the three frames only one counts: the busy one cannot answer, and the hidden one is not
  // shown.
  expect(reading.windows[0]?.elements.filter((element) => element.role === 'webarea')).toHaveLength(1)
})

test('returns an element’s text once, and never a password', () => {
  // The button's name already includes its bold word, which must not appear again as an element of
  // its own.
  const front = reading.windows[0]!.elements
  expect(front.filter((element) => element.name.includes('now'))).toHaveLength(1)
  expect(JSON.stringify(reading)).not.toContain('sesame')
})
