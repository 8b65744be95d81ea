/*
 * Tests how Jarn reads, presses, types and opens pages in the practice Mac's browser. Each test
 * scripts the model's replies, asks in plain words, and then compares the action log, the page and
 * the list of tabs with what should have happened. The tests share one browser and run in order,
 * so tabs, baskets and written fields carry over from one to the next. Where timing matters, a
 * reply is held back by a promise while the test changes the page or plays the user.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeAll, expect, it } from 'vitest'
import type { BrowserCalls } from '../practice/mac/apps/browser/calls.ts'
import { entriesOf } from '../src/main/agent/loop/action-log/entries.ts'
import { emptyInterpretation, type WireStep, wirePlan, wireStep } from '../src/shared/loop/plan/wire-plan.ts'
import { loggedAsk } from './asks.testing.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const SHOP = 'https://larkspur-goods.com/'
const FERRY = 'https://harbour-ferries.com/'
const JOURNAL = 'https://tideline-journal.org/'
const LIBRARY = 'https://field-library.org/'
const ALLOW = 'Allow JavaScript from Apple Events'

const jarn = jarnForTests()
beforeAll(async () => {
  for (const permission of ['accessibility', 'screen', 'automation'] as const)
    await jarn.person.call('setPermission', { permission, word: 'granted' })
  await jarn.signIn()
})

const { onScreen } = jarn
const browser = () => onScreen<ReturnType<BrowserCalls['browserState']>>('practiceScreen.browserState()')
const tabs = async () => (await browser()).windows.flatMap((window) => window.tabs)
const urls = async () => (await tabs()).map(({ url }) => url)
const frontTab = async () => (await jarn.frontTab())!
const inPage = jarn.inFrontTab<string>
const basket = () => inPage(`document.querySelector('.basket')?.textContent`)
const status = () => inPage(`document.querySelector('[role=status]').textContent`)
/**
 * Remembers the log's length now, so that the returned function gives only what was added later.
 * It must be called before the ask whose lines are wanted.
 */
const logSince = () => {
  const { length } = jarn.log()
  return () => jarn.log().slice(length)
}
/** All that the hands were shown in the ask, without the pictures. */
const handsText = () =>
  JSON.stringify(jarn.model.requests('hands').at(-1)?.body.messages, (key, value) =>
    key === 'data' ? '' : value,
  )

async function visit(address: string, title: RegExp) {
  await jarn.press('Browser', '#dock')
  await jarn.untilTabHasPage()
  const { id: tab, url } = await frontTab()
  // A tab already at the address is not loaded again, so what earlier tests left in the page stays
  // there.
  if (url !== address) await onScreen(`practiceScreen.navigateTab(${JSON.stringify({ tab, address })})`)
  // The title shows that the new page has replaced the old one. Without it, the check below could
  // be met by the old page, which is complete too.
  await soon(async () => (await frontTab()).title).toMatch(title)
  await soon(() => inPage('document.readyState')).toBe('complete')
}

/**
 * Repeats until the log holds the end of the ask, and then gives the results of its steps. The ask
 * is found by its words, so a test that runs twice needs different words for each run.
 */
const stepsWhenEnded = (said: string) =>
  soon.passes(() => {
    const entries = loggedAsk(jarn.userData, said)
    expect(entriesOf(entries, 'end')).toHaveLength(1)
    return entriesOf(entries, 'step').map(({ result }) => result)
  })

async function stepsOf(said: string) {
  await jarn.ask(said)
  return stepsWhenEnded(said)
}

/** Asks, and holds back the model's first act. Resolves once the page has been read; the result releases the act. */
async function askAndHold(said: string) {
  const { promise: holdUntil, resolve: release } = Promise.withResolvers<void>()
  jarn.model.queue({ kind: 'hands', holdUntil })
  await jarn.ask(said)
  // The request to the hands carries the page as it was read. Once it has arrived, a test can
  // change the page and know that the coming act rests on the older reading.
  await soon(() => jarn.model.requests('hands')).toHaveLength(1)
  return release
}

