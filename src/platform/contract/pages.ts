/*
 * Checks what a page may do and what the application learns of it: where it goes, what it loads
 * and fetches, which permissions and windows it gets, and how its crash and its console are told.
 * Listeners are attached before the step that sets off their event, and counts that grow over time
 * are polled with `until`. The checks that need a web server start their own on this machine and
 * close it even when they fail.
 */
import { deepEqual, equal, match, rejects } from 'node:assert/strict'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { basename } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { ConsoleMessage, ProcessGone } from '../pages.ts'
import { type Check, event, until } from './check.ts'

export const pageChecks: Check[] = [
  {
    name: 'a page goes only where its judge lets it',
    async run({ platform: { windows }, open }) {
      const [page, other] = ['page.html', 'other.html'].map((file) => windows.pageAddress(file))
      const window = await open()
      const judged: string[] = []
      let allowed = false
      window.page.judgeNavigation((address, kind) => {
        judged.push(`${kind} ${address}`)
        return allowed
      })
      // A move within the document isn't put to the judge: the list at the end has no entry for
      // it.
      await window.page.run(`location.hash = 'part'`)
      // The timer lets the script finish first. A move started directly could take the document
      // away before `run` has its result.
      await window.page.run(`void setTimeout(() => { location.href = 'other.html' })`)
      await until('the move is judged', () => judged.length === 1)
      equal(await window.page.run('document.title'), 'Contract')
      // The refused move leaves the page where it was, with the fragment from before.
      equal(window.page.address(), `${page}#part`)

      allowed = true
      const loaded = event('the other page loads', (listener) => window.page.on('loaded', listener))
      await window.page.run(`void setTimeout(() => { location.href = 'other.html' })`)
      await loaded
      equal(window.page.address(), other)
      // One entry for the refused move and one for the allowed move. The judge is asked anew each
      // time, and no answer is remembered.
      deepEqual(judged, [`navigation ${other}`, `navigation ${other}`])
    },
  },
  {
    name: 'a load that fails or is overtaken says so',
    async run({ platform: { windows }, open }) {
      const window = await open()
      await rejects(window.load(windows.pageAddress('missing.html')), { code: 'ERR_FILE_NOT_FOUND' })
      // Not awaited yet, because it has to be under way when the next load overtakes it. Passing
      // it to `rejects` at once means that its failure is handled whenever it comes.
      const overtaken = rejects(window.load(windows.pageAddress('page.html')), { code: 'ERR_ABORTED' })
      await window.load(windows.pageAddress('other.html'))
      await overtaken
      equal(await window.page.run('document.title'), 'Other')
    },
  },
  {
    name: "a page can't read the files of this computer",
    async run({ open }) {
      const { page } = await open()
      const address = page.address()
      const file = import.meta.filename
      // With plain slashes, the page would resolve `..` itself before asking. Written as %2f, as
      // in `..%2fmain%2fchunks%2f` and the file's name, the path reaches whatever serves the
      // pages, which has to refuse it.
      const outside = `../main/chunks/${basename(file)}`.replaceAll('/', '%2f')
      for (const path of [pathToFileURL(file).href, outside]) {
        // A fetch that fails gives 'refused' and one that is answered gives its status, so either
        // a refusal or a 404 passes, while a 200 doesn't.
        const read = `fetch(${JSON.stringify(path)}).then(({ status }) => status, () => 'refused')`
        match(String(await page.run(read)), /refused|404/, path)
      }
      // A refused move to a file sets off no load, so the message in the console is the sign to
      // wait for.
      const refused = event<[ConsoleMessage]>('the move is refused', (listener) =>
        page.on('console', listener),
      )
      await page.run(`location.href = ${JSON.stringify(pathToFileURL(file).href)}`)
      match((await refused)[0].message, /Not allowed to load local resource/)
      equal(page.address(), address)
    },
  },
  {
    name: 'a change of the fragment is told, a new document is not',
    async run({ platform: { windows }, open }) {
      const window = await open()
      const page = windows.pageAddress('page.html')
      const told: string[] = []
      window.page.on('moved-within', (address) => told.push(address))
      await window.page.run(`location.hash = 'one'`)
      await until('the change is told', () => told.length === 1)
      // Leads to a new document, which must add nothing to the list.
      await window.load(windows.pageAddress('other.html'))
      deepEqual(told, [`${page}#one`])
    },
  },
  {
    name: 'fetch sends a body and no cookies, returns a redirect on request, and rejects when nobody listens',
    async run({ platform: { network } }) {
      const server = createServer((request, response) => {
        // Each answer sets a cookie, so the later request to /cookies would carry `a=1` if `fetch`
        // kept cookies. That path sends back the cookie header it got, and the check expects an
        // empty body.
        response.setHeader('set-cookie', 'a=1')
        if (request.url === '/moved') response.writeHead(302, { location: '/echo' }).end()
        else if (request.url === '/cookies') response.end(request.headers.cookie)
        else request.pipe(response)
      })
      // Port 0 lets the system choose a free port, which `address()` then tells.
      await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
      const site = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
      try {
        equal(await (await network.fetch(`${site}/echo`, { method: 'POST', body: 'hello' })).text(), 'hello')
        equal(await (await network.fetch(`${site}/cookies`)).text(), '')
        // With 'manual' the 302 itself comes back with its location readable, instead of the
        // answer of /echo.
        equal((await network.fetch(`${site}/moved`, { redirect: 'manual' })).headers.get('location'), '/echo')
      } finally {
        server.close()
        // `close` only stops new connections; those kept alive for reuse would otherwise stay
        // open.
        server.closeAllConnections()
      }
      // The server is closed by now, so its port refuses the connection.
      equal(await network.fetch(site).catch(String), 'TypeError: fetch failed')
    },
  },
  {
    name: 'a redirect is judged too, and requests get the headers meant for their address',
    async run({ platform: { network }, open }) {
      const asked: string[] = []
      const server = createServer((request, response) => {
        // Notes both headers for each request, with a missing one as 'undefined', so that a header
        // sent to the wrong address shows as well as one left out.
        asked.push(`${request.url} ${request.headers['x-a']} ${request.headers['x-b']}`)
        if (request.url === '/a/leads-away') response.writeHead(302, { location: '/elsewhere' }).end()
        else response.writeHead(200, { 'content-type': 'text/html' }).end('<title>Start</title>')
      })
      await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
      try {
        const site = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
        network.changeRequestHeaders(`${site}/a/`, (headers) => ({ ...headers, 'x-a': '1' }))
        network.changeRequestHeaders(`${site}/b/`, (headers) => ({ ...headers, 'x-b': '2' }))
        const window = await open({ page: { bootArguments: [], bridge: false }, address: `${site}/b/` })
        const judged: string[] = []
        // Lets the move itself through and stops only the redirect that answers it.
        window.page.judgeNavigation((address, kind) => {
          judged.push(`${kind} ${address.slice(site.length)}`)
          return kind === 'navigation'
        })
        await window.page.run(`void setTimeout(() => { location.href = '/a/leads-away' })`)
        await until('the redirect is judged', () => judged.length === 2)
        deepEqual(judged, ['navigation /a/leads-away', 'redirect /elsewhere'])
        equal(window.page.address(), `${site}/b/`)
        // The browser asks for an icon on its own account, so those requests are left out.
        const pages = asked.filter((line) => !line.startsWith('/favicon'))
        // /b/ got only `x-b` and /a/leads-away only `x-a`. /elsewhere is absent: the redirect was
        // refused before any request went there.
        deepEqual(pages, ['/b/ undefined 2', '/a/leads-away 1 undefined'])
      } finally {
        server.close()
        server.closeAllConnections()
      }
    },
  },
  {
    name: 'a page listens only when it may',
    async run({ platform: { permissions }, open }) {
      const { page } = await open()
      const asked: unknown[] = []
      // The first function answers through a callback and records who asked for what; the second
      // gives its refusal directly.
      permissions.decide(
        (from, permission, answer) => {
          asked.push(from, permission)
          answer(false)
        },
        () => false,
      )
      // The refusal is turned into its name inside the page, so `run` succeeds and returns plain
      // text.
      const outcome = await page.run(
        `navigator.mediaDevices.getUserMedia({ audio: true }).then(() => 'listens', ({ name }) => name)`,
      )
      equal(outcome, 'NotAllowedError')
      deepEqual(asked, [page, 'media'])
    },
  },
  {
    name: 'a page opens no window of its own',
    async run({ platform: { windows }, open }) {
      const { page } = await open()
      const before = windows.all().length
      const refused: string[] = []
      page.onRefused((what, address) => refused.push(`${what} ${address}`))
      // Compared inside the page, so that only a boolean has to come back, even if a window did
      // open.
      equal(await page.run(`window.open('https://example.com/script') === null`), true)
      // The second way to a new window: a link with the target `_blank`, clicked by script. The
      // braces keep `link` out of the page's global names.
      await page.run(`{
        const link = document.createElement('a')
        link.href = 'https://example.com/link'
        link.target = '_blank'
        document.body.append(link)
        link.click()
      }`)
      await until('both are refused', () => refused.length === 2)
      deepEqual(refused, ['window https://example.com/script', 'window https://example.com/link'])
      // Compared with the count from before, since other windows may be open.
      equal(windows.all().length, before)
    },
  },
  {
    name: 'a page whose process ended is reported and comes back with a reload',
    async run({ platform: { application, messages, windows }, open, crash }) {
      const window = await open()
      // A second page, on another document, shows that the crash stays with the page that had it.
      const neighbour = await open({ address: windows.pageAddress('other.html') })
      const { page } = window
      const told = event<[ProcessGone]>('the page tells', (listener) => page.on('process-gone', listener))
      const toldToAll = event('the application tells', (listener) =>
        application.on('page-process-gone', listener),
      )
      // The script that crashes the page may never return its result. Its failure is expected, and
      // left unhandled it would count against this check in `runContract`.
      crash(page).catch(() => {})
      const [details] = await told
      equal(typeof details.exitCode, 'number')
      // The application tells the same details as the page did, together with the page they belong
      // to.
      deepEqual(await toldToAll, [page, details])
      equal(page.canReceive(), false)
      // Only the page's process has ended. The window stays, which is what makes the reload
      // possible.
      equal(window.isDestroyed(), false)
      equal(await neighbour.page.run('document.title'), 'Other')

      const loaded = event('loaded again', (listener) => page.on('loaded', listener))
      page.reload()
      await loaded
      equal(page.canReceive(), true)
      messages.handle('alive', () => 'yes')
      // A call with an answer shows that the bridge was set up again in the new process, not just
      // that the document loaded.
      equal(await page.run(`contract.invoke('alive')`), 'yes')
      messages.removeHandler('alive')
    },
  },
  {
    name: "a script's failure fails its run",
    async run({ open }) {
      const { page } = await open()
      // `run` waits for a promise and gives what it resolves to.
      equal(await page.run(`new Promise((resolve) => setTimeout(resolve, 5, 'later'))`), 'later')
      await rejects(page.run(`Promise.reject(new Error('no'))`))
      // Fails at once, without a promise, and must reject the run all the same.
      await rejects(page.run(`nothingHasThisName`))
    },
  },
  {
    name: 'what a page writes to its console is told',
    async run({ open }) {
      const { page } = await open()
      const told: string[] = []
      page.on('console', ({ level, message }) => told.push(`${level}: ${message}`))
      await page.run(`console.log('one'), console.warn('two'), console.error('three')`)
      // Thrown from a timer, after the script has ended, so it can't fail the run and shows up
      // only in the console.
      await page.run(`void setTimeout(() => { throw new Error('four') })`)
      await until('four messages', () => told.length === 4)
      deepEqual(told.slice(0, 3), ['info: one', 'warning: two', 'error: three'])
      // The host may put its own words around an uncaught error, so only the level and the text
      // within are compared.
      match(told[3]!, /^error: .*four/)
    },
  },
]
