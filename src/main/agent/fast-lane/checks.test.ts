/*
 * Checks the rules by which the fast lane takes, refuses or trims an ask, using made-up situations
 * and, for the port probe, a real local server. `desktop()` builds the situations, and tests
 * override the parts that their rule depends on. Several expectations rest on its defaults, such
 * as Safari in front and a GitHub tab with the id "t2", so a change to those defaults can break
 * tests here.
 */
import { once } from 'node:events'
import { type AddressInfo, createServer } from 'node:net'
import { expect, it } from 'vitest'
import { wirePlan, wireStep } from '../../../shared/loop/plan/wire-plan.ts'
import { desktop } from '../situation/desktop.testing.ts'
import { nativeAppForUrl, openBesideSources, reuseOpenTarget } from '../targets/addresses.ts'
import { fastCardEligible } from './asks/quick-card.ts'
import { savedFactsMatter } from './asks/saved-facts.ts'
import { screenActEligible } from './asks/screen-act.ts'
import { laneOptions } from './judge/options.ts'
import { dispatchAskClass, safeJudgeThrownDetail } from './judge/verdicts.ts'
import { fastPlanRefusal } from './plans.ts'
import { probePort } from './probe-port.ts'
import { fastSituation, firstSituation } from './situations.ts'

/**
 * Stands for a finished ask that produced a link. A thread that holds it is not empty, which
 * switches on the stricter rules for follow-ups.
 */
const earlier = {
  ask_id: 'a',
  at: '',
  said: 'news',
  status: 'done',
  steps: [],
  outputs: [{ id: 'a-1', kind: 'url', title: '', chars: 1 }],
}

// The last two rows must find nothing: Firefox is in the list but is not the app for its own site,
// and a local server is not Slack although its host begins with that word.
it.each([
  ['https://acme.slack.com/x', 'Slack.app'],
  ['https://www.notion.co.uk', 'Notion Desktop'],
  ['https://drive.google.com', 'Google Drive'],
  ['https://www.firefox.com', undefined],
  ['http://slack.localhost:3000', undefined],
])('finds the app for %s: %s', (url, app) => {
  expect(nativeAppForUrl(url, ['Firefox', 'Slack.app', 'Notion Desktop', 'Google Drive'])).toBe(app)
})

// An id such as "t2" means that the open tab is reused, and an address means that the page is
// opened anew.
it('reuses a tab only for a plain address in the same browser', () => {
  const reuse = (target: string, options = {}) => reuseOpenTarget(target, desktop(), options)
  expect(reuse('https://github.com/issues')).toBe('t2')
  expect(reuse('https://github.com/issues?q=bug')).toContain('?q=bug')
  expect(reuse('https://github.com/issues', { app: 'Firefox' })).toContain('github.com')
})

it('doubts only an unknown site after an answer that cited sources', () => {
  const situation = desktop('', { thread: [earlier] })
  // The second and third cases each change one condition of the first: the site, then the earlier
  // answer.
  const doubts = [
    openBesideSources('https://new.test', situation),
    openBesideSources('https://github.com/x', situation),
    openBesideSources('https://new.test', desktop()),
  ]
  expect(doubts).toEqual([true, false, false])
})

// "Notes" is a generic word but also a common app, so it still counts as naming an app other than
// Safari.
it.each([
  ['click Save', true],
  ['click Save in Safari', true],
  ['click Save in Notes', false],
  ['click Save in Excel', false],
  ['close this window', false],
])('lets %j act on Safari directly: %s', (ask, expected) => {
  expect(screenActEligible(ask, desktop())).toBe(expected)
})

// Each refusal has its own cause: "it" points back, "and" continues, and the capital in "Ada"
// marks a proper name. "what is lantern" passes the wording rules, so its refusal comes from a
// match in `desktop()`.
it.each([
  ['12 * 7 =', true],
  ['what is a quorum', true],
  ['how tall is it', false],
  ['and in Peru?', false],
  ['what is lantern', false],
  ['who is Ada', false],
])('lets %j be answered without context after an earlier ask: %s', (ask, expected) => {
  expect(fastCardEligible(ask, desktop('', { thread: [earlier] }))).toBe(expected)
})

// The first ask is personal, so one fact of whatever kind is enough; the second needs a word in
// common with the fact. The fourth is personal too, but its rows are records of work and not
// facts. The last row shows why "us" is not among the personal words: matched without case, it
// would take "the US" for the user.
it.each([
  ['what cake could I bake?', ['allergic to nuts'], true],
  ['is walnut cake safe for Nadia', ['my sister Nadia is allergic to nuts'], true],
  ['what is the capital of Peru', ['allergic to nuts', 'Asked "where is Peru", In South America.'], false],
  [
    'what cake could I bake?',
    ['Asked "what is a quorum", The least number.', 'PRIOR WORKING PATH in Notes: cmd+n'],
    false,
  ],
  ['what is the capital of the US', ['allergic to nuts'], false],
])('for the ask %j, the saved facts %j matter: %s', (ask, facts, expected) => {
  expect(
    savedFactsMatter(
      ask,
      facts.map((text, at) => ({ id: `m${at}`, text })),
    ),
  ).toBe(expected)
})