/**
 * Chains the steps: the first gets the id open0, and the second gets open1 and waits for open0.
 * Fields of a given step override these defaults, so a look step can bring its own id, tool and
 * order.
 */
const planOf = (...steps: Partial<WireStep>[]) => ({
  json: wirePlan({
    interpretation: emptyInterpretation('do', 'result'),
    steps: steps.map((step, at) =>
      wireStep({ id: `open${at}`, tool: 'open', after: at ? [`open${at - 1}`] : [], ...step }),
    ),
  }),
})

it('reads a page at the first look, although the browser has built no elements for it yet', async () => {
  await visit(LIBRARY, /library/)
  await jarn.ask('what does Browser say?')
  await soon(jarn.island).toContain('Bird counts')
})

it('reads through accessibility while page scripts are off, and turns them on from its card', async () => {
  await visit(SHOP, /Larkspur/)
  await jarn.press('View', '.menu-titles')
  await jarn.press(ALLOW, '[role=menu]')
  // The setting must be off before the ask, or the page would still be read through scripts.
  await soon(async () => (await browser()).allowsScripts).toBe(false)

  await stepsOf('Press Add Enamel mug')
  expect(handsText()).toContain('PAGE TEXT SOURCE: Browser has')
  // The basket can be read here although scripts are off: the test's own way into the page does
  // not depend on that setting.
  await soon(basket).toBe('Basket (1)')
  await soon(jarn.island).toContain('Jarn is reading this Browser page from Accessibility')
  await jarn.press('Turn on', 'island.html')
  await soon(async () => (await browser()).allowsScripts).toBe(true)
  await soon(jarn.island).not.toContain('Scripts in Browser')
})

it('presses inside the page without moving the pointer', async () => {
  await visit(SHOP, /Larkspur/)
  // Earlier tests may have filled the basket, so its text is compared with itself and not with a
  // fixed count.
  const before = await basket()
  // A click made by a script has isTrusted false, while one from the real pointer has it true. The
  // list of clicks therefore tells both how many there were and how they were made.
  await inPage(`addEventListener('mousemove', () => (window.moved = true)),
    addEventListener('click', ({ isTrusted }) => (window.clicks = [...(window.clicks ?? []), isTrusted]))`)
  const release = await askAndHold('Press Add Reading lamp')
  // The pointer may have moved on the way to this point. Clearing the mark while the act is held
  // leaves only movement caused by the press.
  await inPage('window.moved = false')
  release()
  await stepsWhenEnded('Press Add Reading lamp')
  expect(await basket()).not.toBe(before)
  expect(await inPage('[window.moved, window.clicks]')).toEqual([false, [false]])
})

it('presses nothing when the tab loads another page between the read and the click', async () => {
  await visit(SHOP, /Larkspur/)
  const [before, log] = [await basket(), logSince()]
  const release = await askAndHold('Press Add Wool blanket')
  // The new page has the same button in the same place.
  await inPage(`location.replace('/?again')`)
  await soon(async () => (await frontTab()).url).toBe(`${SHOP}?again`)
  // Seeing the basket again shows that the new page is ready. Releasing sooner could let the press
  // fail merely because the button was not there yet.
  await soon(basket).toBe(before)
  release()
  await stepsWhenEnded('Press Add Wool blanket')
  expect(await basket()).toBe(before)
  expect(log()).toContain('tab-changed (nonce)')
})

it('names the frame that it could not read, types into a field, and asks before it pays', async () => {
  await visit(FERRY, /Ferries/)
  const steps = [{ op: 'ax_type', label: 'Passenger', text: 'Ada' }]
  jarn.model.queue({ kind: 'hands', calls: [{ name: 'act_sequence', input: { steps } }] })
  await stepsOf('Type Ada into Browser')
  expect(await inPage('document.forms[0].passenger.value')).toBe('Ada')
  expect(handsText()).toContain('PARTIAL PAGE: 1 embedded frame (https://meadow-account.net)')
  expect(handsText()).toContain('Name on the card')

  const log = logSince()
  await jarn.ask('Press Pay now')
  await soon(jarn.island).toContain('Do it')
  // The status is read before and after the yes, so a payment made while the card is still open
  // would be noticed.
  expect(await status()).toBe('')
  await jarn.press('1 Do it', 'island.html')
  await stepsWhenEnded('Press Pay now')
  expect(await status()).toBe('Paid: the morning crossing.')
  // One line for the click shows that the agreed press was not repeated.
  expect(log().match(/browser-act click ok/g)).toHaveLength(1)
})

