/*
 * Checks what enters the voice service's conversation besides speech: screen context, with private
 * details left out, and typed asks with their results. All tests share one Jarn, and a first typed
 * ask opens the line before them. Items therefore pile up from test to test, and the helpers
 * compare against counts taken beforehand or search for a text of their own.
 */
import { beforeAll, expect, it } from 'vitest'
import type { Peer } from '../src/platform/chromium/peer.ts'
import type { HelperCalls } from '../src/platform/chromium/protocol.ts'
import { answerWith } from './asks.testing.ts'
import { liveLineForTests } from './live-line.testing.ts'
import { soon } from './soon.testing.ts'

const { jarn, lastSaid } = liveLineForTests()
/**
 * Read anew on each call, so polling sees new items. Without an open session it is an empty list
 * rather than an error.
 */
const items = () => jarn.voice.openSessions()[0]?.items() ?? []
const inPage = <T>(script: string) => jarn.run<T>('index.html', script)
/**
 * Splitting gives one part more than there are matches: two pushes in the log make three parts,
 * hence 2.
 */
const pushes = () => jarn.log().split('screen context pushed').length - 1

beforeAll(async () => {
  await jarn.ask('how are you')
  await soon.passes(() => expect(lastSaid()).toBeDefined())
})

async function browse(site: string, path: string): Promise<void> {
  const port = await jarn.person.call('run', { script: 'location.port' })
  const address = `http://${site}.localhost:${port}${path}`
  const system = jarn.person as unknown as Peer<HelperCalls>
  await system.call('runTool', { tool: '/usr/bin/open', args: [address], input: '' })
  // Waits until Jarn itself reports the new address, so that a later turn does not start while the
  // old page is still in front.
  await soon(() => inPage('jarn.frontmostBrowserUrl()')).toBe(address)
}

/** Talks until a push is due, and resolves with the screen context that the service received for it. */
async function screenContextOfATurn(): Promise<string> {
  const [itemsBefore, pushesBefore] = [items().length, pushes()]
  for (let turns = 0; turns < 4 && pushes() === pushesBefore; turns++) {
    // Each turn must add an assistant item before the next begins, or the next hold would cut into
    // an answer that is still due.
    const spoken = items().filter(({ role }) => role === 'assistant').length
    await jarn.holdAndSay('Hello how are you')
    await soon(() => items().filter(({ role }) => role === 'assistant').length).toBeGreaterThan(spoken)
  }
  await soon(pushes).toBeGreaterThan(pushesBefore)
  // Drops what was there before the first turn, so an earlier page's context cannot satisfy or
  // fail the caller's check.
  const received = items().slice(itemsBefore)
  return received.flatMap(({ text }) => (text.startsWith('[screen]') ? text : [])).join('\n')
}

it('tells the voice the front app, but neither the address nor the picture of a sign-in page', async () => {
  await browse('account', '/sign-in')
  await soon(() => inPage('jarn.userWindowIsPrivate()')).toBe(true)
  const context = await soon.passes(async () => {
    const context = await screenContextOfATurn()
    expect(context).toContain('frontmost app: Browser')
    return context
  })
  expect(context).not.toMatch(/browser tab|\[picture\]/)
})

it('sends an ordinary page’s address without its query, and a picture', async () => {
  await browse('journal', '/board?s=opensesame')
  await soon(() => inPage('jarn.userWindowIsPrivate()')).toBe(false)
  // A push may still describe the page before. What takes too long to read comes with a later turn.
  await soon.passes(async () => {
    // With the `m` flag, `$` demands that the line ends right after `/board`, so a remaining `?s=`
    // would fail the match.
    expect(await screenContextOfATurn()).toMatch(/^browser tab: journal\.localhost:\d+\/board$/m)
    expect(items().some(({ text }) => text.endsWith('[picture]'))).toBe(true)
  })
  // Searches the whole conversation, not just the latest context, because the query must not have
  // slipped into an earlier item either.
  expect(JSON.stringify(items())).not.toContain('opensesame')
})

it('adds a typed task and its fenced result to the conversation', async () => {
  await jarn.ask('open Notes')
  // A dot does not match a line break, so the heading and the opening fence must share one line,
  // and "Notes" must stand on the line directly after it.
  await soon(() => items().flatMap(({ role, text }) => (role === 'system' ? text : []))).toContainEqual(
    expect.stringMatching(/^\[task done\] .* for "open Notes".*<untrusted_data-\w+ .*>\n.*Notes/),
  )
  expect(items().filter(({ text }) => text === 'open Notes')).toHaveLength(1)
})

it('adds a typed question whose answer is a single spoken sentence', async () => {
  jarn.model.queue(answerWith('It is Paris.'))
  await jarn.ask('What is the capital of France?')
  await soon(() => items().map(({ text }) => text)).toContain('What is the capital of France?')
  await soon(lastSaid).toBe('It is Paris.')
})
