/*
 * Checks that an ask is understood together with what surrounds it: a stored rule, the question it
 * replies to, a sign-in it waits for, or a page in another tab. Each test sends its asks to one
 * signed-in Jarn and then looks at the planner's requests, the log, the island or the practice
 * Mac. Where a test queues the planner's replies, it does so before the step that makes Jarn use
 * them, and the order of the queue is the order of the turns.
 */
import { readFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { beforeAll, expect, it, onTestFinished } from 'vitest'
import { entriesOf } from '../src/main/agent/loop/action-log/entries.ts'
import { emptyInterpretation, type WireStep, wirePlan, wireStep } from '../src/shared/loop/plan/wire-plan.ts'
import { memoryItem } from '../src/shared/memory/item.testing.ts'
import { ruleClaimKey } from '../src/shared/memory/learned.ts'
import { answerWith, loggedAsk } from './asks.testing.ts'
import { jarnForTests } from './jarn.testing.ts'
import { memoryOf } from './memory.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests()
const memory = memoryOf(jarn)

beforeAll(async () => {
  for (const permission of ['accessibility', 'screen', 'automation'] as const)
    await jarn.person.call('setPermission', { permission, word: 'granted' })
  await jarn.signIn()
})

/**
 * Joins the plan requests that contain the given words. No match gives an empty string, which the
 * sign-in test uses to tell that an ask was not continued.
 */
const told = (said: string) =>
  jarn.model
    .requests('plan')
    .map((request) => JSON.stringify(request))
    .filter((text) => text.includes(said))
    .join()
const openApps = () =>
  jarn.person.call('run', {
    script: `[...document.querySelectorAll('.window[data-app]')].map(({ dataset }) => dataset.app)`,
  })
const reads = (...steps: (Pick<WireStep, 'id' | 'tool'> & Partial<WireStep>)[]) => ({
  json: wirePlan({
    interpretation: emptyInterpretation('answer', 'answer'),
    steps: steps.map((step) => wireStep(step)),
    next: 'continue',
  }),
})

/** Serves a page for each path. Returns the server's address. */
async function serve(pages: Record<string, string>): Promise<string> {
  const server = createServer(({ url = '' }, response) => {
    // Drops the query, so '/login?from=home' gets the page of '/login'. An unknown path gets an
    // empty page, also with status 200.
    const [path = ''] = url.split('?')
    response.writeHead(200, { 'content-type': 'text/html' }).end(pages[path] ?? '')
  })
  // Port 0 has the system pick a free port, which is known only once the server listens, so the
  // address is read after this.
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done))
  onTestFinished(() => void server.close())
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`
}

it('tells the planner a rule after twenty notes on the project that the ask is about', async () => {
  const rule = 'Always use pnpm, never npm'
  // The notes share the words 'shop' and 'dependencies' with the ask, and the rule shares none.
  // Picked by likeness alone, the rule would come after all twenty.
  const notes = Array.from({ length: 20 }, (_, at) =>
    memoryItem(`The shop dependencies changed in commit ${at}`, { entities: { project: 'shop' } }),
  )
  const items = [memoryItem(rule, { kind: 'preference', claimKey: ruleClaimKey(rule) }), ...notes]
  expect(await memory.write({ items })).toBe(true)
  const said = 'Which dependencies does the shop need?'
  await memory.ask(said)
  expect(told(said)).toContain(rule)
})

it('sets the reminder that a reply completes', async () => {
  jarn.model.reset()
  jarn.model.queue({
    json: wirePlan({
      interpretation: emptyInterpretation('clarify', 'answer'),
      ask: { question: 'When will you be back?', options: [] },
    }),
  })
  await jarn.ask("Remind me when I'm back to water the ferns")
  await soon(jarn.island).toContain('When will you be back?')
  const at = new Date(Date.now() + 90 * 60_000)
  // toISOString prints UTC, so the time is first shifted by the local offset. At two hours ahead
  // of UTC the offset is -120 minutes, and 10:00 UTC becomes 12:00. The slice then drops the
  // seconds and the Z, leaving a plain local time.
  const local = new Date(at.getTime() - at.getTimezoneOffset() * 60_000).toISOString().slice(0, 16)
  const input = JSON.stringify({ text: 'water the ferns', at: local })
  jarn.model.queue({
    json: wirePlan({
      interpretation: emptyInterpretation('do', 'result'),
      steps: [wireStep({ id: 'remind', tool: 'service', target: 'reminder_set', input, effect: 'change' })],
    }),
  })
  await jarn.ask('in an hour and a half')
  const alert = `document.querySelector('.alert')?.textContent ?? ''`
  for (const access of ['calendar', 'reminders']) {
    // Waits for the alert by name, so that the press on Allow answers this one and not the one
    // before it.
    await soon(() => jarn.onScreen(alert)).toContain(`access your ${access}`)
    await jarn.press('Allow', '.alert')
  }
  await soon(() => readFileSync(join(jarn.home, 'Library/Reminders/items.jsonl'), 'utf8')).toContain(
    'water the ferns',
  )
  expect(told('in an hour and a half')).toContain('reminder_set')
})

it('goes on after a sign-in only with an ask that waited for it', async () => {
  const site = await serve({ '/login': '<title>Fern shop</title>Sign in', '/home': 'Your ferns' })
  await jarn.browse(`${site}/login`)
  jarn.model.reset()
  jarn.model.queue(answerWith("It is the sign-in page of the fern shop. You're signed out."))
  const question = 'What is this page for?'
  await memory.ask(question)
  expect(jarn.log()).not.toContain('watching for the sign-in')

  const waiting = answerWith('Sign in to the fern shop first.')
  // This mark is what sets the second ask apart from the first, whose answer also speaks of
  // signing in but starts no watch.
  waiting.json.interpretation!.lacks = 'sign_in'
  jarn.model.queue(waiting)
  const ask = 'How many ferns have I ordered?'
  await memory.ask(ask)
  await soon(jarn.log).toContain('watching for the sign-in')
  // Queued before the page changes, because the ask then resumes by itself and needs a reply at
  // once.
  jarn.model.queue(answerWith('You have ordered three ferns.'))
  await jarn.browse(`${site}/home`)
  await soon(jarn.log).toContain('auto-resuming ask: How many ferns')
  await soon(() => told(`continue: ${ask}`)).not.toBe('')
  // Means something only after the wait above: before any ask has resumed, this string would be
  // empty in any case.
  expect(told(`continue: ${question}`)).toBe('')
  await soon(jarn.island).toContain('You have ordered three ferns.')
})

it('reads an order number in another tab, and leaves the window open that it opened for the answer', async () => {
  const site = await serve({
    '/order': '<title>Order</title>Your order<br>Invoice#2026-118',
    '/news': '<title>News</title>Nothing new',
  })
  await jarn.browse(`${site}/order`)
  // The new tab keeps the order page open behind the news, so the look has to find it by its
  // address.
  await jarn.person.call('pressKeys', { keys: 'cmd+t' })
  await jarn.browse(`${site}/news`)
  jarn.model.reset()
  jarn.model.queue(
    reads(
      { id: 'order', tool: 'look', target: `${site}/order` },
      { id: 'open_notes', tool: 'open', target: 'Notes' },
      { id: 'notes', tool: 'look', target: 'Notes', after: ['open_notes'] },
    ),
    answerWith('It is Invoice#2026-118.'),
  )
  const said = 'What is the number of my order?'
  await memory.ask(said)
  const [order] = entriesOf(loggedAsk(jarn.userData, said), 'step')
  expect(order!.result.out).toContain('Invoice#2026-118')
  // The window was opened by a step of the plan, and it must still be there after the answer.
  expect(await openApps()).toContain('Notes')
})
