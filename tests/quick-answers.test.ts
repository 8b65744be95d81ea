/*
 * Puts asks to a running app and checks which of them are settled without the planner, what
 * reaches the model or the service, and what ends up in the log. An ask goes in through
 * `jarn.ask`; its outcome is read from the island's text, from the entries that `finished`
 * collects, or from the recorded requests. The tests share one `jarn`, and the one about the log
 * reads what earlier asks have left there, so the order of the tests matters.
 */
import { readFileSync } from 'node:fs'
import { beforeAll, expect, it } from 'vitest'
import { entriesOf } from '../src/main/agent/loop/action-log/entries.ts'
import { SECRET_ASK_LINE } from '../src/renderer/character/local-asks/secret-ask.ts'
import { GEOCODING_HOST } from '../src/shared/asks/geocoding-host.ts'
import { answerWith, filesUnder, loggedAsk } from './asks.testing.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests()
beforeAll(async () => {
  for (const permission of ['accessibility', 'screen'] as const)
    await jarn.person.call('setPermission', { permission, word: 'granted' })
  await jarn.signIn()
})

const { onScreen } = jarn
/**
 * Joins the player's two data attributes into one text, such as 'paused Low Tide'.
 */
const player = () =>
  onScreen(`(({ state, name }) => state + ' ' + name)(document.querySelector('.music').dataset)`)
/**
 * `JSON.stringify` turns the argument into a literal inside the script that the page evaluates.
 */
const quick = (member: string, argument: unknown) =>
  jarn.run('index.html', `jarnQuick.${member}(${JSON.stringify(argument)})`)

/** Asks, waits for the ask's end, and returns who planned each turn and what the steps gave. */
async function finished(said: string) {
  await jarn.ask(said)
  // Until the log holds exactly one 'end' entry for this ask, the expectation throws and the
  // reading is repeated. The lanes and steps thus come from a complete ask.
  return soon.passes(() => {
    const entries = loggedAsk(jarn.userData, said)
    expect(entriesOf(entries, 'end')).toHaveLength(1)
    return {
      lanes: entriesOf(entries, 'plan').map(({ lane }) => lane),
      steps: entriesOf(entries, 'step').map(({ result }) => result),
    }
  })
}

/** Runs an ask through the planner to its end, so that whatever came before it has been sent and logged. */
async function askThePlanner(said: string): Promise<void> {
  // The answer is queued before the ask, so that it is there when the planner is called. It is the
  // same for every question, so callers check the requests and not this text.
  jarn.model.queue(answerWith('It is Lima.'))
  await jarn.ask(said)
  await jarn.untilEnded(said)
}

it('answers arithmetic without the planner', async () => {
  await jarn.ask('15 percent of 80')
  await soon(jarn.island).toContain('15% of 80 = 12')
  await askThePlanner('What is the capital of Peru?')
  // The whole list is compared, so a planner call for the arithmetic would show up as an extra
  // item.
  expect(jarn.model.requests('plan').map(({ ask }) => ask)).toEqual(['What is the capital of Peru?'])
})

it('refuses a pasted key, and neither stores it nor sends it, not even with the next ask', async () => {
  // 'sk-' and eight characters repeated four times make a text of 35 characters in the shape of a
  // key.
  const key = `sk-${'a1B2c3D4'.repeat(4)}`
  await jarn.ask(`use this key: ${key}`)
  await soon(jarn.island).toContain(SECRET_ASK_LINE)
  await soon(jarn.log).toContain('key-shaped ask from typed')
  await askThePlanner('Which city is the largest in Peru?')

  const stored = ['.log', '.json', '.jsonl'].flatMap((ending) => filesUnder(jarn.userData, ending))
  // Turning everything into JSON escapes quotes and line breaks, but neither searched text
  // contains any, so a plain search still finds them.
  const everything = JSON.stringify([
    jarn.log(),
    await jarn.service.requests(),
    jarn.model.requests(),
    stored.map((file) => readFileSync(file, 'utf8')),
  ])
  // Shows that the collected text really holds what was asked; an empty collection would pass the
  // next check too.
  expect(everything).toContain('Which city is the largest in Peru?')
  // The words around the key would show that the ask went on with the key masked.
  expect([key, 'use this key'].filter((text) => everything.includes(text))).toEqual([])
})