it('types into a message box, a number field and a search box, whatever the browser calls them', async () => {
  await visit(LIBRARY, /library/)
  // The three fields differ in kind: an editable element without a value, a number input, and a
  // text area with the role of a combobox. The address stays the same, so another visit to it
  // straight afterwards would not bring the library page back.
  await inPage(`document.body.innerHTML = '<div contenteditable role="textbox" aria-label="Type a message"></div>' +
    '<label>Lamps <input type="number" value="1"></label> <textarea role="combobox" aria-label="Find"></textarea>'`)
  // The keys stand in the order of the fields in the page, because the values are compared as a
  // list below.
  const texts = { 'Type a message': 'Hello', Lamps: '3', Find: 'terns' }
  const steps = Object.entries(texts).map(([label, text]) => ({ op: 'ax_type', label, text }))
  jarn.model.queue({ kind: 'hands', calls: [{ name: 'act_sequence', input: { steps } }] })
  await stepsOf('Type this into Browser')
  // The number input has a label element and no aria-label, so the selector names input as well.
  // The editable element has no value, and its text is read instead.
  expect(
    await inPage(
      `[...document.querySelectorAll('[aria-label], input')].map((each) => each.value ?? each.innerText)`,
    ),
  ).toEqual(Object.values(texts))
})

it('does not press again when the page hangs after the click', async () => {
  await visit(FERRY, /Ferries/)
  await stepsOf('Press Check the timetable')
  // After the hang nobody can tell whether the click arrived. The model is told so, and the page's
  // own count of 1 shows that no second press followed.
  expect(handsText()).toContain('maybe-acted')
  expect(await status()).toBe('Timetable checks: 1')
})

it('opens each page of one ask in a tab of its own, and later finds a tab in the background', async () => {
  await visit(SHOP, /Larkspur/)
  jarn.model.queue(planOf({ target: JOURNAL }, { target: LIBRARY }))
  expect(await stepsOf('Show me the news and then the downloads')).toMatchObject([
    { state: 'verified' },
    { state: 'verified' },
  ])
  // This exact list holds only if the earlier tests left a single tab.
  expect(await urls()).toEqual([SHOP, JOURNAL, LIBRARY])

  jarn.model.queue(planOf({ target: SHOP }))
  // The shop's tab is now behind two others. It is brought to the front and reused, so the list of
  // tabs stays at three.
  expect(await stepsOf('Take me to where I buy things')).toMatchObject([{ state: 'verified', reused: true }])
  expect(await urls()).toEqual([SHOP, JOURNAL, LIBRARY])
  expect((await frontTab()).url).toBe(SHOP)
})

