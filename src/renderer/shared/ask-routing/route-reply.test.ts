/*
 * Checks that a model's reply is reduced to parts that the program can act on. Each table row
 * gives one raw part and what must remain of it, with undefined for a part that is refused. Two
 * outcomes recur: a bad required field refuses the whole part, while a bad optional field is
 * dropped and the rest kept. `FIRST_ACTIONS` goes through `parseAskRead` directly, the other
 * tables through `parseRoute`.
 */
import { expect, test } from 'vitest'
import { parseAskRead, parseRoute } from './route-reply.ts'

/**
 * Knows a single pane, so acceptance depends on this callback and not only on the shape of the
 * action.
 */
const isSettingsPane = (name: string) => name === 'sound'
const url = 'https://a.example/x'
const long = (length: number) => 'a'.repeat(length)

type Case = [part: string, raw: unknown, expected: unknown]

const means = { service: ' GitHub ', surface: 'cli', goal: 'read' }
/**
 * A single "none" among service, surface and goal clears all three. With "mcp", a known client
 * such as "cursor" becomes "claude-code", while an unknown one refuses the part; a reason that is
 * no text is merely dropped.
 */
const MEANS: Case[] = [
  [
    'means',
    { ...means, reason: ' so\nit\u0000is ' },
    { service: 'github', surface: 'cli', goal: 'read', reason: 'so it is' },
  ],
  ['means', { ...means, goal: 'none' }, { service: 'none', surface: 'none', goal: 'none' }],
  [
    'means',
    { ...means, surface: 'mcp', client: 'cursor', reason: 5 },
    { service: 'github', surface: 'mcp', goal: 'read', client: 'claude-code' },
  ],
  ['means', { ...means, surface: 'mcp', client: 'browser' }, undefined],
  ['means', { ...means, surface: 'telepathy' }, undefined],
  ['means', { ...means, service: 'git hub' }, undefined],
  ['means', [means], undefined],
]

/**
 * A company name of 90 characters is cut to 80, but a query of 201 is refused, as is one of fewer
 * than three characters.
 */
const LOOKUPS: Case[] = [
  [
    'lookup',
    { kind: 'stock', symbol: ' brk.b ', company: long(90) },
    { kind: 'stock', symbol: 'BRK.B', company: long(80) },
  ],
  ['lookup', { kind: 'stock', symbol: 'not a symbol' }, undefined],
  ['lookup', { kind: 'fact', query: ' height  of K2 ' }, { kind: 'fact', query: 'height of K2' }],
  ['lookup', { kind: 'fact', query: 'K2' }, undefined],
  ['lookup', { kind: 'fact', query: long(201) }, undefined],
]

/**
 * What survives depends on the kind: `completes` only with "open", `source` only with "look" or
 * "answer", and no first action with "answer". An address that isn't http or https costs the
 * source, not the whole read.
 */
const READS: Case[] = [
  [
    'read',
    { kind: 'open', completes: true, first: { type: 'open_app', app: ' Notes ' }, source: { url } },
    { kind: 'open', completes: true, first: { type: 'open_app', app: 'Notes' } },
  ],
  [
    'read',
    { kind: 'do', completes: true, first: { type: 'teleport' }, target: { app: 'Notes', name: 5 } },
    { kind: 'do', target: { app: 'Notes' } },
  ],
  [
    'read',
    { kind: 'answer', first: { type: 'none' }, source: { url, name: 'A' }, target: { app: '' } },
    { kind: 'answer', source: { url, name: 'A' } },
  ],
  ['read', { kind: 'look', source: { url: 'file:///etc/passwd' } }, { kind: 'look' }],
  ['read', { kind: 'other' }, undefined],
]

/**
 * A menu path needs at least two items, and one item of 81 characters refuses the whole path,
 * since a shortened label would not name the same item.
 */