it('takes a pasted invitation with its passcode', async () => {
  const said = 'What is this for? Meeting ID: 892 3456 7890 Passcode: 482913'
  await askThePlanner(said)
  // `toBe` wants the ask word for word, so masking the long numbers would fail here.
  expect(jarn.model.requests('plan').at(-1)!.ask).toBe(said)
})

it('fetches a quick answer once within its lifetime, and refuses a host off the list', async () => {
  const request = { url: `https://${GEOCODING_HOST}/v1/search?name=Paris`, timeoutMs: 10_000 }
  expect(await quick('fetchJson', { ...request, ttlMs: 600_000 })).toMatchObject({
    cached: false,
    json: { search_number: 1 },
  })
  expect(await quick('fetchJson', { ...request, ttlMs: 600_000 })).toMatchObject({ cached: true })
  // Without `ttlMs` the request goes out again. Its number is 2 and not 3, which also proves that
  // the cached answer before it caused no request.
  expect(await quick('fetchJson', request)).toMatchObject({ json: { search_number: 2 } })
  expect(await quick('fetchJson', { url: 'https://larkspur-goods.com/basket.json' })).toMatchObject({
    reason: 'host-not-allowed',
  })
})

it("answers the weather with the provider's words and no browser, for the home city once it is set", async () => {
  // Opening the island's input starts the read of the location, which an ask waits for only briefly.
  await jarn.run('index.html', 'jarn.loop.prewarm()')
  await soon(jarn.service.requests).toContainEqual(
    expect.objectContaining({ path: '/functions/v1/desktop-answer', status: 200 }),
  )
  // `toMatchObject` still compares the length of arrays, so there must be exactly two turns and
  // two steps. Only the first turn has to be instant.
  expect(await finished("What's the weather?")).toMatchObject({
    lanes: ['instant', expect.any(String)],
    steps: [{ tool: 'service', state: 'verified' }, { tool: 'answer' }],
  })
  await soon(jarn.island).toContain('11 °C with light rain')

  await jarn.ask('I live in London, UK')
  await soon(jarn.island).toContain('your home city is London')
  await finished('Is it raining?')
  // The different weather, 7 °C instead of 11 °C, shows that the answer now follows the home city.
  await soon(jarn.island).toContain('7 °C and fog')
  expect(await onScreen(`document.querySelectorAll('.window[data-app=Browser]').length`)).toBe(0)
})

it("shows the card of the day below the answer that tells a stock's price, and below no other", async () => {
  // Runs of white space are folded into one space, so the card can be compared as one line.
  // Without a card the result is undefined.
  const card = () =>
    jarn.run(
      'island.html',
      `document.querySelector('[data-slot=stock-today]')?.innerText.replace(/\\s+/g, ' ')`,
    )
  await finished("What's the AAPL stock price?")
  // The numbers belong together: a fall of 1.42 to 335.58 starts from 337.00, and 1.42 / 337 is
  // 0.42%.
  await soon(card).toContain('AAPL Apple Inc $335.58 ▼ −$1.42 (−0.42%)')
  expect(await jarn.island()).toContain('$335.58')
  await askThePlanner('Who leads Apple?')
  expect(await card()).toBeUndefined()
})

// Asks nothing itself and so needs the tests above to have run.
it('logs when an ask first acted, and each call of the planner', () => {
  expect(jarn.log()).toMatch(/"ask.firstAction",.*"ms":\d+/)
  expect(jarn.log()).toMatch(/"ask.turn",.*"n":1,"edgeMs":\d+,"payloadKB":\d+,"actions":\["answer"\]/)
})

// The cases form a chain in which each one starts from the state that the one before has left.
// Asking for the name must leave that state unchanged.
it('pauses, resumes, skips and names the music without a model', async () => {
  await jarn.person.call('openApp', { name: 'Music' })
  await jarn.press('Play', '[data-app=Music]')
  await soon(() => jarn.run('index.html', 'jarn.runningApps()')).toContain('Music')
  for (const [said, out, state] of [
    ['Pause the music', 'Paused Music.', 'paused Low Tide'],
    ['Resume the music', 'Playing in Music.', 'playing Low Tide'],
    ['Next song', 'Skipped to "Paper Boats" by Mira Vale.', 'playing Paper Boats'],
    ["What's playing?", '"Paper Boats" by Mira Vale.', 'playing Paper Boats'],
  ] as const) {
    expect(await finished(said)).toMatchObject({ lanes: ['instant'], steps: [{ state: 'verified', out }] })
    expect(await player()).toBe(state)
  }
})