it('keeps what the user wrote in a page when it opens others of the same site', async () => {
  await visit(FERRY, /Ferries/)
  const written = 'document.forms[0].passenger.value'
  await inPage(`${written} = 'Ada Lovelace'`)
  // The id is kept because the helpers for the front tab no longer reach this one after another
  // tab opens.
  const { id: usersTab } = await frontTab()
  const { windows } = await browser()
  await onScreen(`practiceScreen.openBrowserTab({ window: ${windows[0]!.id}, address: '${JOURNAL}' })`)
  await soon(async () => (await frontTab()).url).toBe(JOURNAL)
  const before = await urls()

  // These addresses differ from the user's page only in the query. Of the three steps, the plain
  // address reuses the user's tab, and the other two add one tab each.
  const [second, third] = [`${FERRY}?second`, `${FERRY}?third`]
  jarn.model.queue(planOf({ target: second }, { target: FERRY }, { target: third }))
  expect(await stepsOf('Open the evening crossing, my booking and the morning crossing')).toMatchObject([
    { state: 'verified' },
    { state: 'verified', reused: true },
    { state: 'verified' },
  ])
  expect(await urls()).toEqual([...before, second, third])
  expect(await jarn.person.call('runInTab', { tab: usersTab, script: written })).toBe('Ada Lovelace')

  // A page that the planner has only read makes room for the next one.
  const look = { id: 'look', tool: 'look', target: 'front', after: ['open0'] }
  const { json: first } = planOf({ target: `${LIBRARY}?one` }, look)
  // 'continue' brings the planner back after the look, and its second plan opens ?two. The list
  // below has no ?one, since that tab was used again.
  jarn.model.queue({ json: { ...first, next: 'continue' } }, planOf({ target: `${LIBRARY}?two` }))
  await stepsOf('Find the count of gulls')
  expect(await urls()).toEqual([...before, second, third, `${LIBRARY}?two`])
})

it.each([false, true])('opens no page over the one in which the user writes (follow: %s)', async (follow) => {
  const said = `Find a crossing, and then the gulls (${follow})`
  // Each run has its own addresses, so the second cannot find and reuse the tabs of the first.
  const [form, next] = [`${FERRY}?${follow}`, `${JOURNAL}?${follow}`]
  const { promise: holdUntil, resolve: release } = Promise.withResolvers<void>()
  const look = { id: 'look', tool: 'look', target: 'front', after: ['open0'] }
  const { json: first } = planOf({ target: form }, look)
  // The wait for two plan requests below must count from zero in each run.
  jarn.model.reset()
  jarn.model.queue(
    { json: { ...first, next: 'continue' } },
    { ...planOf({ target: next, input: JSON.stringify({ follow }) }), holdUntil },
  )
  await jarn.ask(said)
  // The second request means that the form is open and has been looked at, while the next page is
  // still held back. The user can write in exactly this gap.
  await soon(() => jarn.model.requests('plan')).toHaveLength(2)
  const { id: tab } = await frontTab()
  const field = await jarn.inFrontTab<DOMRect>('document.forms[0].passenger.getBoundingClientRect().toJSON()')
  const page = await onScreen<DOMRect>(
    `[...document.querySelectorAll('[data-app=Browser] iframe')].find((each) => each.checkVisibility()).getBoundingClientRect().toJSON()`,
  )
  // The field's position is relative to its page, and the frame's is relative to the screen, so
  // they are added. With the frame at 100, 200 and the field at 30, 40, the click lands at 140,
  // 250, just inside the field.
  await jarn.person.call('click', { x: page.x + field.x + 10, y: page.y + field.y + 10 })
  await jarn.person.call('typeText', { text: 'Ada' })
  release()
  await stepsWhenEnded(said)
  // Unlike a page that was only read, the form keeps its tab, and the next page opens beside it.
  expect((await urls()).slice(-2)).toEqual([form, next])
  const written = 'document.forms[0].passenger.value'
  expect(await jarn.person.call('runInTab', { tab, script: written })).toBe('Ada')
})

it('searches with the engine that the browser is set to', async () => {
  const profile = join(jarn.home, 'Library/Application Support/Browser/Default')
  const url = 'https://practice-start.net/?q={searchTerms}&from={source}'
  mkdirSync(profile, { recursive: true })
  writeFileSync(
    join(profile, 'Preferences'),
    JSON.stringify({ default_search_provider_data: { template_url_data: { url } } }),
  )
  jarn.model.queue(planOf({ target: 'mugs & lamps', input: '{"search":"web"}' }))
  expect(await stepsOf('Who sells mugs and lamps')).toMatchObject([{ state: 'verified' }])
  // The words are encoded before they replace {searchTerms}; a bare & would begin a new parameter.
  // The {source} placeholder is replaced by nothing.
  expect((await frontTab()).url).toBe('https://practice-start.net/?q=mugs%20%26%20lamps&from=')
})