const FIRST_ACTIONS: [raw: object, expected: unknown][] = [
  [
    { type: 'open_url', url },
    { type: 'open_url', url },
  ],
  [{ type: 'open_url', url: 'javascript:alert(1)' }, undefined],
  [
    { type: 'menu', path: ['File', ' New  Note '] },
    { type: 'menu', path: ['File', 'New Note'] },
  ],
  [{ type: 'menu', path: ['File'] }, undefined],
  [{ type: 'menu', path: ['File', long(81)] }, undefined],
  [
    { type: 'key', keys: ' CMD+Shift+T ' },
    { type: 'key', keys: 'cmd+shift+t' },
  ],
  [{ type: 'key', keys: 'rm -rf' }, undefined],
  [
    { type: 'settings', pane: 'sound' },
    { type: 'settings', pane: 'sound' },
  ],
  [{ type: 'settings', pane: '../sound' }, undefined],
]

/**
 * Saving needs a fact, whereas "look" becomes `read` even without one. An overlong `mode` of a
 * host is dropped, but a line break in its `app` refuses the host. For an agent, `newProject:
 * false` is left out of the result; for a delegate, `needsProject: false` is kept.
 */
const OTHERS: Case[] = [
  ['guide', { mode: 'teach', task: ' ', continueSession: 'yes' }, { mode: 'teach' }],
  [
    'guide',
    { mode: 'teach', task: long(500), continueSession: true },
    { mode: 'teach', task: long(400), continueSession: true },
  ],
  ['guide', { mode: 'shout' }, undefined],
  ['memory', { goal: 'look', value: 'ask' }, { op: 'read', fact: '' }],
  [
    'memory',
    { goal: 'save', fact: 'I live in Bern', value: 'none', profile: 'home-city' },
    { op: 'save', fact: 'I live in Bern', value: 'ask', profile: 'home-city' },
  ],
  [
    'memory',
    { goal: 'save', fact: 'the price', value: 'screen', profile: 'x' },
    { op: 'save', fact: 'the price', value: 'screen' },
  ],
  ['memory', { goal: 'save', fact: ' ', value: 'screen' }, undefined],
  ['host', { kind: 'terminal', agent: ' codex ', app: 'x' }, { kind: 'terminal', agent: 'codex' }],
  [
    'host',
    { kind: 'app', agent: 'codex', app: 'Zed', mode: long(41) },
    { kind: 'app', agent: 'codex', app: 'Zed' },
  ],
  ['host', { kind: 'app', agent: 'codex', app: 'Z\ned' }, undefined],
  ['host', { kind: 'terminal', agent: '-rf' }, undefined],
  [
    'agent',
    { name: 'codex', mode: 'build', project: ' Site ', newProject: false },
    { name: 'codex', mode: 'build', project: 'Site' },
  ],
  [
    'agent',
    { name: 'codex', mode: 'build', project: null, newProject: true },
    { name: 'codex', mode: 'build', newProject: true },
  ],
  ['agent', { name: 'codex', mode: 'build', project: long(81) }, undefined],
  ['agent', { name: 'codex', mode: 'build', newProject: 'yes' }, undefined],
  ['delegate', true, { goal: '' }],
  ['delegate', { goal: null }, { goal: '' }],
  ['delegate', { goal: ' tidy\nup ' }, { goal: 'tidy up' }],
  ['delegate', { goal: 'tidy up', needsProject: false }, { goal: 'tidy up', needsProject: false }],
  ['delegate', { goal: 5 }, undefined],
  ['delegate', 'tidy up', undefined],
]

test.each([...MEANS, ...LOOKUPS, ...READS, ...OTHERS])(
  'takes the %s %o whole or not at all',
  (part, raw, expected) => {
    // `toEqual` treats a key set to undefined like an absent one, so this also shows that the
    // seven parts without input stay undefined.
    expect(parseRoute({ [part]: raw }, isSettingsPane)).toEqual({ [part]: expected })
  },
)

test.each(FIRST_ACTIONS)('accepts the first action %o only when it can be performed', (first, expected) => {
  // The kind is "do" because "answer" and "converse" discard any first action before it is parsed.
  expect(parseAskRead({ kind: 'do', first }, isSettingsPane)?.first).toEqual(expected)
})
