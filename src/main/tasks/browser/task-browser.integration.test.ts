/*
 * Exercises `TaskBrowser` with a real browser, a small local web server and temporary folders. The
 * server is shared by the tests, while `startBrowser` gives each test its own `TaskBrowser` and
 * closes it at the end. Tests act through the tool's JSON interface and compare its answers with
 * the page list, the files on disk or the browser context. Downloads, pictures and new windows
 * arrive in their own time, so those checks poll with `soon`.
 */
import { once } from 'node:events'
import { existsSync, mkdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { pathToFileURL } from 'node:url'
import { beforeAll, expect, it, onTestFinished, vi } from 'vitest'
import { soon } from '../../../../tests/soon.testing.ts'
import { tempFolder } from '../../../../tests/temp-folder.testing.ts'
import type { JsonObject } from '../../../shared/util/json.ts'
import type { BrowserLease } from '../../browsers/own-browser/browser-host.ts'
import { launchForTests } from '../../browsers/own-browser/own-browser.testing.ts'
import { toBitmap } from '../../desktop/perception/images/bitmap.ts'
import { createProjectPaths } from '../worker/tools/project-paths.ts'
import { createOwnFiles } from './own-files.ts'
import { TaskBrowser } from './task-browser.ts'

/**
 * `prompt` holds the page until it is answered, and the output then shows the answer. The nine
 * windows open from a timer, so the click on 'Offers' can return before they exist.
 */
const SHOP = `<title>Shop</title><button onclick="total.textContent = prompt('How many?')">Add</button>
  <output id="total">0</output><a href="/list.csv" download="my list.csv">Save the list</a>
  <input type="file" aria-label="Photo" onchange="total.textContent = this.files[0].name">
  <button onclick="setTimeout(() => { for (let at = 0; at < 9; at++) window.open('/offer') })">Offers</button>`
/** Each press turns the page dark and light for a second, and leaves it light. */
const LIGHTS = `<button>Flicker</button><script>
  document.querySelector('button').onclick = () => {
    let frames = 60
    requestAnimationFrame(function next() {
      document.documentElement.style.background = frames % 2 ? 'black' : 'white'
      if (frames-- > 0) requestAnimationFrame(next)
    })
  }</script>`
const server = createServer(({ url }, response) => {
  // Any other unknown path gets a page that names itself, so tests can open as many distinct pages
  // as they like.
  if (url === '/list.csv') response.end('milk')
  else
    response
      .writeHead(200, { 'content-type': 'text/html' })
      .end({ '/shop': SHOP, '/lights': LIGHTS }[url ?? ''] ?? `<p>Page ${url}`)
})
/**
 * The port exists only once the server listens, so this must not be called while the module loads.
 */
const site = (path = '') => `http://127.0.0.1:${(server.address() as AddressInfo).port}/${path}`
beforeAll(async () => {
  await once(server.listen(0, '127.0.0.1'), 'listening')
  // Vitest runs the returned function after the last test.
  return () => void server.close()
})

/**
 * With `share` the browser works in a context leased from elsewhere; without it, it launches its
 * own. The project root lies one level below `folder`, which lets tests place files just outside
 * the root.
 */
function startBrowser(share?: () => Promise<BrowserLease>) {
  const folder = tempFolder()
  const root = join(folder, 'checkout')
  mkdirSync(root)
  const paths = createProjectPaths({ root, sourcePath: '', assertNotBlocked() {} })
  const deps = { folder, paths, files: createOwnFiles(root, paths), launch: launchForTests, share }
  const browser = new TaskBrowser({ ...deps, onChange: vi.fn() })
  onTestFinished(() => browser.close())
  // Only for actions that answer in JSON. Handling a dialog answers in plain text, so that test
  // calls `browser.tool` itself.
  const call = async (input: JsonObject) => JSON.parse((await browser.tool(input)) as string)
  return { browser, call, folder, root }
}

it('uses a page by the names of its controls, with its dialogs, downloads and uploads', async () => {
  const { browser, call, root } = startBrowser()
  const { pageId } = await call({ action: 'open', url: site('shop') })
  // Reads the page afresh for each control and takes the ref that follows its quoted name on the
  // same line: `"Add" [ref=e5]` gives `e5`. The result is undefined if the name is not there.
  const refOf = async (name: string) => {
    const { content } = await call({ action: 'inspect', pageId })
    return new RegExp(`"${name}".*?\\[ref=(\\w+)\\]`).exec(content)?.[1]
  }
  // The click returns although the prompt is still open, and reports the question. Until it is
  // answered, `inspect` reports the dialog as well.
  const clicked = await call({ action: 'click', pageId, ref: await refOf('Add') })
  expect(clicked).toMatchObject({ dialog: 'How many?' })
  expect(await call({ action: 'inspect', pageId })).toMatchObject({ dialog: { type: 'prompt' } })
  expect(await browser.tool({ action: 'dialog', pageId, accept: true, text: '3' })).toBe('Dialog handled.')
  expect((await call({ action: 'inspect', pageId })).content).toContain('3')

  await call({ action: 'click', pageId, ref: await refOf('Save the list') })
  // The download finishes some time after the click.
  await soon(async () => (await call({ action: 'list' })).downloads.length).toBe(1)
  const [path] = (await call({ action: 'list' })).downloads
  // The saved name has something put before it, and its space has become an underscore.
  expect([path.endsWith('-my_list.csv'), readFileSync(path, 'utf8')]).toEqual([true, 'milk'])

  // An empty file will do, as the page shows only the name.
  writeFileSync(join(root, 'cat.png'), '')
  await call({ action: 'upload', pageId, ref: await refOf('Photo'), path: 'cat.png' })
  expect((await call({ action: 'inspect', pageId })).content).toContain('cat.png')
  // This path leads out of the project root, so the upload must be refused.
  await expect(call({ action: 'upload', pageId, selector: 'input', path: '../state.json' })).rejects.toThrow(
    'allowed project files',
  )
})

it('shows a few pictures a second of a busy page, and always how it looks at last', async () => {
  const { browser, call } = startBrowser()
  const pictures: string[] = []
  const { pageId } = await call({ action: 'open', url: site('lights') })
  await browser.startScreencast({
    maxWidth: 200,
    intervalMs: 100,
    onFrame: ({ dataUrl }) => pictures.push(dataUrl.split(',')[1]!),
  })
  for (const press of [1, 2, 3]) {
    await call({ action: 'click', pageId, selector: 'button' })
    // Waits until half a second, five times the interval, passes without a new picture; only then
    // is the last one final.
    await soon.passes(async () => {
      const count = pictures.length
      await setTimeout(500)
      expect(pictures).toHaveLength(count)
    })
    // Shrunk to a single pixel, the picture gives one colour value: near 255 for a light page,
    // near 0 for a dark one. A dropped final frame could leave the last picture dark.
    const { data } = await toBitmap(Buffer.from(pictures.at(-1)!, 'base64'), { width: 1, height: 1 })
    expect(data[0], `after press ${press}`).toBeGreaterThan(200)
  }
  // One press repaints the page 61 times, counting from 60 down to 0, so three make 183 changes.
  // Fewer than 90 pictures means that many were skipped.
  expect(pictures.length).toBeLessThan(90)
})

it('shows files of the task’s own folder, and no other file by any address, link or frame', async () => {
  const { browser, call, folder, root } = startBrowser()
  const secret = pathToFileURL(join(folder, 'secret.html')).href
  writeFileSync(join(folder, 'secret.html'), 'SECRET')
  // The link itself is inside the root but its target is not, so a check of the address alone
  // would let it through.
  symlinkSync(join(folder, 'secret.html'), join(root, 'link.html'))
  writeFileSync(join(root, 'part.html'), 'My own part')
  writeFileSync(
    join(root, 'index.html'),
    `<iframe src="part.html"></iframe><iframe src="${secret}"></iframe><iframe src="link.html"></iframe>
     <a href="${secret}">Go</a><a href="${secret}" target="_blank">New window</a>`,
  )
  const refusal = 'only from your own folder'
  await expect(call({ action: 'open', url: secret })).rejects.toThrow(refusal)
  await expect(call({ action: 'open', url: `${pathToFileURL(root)}/link.html` })).rejects.toThrow(refusal)
  // The fragment must not keep an allowed file from opening, and neither must the two frames that
  // are refused.
  const url = `${pathToFileURL(root)}/index.html#top`
  const { pageId } = await call({ action: 'open', url })
  const { content } = await call({ action: 'inspect', pageId })
  expect(content).toContain('My own part')
  expect(content).not.toContain('SECRET')
  // 'New window' comes first because 'Go' may take the page away from both links. All listed pages
  // are read after each click, since the first may have added one.
  for (const name of ['New window', 'Go']) {
    await call({ action: 'click', pageId, selector: `text=${name}` })
    for (const { id } of browser.list())
      expect(JSON.stringify(await call({ action: 'inspect', pageId: id }))).not.toContain('SECRET')
  }
})

it('keeps eight pages open, and its sign-ins while it is suspended', async () => {
  const { browser, call, folder } = startBrowser()
  const first = await call({ action: 'open', url: site('0') })
  // Together with the first page this makes eight, so the next one opened is over the limit.
  for (let at = 1; at < 8; at++) await call({ action: 'open', url: site(String(at)) })
  // Uses the oldest page again, so that the order of opening and the order of last use differ.
  await call({ action: 'inspect', pageId: first.pageId })
  const ninth = await call({ action: 'open', url: site('8') })
  expect(ninth.closedPageId).toBe(browser.list()[1]!.id)
  await browser.suspend()
  expect(browser.list()).toEqual([])
  // Suspending closes the pages but leaves the profile folder, where the sign-ins are kept. Old
  // page ids are refused afterwards, while opening an address starts the browser again.
  expect(existsSync(join(folder, 'profile'))).toBe(true)
  await expect(call({ action: 'inspect', pageId: first.pageId })).rejects.toThrow('Choose an open page')
  expect(await call({ action: 'open', url: site('again') })).toMatchObject({ url: site('again') })
})

it('keeps no more than eight pages open in the browser that tasks share, and none once it has ended', async () => {
  const context = await launchForTests({ profileFolder: tempFolder() })
  onTestFinished(() => context.close())
  // A new context may already have pages of its own, so later counts are taken relative to this.
  const empty = context.pages().length
  // Releasing the lease does nothing here: the context outlives the suspension and can still be
  // counted.
  const { browser, call } = startBrowser(async () => ({ context, release() {} }))
  const { pageId } = await call({ action: 'open', url: site('shop') })
  // A click that itself waited for nine pages would take too long on a busy machine.
  const offers: unknown[] = []
  // Counts pages as they appear, including those closed right afterwards. Waiting for all nine
  // keeps the next checks from passing before the limit was put to the test.
  context.on('page', (page) => offers.push(page))
  await call({ action: 'click', pageId, selector: 'text=Offers' })
  await soon(() => offers.length).toBe(9)
  await soon(() => browser.list().length).toBe(8)
  // The surplus pages must be gone from the shared context too, not just from the task's list.
  await soon(() => context.pages().length - empty).toBe(8)

  // Not awaited yet, so that the suspension overtakes the opening. The expectation is attached at
  // once, which keeps the rejection from going unhandled.
  const late = expect(call({ action: 'open', url: site('late') })).rejects.toThrow()
  await browser.suspend()
  await late
  // Also covers the late page, which must not stay behind in the shared browser.
  await soon(() => context.pages().length).toBe(empty)
})