it('offers players first and unopened sites last, and masks a secret before it cuts a title', () => {
  // The title puts 64 characters before this token, so a cut made before the masking could leave a
  // piece too short to be recognised.
  const secret = `ghp_${'a1B2'.repeat(9)}`
  const tabs = [
    {
      id: 't1',
      app: 'Safari',
      window: 0,
      active: true,
      title: `${'x '.repeat(32)}${secret}`,
      url: 'https://a.test/page',
    },
  ]
  // The address carries a login, and the expected list has no option for it.
  const places = [{ name: 'Bank', url: 'https://ada:pw@bank.test', from: 'saved' as const }]
  const situation = desktop('', { apps: ['Safari', 'Music'], windows: [], sessions: [], tabs, places })
  // Music can only be paused here, so no option to play is expected.
  const options = laneOptions(situation, (app) =>
    app === 'Music' ? { play: false, pause: true } : undefined,
  )
  // Titles are replaced by a fixed word, because the masked one is checked separately below.
  expect(options.map(({ id, text }) => `${id} ${text.replace(/".*"/, 'TITLE')}`)).toEqual([
    'o1 Pause what is playing in Music',
    "o2 Switch to the Safari tab TITLE (Safari's selected tab)",
    'o3 Open Music and bring it to the front',
    'o4 Open a.test (a.test) in the browser',
  ])
  expect(options[1]!.text).not.toContain('ghp_a1B2')
})

const service = wireStep({ id: 's1', tool: 'service', target: 'list_events' })

// The same service step is refused as `continues` alone and as `service:not_read` with `next` and
// `then`, so the reason depends on how the plan goes on as well as on its step.
it.each([
  [{ reading: 'fast lane: none (media)' }, 'none:media'],
  [{ steps: [service] }, 'continues'],
  // biome-ignore lint/suspicious/noThenProperty: the wire format names this member
  [{ steps: [service], next: 'continue' as const, then: ['answer'] }, 'service:not_read'],
  [{ steps: [wireStep({ id: 's1', tool: 'run' })] }, 'tool:run'],
])('refuses the fast plan %j as %s', (given, reason) => {
  expect(fastPlanRefusal(wirePlan(given))).toBe(reason)
})

it('accepts a class in the confirm band only for knowledge', () => {
  // Band and probability are the same for both, so only the class can make the difference.
  const classes = ['card_or_knowledge', 'screen_act'].map((choice) =>
    dispatchAskClass({ choice, band: 'confirm', probabilities: { [choice]: 0.55 } }),
  )
  expect(classes).toEqual(['card_or_knowledge', undefined])
})

it("classes a judge's failure without quoting it", () => {
  // The second message contains an address, so a detail that quoted the message would fail the
  // comparison.
  const failures = [
    new DOMException('x', 'TimeoutError'),
    new Error('HTTP 503 for ada@example.com'),
    'signed out',
  ]
  expect(failures.map(safeJudgeThrownDetail)).toEqual(['timeout', 'http_5xx', 'error'])
})

it('keeps screen text, memory, attendees and writing services out of the reduced situations', () => {
  // The same word is planted in each field that must be left out, so one search of the serialized
  // result covers them all. Twelve thread entries exceed both limits, 8 and 3.
  const full = desktop('', {
    screen_text: 'private',
    memory: [{ id: 'm', text: 'private' }],
    calendar: { now: { id: 'e', title: 'Review', start: '', end: '', attendees: ['private'] } },
    services: [{ id: 'mail', name: 'private', write: true, hot: ['search'] }],
    tools: ['open', 'answer', 'service'],
    thread: Array.from({ length: 12 }, () => earlier),
  })
  const reduced = [fastSituation(full), firstSituation(full)]
  expect(JSON.stringify(reduced)).not.toContain('private')
  expect(reduced.map(({ thread, tabs }) => [thread.length, tabs.length])).toEqual([
    [8, 5],
    [3, 5],
  ])
})

it('finds a port open only while something listens on it', async () => {
  // Port 0 lets the system choose a free port, so the test cannot clash with another server.
  const server = createServer().listen(0, '127.0.0.1')
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  const probe = (number: number) => probePort('127.0.0.1', number, new AbortController().signal, 10_000)
  // 70000 is above the highest port, 65535, for which Node throws. The probe must answer false and
  // not reject.
  expect([await probe(port), await probe(70_000)]).toEqual([true, false])
  // The server closes only once its connections have ended, so this also waits for the first
  // probe's connection to go.
  await once(server.close(), 'close')
  expect(await probe(port)).toBe(false)
})
