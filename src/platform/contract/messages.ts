/*
 * Checks what passes between the main process and pages: calls with a reply, one-way messages, and
 * what becomes of both when pages reload, close or have no bridge. Scripts run in a page speak
 * through its `contract` object, and the main side answers through `messages`. Values are compared
 * as the text that `shape` makes of them, since that works alike on both sides. The channels
 * outlive a check's windows, so each check takes its handlers away at its end.
 */
import { deepEqual, equal, notEqual, rejects, throws } from 'node:assert/strict'
import type { MessageEvent } from '../messages.ts'
import type { Page } from '../pages.ts'
import { type Check, event, until } from './check.ts'
import { shape } from './shape.ts'

/** The values that a message can carry, as a script and as both sides must receive them. */
const SCRIPT = `undefined, { a: undefined, b: [null, undefined] }, new Date(5), new Uint8Array([0, 255]), 'é😀'`
/**
 * The arguments arrive as an array, hence the outer brackets. JSON would drop the field `a` and
 * turn the undefined in `b` into null; here both must survive, so the text keeps `a:undefined` and
 * `[null,undefined]` apart.
 */
const SHAPE = '[undefined,{a:undefined,b:[null,undefined]},Date(5),Uint8Array(0,255),"é😀"]'

export const messageChecks: Check[] = [
  {
    name: 'a call carries undefined, dates and bytes there and back',
    async run({ platform: { messages }, open }) {
      const { page } = await open()
      let arrived = ''
      let sender: Page | undefined
      messages.handle('echo', async (event, ...args) => {
        sender = event.sender
        arrived = shape(args)
        return args
      })
      // The reply is formatted inside the page, so the comparison sees what the page received and
      // doesn't depend on what `run` can bring back.
      equal(await page.run(`contract.invoke('echo', ${SCRIPT}).then(shape)`), SHAPE)
      equal(arrived, SHAPE)
      equal(sender, page)
      messages.removeHandler('echo')
    },
  },
  {
    name: 'a call fails with the words of its handler, and without a handler',
    async run({ platform: { messages }, open }) {
      const { page } = await open()
      // Gives the error's message, or 'no failure' when the call succeeds, so that a wrong success
      // shows up as a wrong text.
      const failure = (channel: string) =>
        page.run(`contract.invoke('${channel}').then(() => 'no failure', (error) => error.message)`)
      messages.handle('fails', () => {
        throw new TypeError('no, “é”')
      })
      messages.handle('fails later', async () => Promise.reject(new Error('later')))
      // A channel has one handler at a time. The second is refused and the first stays, as the
      // next call shows by getting the first one's words.
      throws(() => messages.handle('fails', () => 'another answer'))
      // Compared whole: a prefix before the handler's words, such as Electron's own `invoke` adds,
      // would fail here.
      equal(await failure('fails'), 'no, “é”')
      equal(await failure('fails later'), 'later')
      messages.removeHandler('fails')
      messages.removeHandler('fails later')
      // Only that the call fails counts once the handler is gone; the words are left to the host.
      notEqual(await failure('fails'), 'no failure')
    },
  },
  {
    name: 'one-way messages arrive in the order sent, in both directions',
    async run({ platform: { messages }, open }) {
      const { page } = await open()
      const arrived: unknown[][] = []
      messages.on('note', (_event, ...args) => arrived.push(args))
      await page.run(`for (let i = 0; i < 50; i++) contract.send('note', i, ${SCRIPT})`)
      // One-way messages have no reply to wait for, and the script may end before the last of them
      // arrives.
      await until('50 messages reach the main process', () => arrived.length === 50)
      deepEqual(
        arrived.map(([first]) => first),
        Array.from({ length: 50 }, (_, i) => i),
      )
      // The first argument is the counter, so what follows it must be the script's values.
      equal(shape(arrived[0]?.slice(1)), SHAPE)

      await page.run(`contract.listen('news')`)
      // Sends back the very values that came from the page, so by the end they have made the trip
      // in both directions.
      for (let i = 0; i < 50; i++) page.send('news', i, ...(arrived[i]?.slice(1) ?? []))
      await until('50 messages reach the page', () => page.run('contract.heard().length === 50'))
      equal(await page.run('shape(contract.heard().map(([first]) => first))'), shape([...Array(50).keys()]))
      equal(await page.run('shape(contract.heard()[0].slice(1))'), SHAPE)

      await page.run('contract.stop()')
      page.send('news', 'unheard')
      // The call serves as a fence: its reply comes after the messages sent before it. If
      // 'unheard' were still delivered, it would be counted by then, so a count of 50 means that
      // it was dropped and isn't merely late.
      messages.handle('later', () => {})
      await page.run(`contract.invoke('later')`)
      equal(await page.run('contract.heard().length'), 50)
      messages.removeHandler('later')
    },
  },
  {
    name: 'a call returns or fails after all messages that were sent before its reply',
    async run({ platform: { messages }, open }) {
      const { page } = await open()
      await page.run(`contract.listen('news')`)
      for (const outcome of ['returns', 'fails']) {
        messages.handle(outcome, ({ sender }) => {
          // The messages leave before the handler returns or throws, so the reply, good or bad,
          // must not overtake them.
          for (let i = 0; i < 50; i++) sender.send('news', i)
          if (outcome === 'fails') throw new Error(outcome)
        })
      }
      // Counts in the same moment as the reply arrives. Polling for the count would hide messages
      // that come late.
      const heardAfter = (channel: string) =>
        page.run(`contract.invoke('${channel}').catch(() => {}).then(() => contract.heard().length)`)
      equal(await heardAfter('returns'), 50)
      // The page goes on listening and keeps what it heard, so 50 from the first call and 50 from
      // the second make 100.
      equal(await heardAfter('fails'), 100)
      for (const channel of ['returns', 'fails']) messages.removeHandler(channel)
    },
  },
  {
    name: 'two windows are told apart',
    async run({ platform: { messages }, open }) {
      // Spaces, quotes and accents are easily damaged on the way to a new process, so they must
      // come back unchanged.
      const first = await open({ page: { name: 'one', bootArguments: ['--one', 'a "b" c', '', 'é'] } })
      const second = await open({ page: { name: 'two', bootArguments: ['--two'] } })
      deepEqual(await first.page.run('contract.bootArguments'), ['--one', 'a "b" c', '', 'é'])
      deepEqual(await second.page.run('contract.bootArguments'), ['--two'])

      const senders: MessageEvent[] = []
      messages.on('who', (event) => senders.push(event))
      // The window opened last speaks first, so a host that assigned senders by the order of
      // opening would be found out.
      await second.page.run(`contract.send('who')`)
      await until('the second window speaks', () => senders.length === 1)
      await first.page.run(`contract.send('who')`)
      await until('the first window speaks', () => senders.length === 2)
      deepEqual(
        senders.map(({ sender: { id, name }, isMainFrame }) => [id, name, isMainFrame]),
        [
          [second.page.id, 'two', true],
          [first.page.id, 'one', true],
        ],
      )

      for (const { page } of [first, second]) await page.run(`contract.listen('news')`)
      // Each window gets its own number. A message sent to all windows would show as a second
      // entry in one of the lists.
      first.page.send('news', 1)
      second.page.send('news', 2)
      await until('the second window hears', () => second.page.run('contract.heard().length'))
      deepEqual(await first.page.run('contract.heard()'), [[1]])
      deepEqual(await second.page.run('contract.heard()'), [[2]])
    },
  },
  {
    name: 'a page may reload or go while its calls are open',
    async run({ platform: { messages }, open }) {
      const window = await open()
      const { page } = window
      let asked = 0
      let answer = () => {}
      // Stays open until `answer` is called, so that both calls of 'slow' are still waiting when
      // their page goes.
      const answered = new Promise<void>((resolve) => {
        answer = resolve
      })
      messages.handle('slow', () => {
        asked++
        return answered
      })
      messages.handle('quick', () => 'here')

      // `void` keeps the promise out of the script's result; otherwise `run` would wait for a
      // reply that isn't due yet.
      await page.run(`void contract.invoke('slow')`)
      await until('the first call arrives', () => asked === 1)
      // Listens before the reload begins, so that the event can't be missed.
      const loaded = event('loaded after a reload', (listener) => page.on('loaded', listener))
      page.reload()
      await loaded
      equal(await page.run(`contract.invoke('quick')`), 'here')

      await page.run(`void contract.invoke('slow')`)
      await until('the second call arrives', () => asked === 2)
      const destroyed = event('the page is destroyed', (listener) => page.on('destroyed', listener))
      window.destroy()
      await destroyed
      equal(page.isDestroyed(), true)
      equal(page.canReceive(), false)
      // Now both calls are answered, though the first one's document and the second one's page are
      // gone. An error from this that nobody handles would be collected by `runContract` and fail
      // this check.
      answer()

      const other = await open()
      // A page opened afterwards still gets its answers, so the orphaned replies haven't upset the
      // main process.
      equal(await other.page.run(`contract.invoke('quick')`), 'here')
      messages.removeHandler('slow')
      messages.removeHandler('quick')
    },
  },
  {
    name: "a page's scripts can't change their bridge, and outside pages have none",
    async run({ platform: { windows }, open }) {
      const { page } = await open()
      // Whether an assignment throws or is silently ignored doesn't matter; what counts is that
      // `invoke` is still a function afterwards.
      await page.run(
        `try { contract = 1 } catch {} try { contract.invoke = 1 } catch {} delete window.contract`,
      )
      equal(await page.run('typeof contract.invoke'), 'function')
      // The same document as before, only without the bridge, so the difference can't come from
      // the page itself.
      const outside = await open({ page: { bootArguments: [], bridge: false } })
      equal(await outside.page.run('typeof contract'), 'undefined')
      equal(outside.page.address(), windows.pageAddress('page.html'))
      await rejects(outside.load(windows.pageAddress('missing.html')))
    },
  },
]
