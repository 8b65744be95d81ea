/*
 * Pins down which labels, addresses, goals and learned paths come out of scrubbing, and in what
 * form. A single allowlist and one set of rules serve the label, address, surface and goal tables,
 * so an entry changed there can shift rows in several of them. The path test passes empty options
 * instead and uses neither.
 */
import { expect, it } from 'vitest'
import { scrubSurface, scrubUrl } from './addresses.ts'
import { type LearnedPathCandidate, scrubCandidate } from './candidate.ts'
import { scrubGoal } from './goals.ts'
import { buildAllowlist, decideLabel } from './labels.ts'
import { hasPersonalShape, identifierHasPersonalShape } from './personal-shapes.ts'

/**
 * Covers each source form: plain strings count for every application, the record with `bundleId`
 * for app.draw alone, null adds nothing, and the last record is keyed by bundle id.
 */
const allowlist = buildAllowlist(
  ['Layers'],
  { bundleId: 'app.draw', menus: [{ title: 'Mask Layer 2' }] },
  null,
  {
    'app.other': { labels: ['Ada'] },
  },
)
const rules = { allowlist, bundleId: 'app.draw', minUsers: 5 }

// Two calls per text, because a global pattern used with `test` would resume after its last match
// and could answer differently the second time.
it.each([
  ['Save', false],
  ['Copy/Paste', false],
  ['ada@example.com', true],
  ['www.example.com', true],
  ['/Users/ada/plan', true],
  ['Invoice 12', true],
  ['budget.xlsx', true],
  ['sk_live_abcdefghijkl', true],
  ['Dear Ada, I wanted to…', true],
])('finds a personal shape in "%s": %s, at every call', (text, found) =>
  expect([hasPersonalShape(text), hasPersonalShape(text)]).toEqual([found, found]),
)

it('accepts the numbered identifiers of developers, but no ids of content', () => {
  // Passes because 12 is shorter than the five digits that count in an identifier.
  expect(identifierHasPersonalShape('com.draw.toolbar.button_12')).toBe(false)
  // Ten hexadecimal characters after the hyphen reach the minimum of eight.
  expect(identifierHasPersonalShape('row-4f3a9c1be2')).toBe(true)
})

// The order of the checks matters: "Mask Layer 2" is the application's own text, yet its digit
// rejects it first. "Ada" is listed for app.other only. With `minUsers` 5, a crowd of 4 fails and
// 5 passes; 40 characters are already too long.
it.each([
  ['layers', 'row', {}, 'bundle-strings'],
  ['Mask Layer 2', 'menuitem', {}, 'personal-shape'],
  ['Save', 'Button', {}, 'generic-control'],
  ['Save', 'row', {}, 'not-structural'],
  ['Ada', 'button', {}, 'not-structural'],
  ['Ada', 'button', { crowd: () => 4 }, 'not-structural'],
  ['Send to', 'button', { crowd: () => 5 }, 'crowd'],
  ['o'.repeat(40), 'button', {}, 'too-long'],
  [' ', 'button', {}, 'empty'],
])('judges the label "%s" of a %s with %j as "%s"', (label, role, more, why) =>
  expect(decideLabel(label, role, { ...rules, ...more }).why).toBe(why),
)

it.each([
  ['https://app.figma.com/files/recent?user=ada#x', 'app.figma.com/files/recent'],
  ['alice.fly.dev/settings', '*.fly.dev/settings'],
  ['https://www.shop.co.uk/Ada%20Smith/orders', 'www.shop.co.uk/{seg}/orders'],
  ['https://docs.acme.example.com/layers/42', 'docs.*.example.com/layers/{seg}'],
  ['notes://new/ada', 'notes://new/{seg}'],
  ['http://192.168.1.4/settings', null],
  ['http://localhost:3000/', null],
  ['http://ada-mac.local/', null],
  ['http://[::1]/', null],
  ['', null],
])('scrubs the address %s to %s', (address, scrubbed) => expect(scrubUrl(address, rules)).toBe(scrubbed))

it('keeps the surface of a public site only', () => {
  const surface = { ...rules, sites: new Set(['figma.com']) }
  const hosts = ['native', 'https://www.figma.com/x', 'https://wiki.acme.com']
  expect(hosts.map((each) => scrubSurface(each, surface))).toEqual(['native', 'www.figma.com', null])
})

// Neighbouring unknown words merge, so "Ada Smith" gives one {x}. Quotes are replaced before
// digits, which keeps the 5 inside {text}. A goal of slots alone becomes null.
it.each([
  ['archive Ada Smith', 'archive {x}'],
  ['Send "see you at 5" to ada@example.com', 'send {text} to {email}'],
  ['open /Users/ada/plan.txt in Draw and mask {ada}', 'open {path} in draw and {x}'],
  ["don't open john's files", '{x} open {x} files'],
  ['"hello" 12', null],
  ['  ', null],
])('scrubs the goal "%s" to "%s"', (goal, scrubbed) =>
  expect(scrubGoal(goal, { ...rules, appNames: ['Draw'] })).toBe(scrubbed),
)

const PATH: LearnedPathCandidate = {
  app: { bundleId: 'app.draw', name: 'Draw' },
  goal: ['mask Ada', 'mask Ben'],
  invoke: { steps: [{ action: 'press', role: 'button', label: 'Ada’s layer' }] },
  params: [],
  landedCheck: { role: 'text', label: 'Ada’s layer' },
  sideEffect: 'none',
  source: {},
}

it('drops a path that nothing ties to the application, and one through a private site', () => {
  expect(scrubCandidate(PATH, {})).toBeNull()
  // Only the key steps differ from PATH, and they suffice to keep the path.
  const steps = [...PATH.invoke.steps, { action: 'key', keys: 'cmd+s' }, { action: 'key', keys: 'secret' }]
  const anchored = { ...PATH, invoke: { steps } }
  expect(scrubCandidate(anchored, {})).toMatchObject({
    goal: [],
    invoke: { steps: [{ slot: 'label1', label: undefined }, { keys: 'cmd+s' }, { keys: undefined }] },
    landedCheck: null,
  })
  expect(
    scrubCandidate({ ...anchored, app: { ...PATH.app, surface: 'https://wiki.acme.com' } }, {}),
  ).toBeNull()
})
