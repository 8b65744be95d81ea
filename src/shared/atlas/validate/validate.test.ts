/*
 * Runs the entry, knowledge pack and document parsers on plain objects. Valid samples are spread
 * and changed in one place, so a rejection can be traced to that change. The tables of bad input
 * compare reason and path exactly, which fixes both as part of what the parsers promise.
 */
import { expect, test } from 'vitest'
import { ATLAS_CAPS } from '../caps.ts'
import { parseAtlasDocument } from './document.ts'
import { parseAtlasEntry } from './entry.ts'
import { parseAtlasKnowledgePack } from './knowledge-pack.ts'

/**
 * Already in the form that the parser returns, trimmed and without unknown fields, so it serves as
 * input and as expected value. Spreading it replaces whole top-level fields: a case that alters
 * app or source must bring along the rest of that object.
 */
const entry = {
  app: { bundleId: 'com.example.notes', version: '*', surface: 'native' },
  kind: 'deeplink',
  goal: ['new note'],
  invoke: { url: 'notes://new?text={text}' },
  params: [{ name: 'text', required: true }],
  sideEffect: 'prefill',
  landedCheck: null,
  verified: true,
  source: { type: 'docs', url: 'https://example.com/links', fetchedAt: '2026-11-01' },
}
const steps = [{ role: 'button', label: 'New' }]
const docs = entry.source
/**
 * One detail more than allowed. Each key and value is valid by itself, so only the count can cause
 * the refusal.
 */
const extras = Object.fromEntries(
  Array.from({ length: ATLAS_CAPS.sourceExtras + 1 }, (_, at) => [`extra${at}`, 'x']),
)

test('keeps the known fields of an entry, trimmed, and drops the others', () => {
  // Absent params are expected back as an empty list, not as undefined.
  const given = { ...entry, goal: ['  new note '], owner: 'somebody', params: undefined }
  expect(parseAtlasEntry(given)).toEqual({ ok: true, value: { ...entry, params: [] } })
})

test('keeps the line breaks of a script, but of no other text', () => {
  const command = 'tell application "Notes"\n\tactivate\nend tell'
  const script = { ...entry, kind: 'applescript', invoke: { command } }
  expect(parseAtlasEntry(script)).toMatchObject({ ok: true, value: { invoke: { command } } })
  // The same command fails for another kind because its line breaks and tab then count as control
  // characters.
  expect(parseAtlasEntry({ ...script, kind: 'cli' })).toMatchObject({ reason: 'control_char' })
})

// Columns are the title, the change to the sample, the reason and the path. Some pairs look alike
// but fail at different checks: blank keys are refused as empty by text(), absent ones as missing
// by the check of the needed field. The file link is written in capitals because the scheme is
// compared in lower case.
test.each([
  ['no object', null, 'not_object', ''],
  ['an unknown kind', { kind: 'magic' }, 'not_allowed', 'kind'],
  ['a flag as text', { verified: 'yes' }, 'not_boolean', 'verified'],
  ['no goal', { goal: [] }, 'too_few', 'goal'],
  ['a goal with markup', { goal: ['a', 'see </notes>'] }, 'markup', 'goal[1]'],
  ['a goal over its cap', { goal: ['a'.repeat(ATLAS_CAPS.goal + 1)] }, 'too_long', 'goal[0]'],
  ['a bundle id with a quote', { app: { ...entry.app, bundleId: 'a"b' } }, 'bad_bundle_id', 'app.bundleId'],
  ['a shortcut without keys', { kind: 'shortcut', invoke: {} }, 'missing', 'invoke.keys'],
  ['a shortcut with blank keys', { kind: 'shortcut', invoke: { keys: '  ' } }, 'empty', 'invoke.keys'],
  ['an empty menu path', { kind: 'menu', invoke: { menuPath: [] } }, 'too_few', 'invoke.menuPath'],
  ['a path without steps', { kind: 'learnedPath', invoke: { steps: [] } }, 'missing', 'invoke.steps'],
  [
    'a web address as a deep link',
    { invoke: { url: 'https://example.com' } },
    'deeplink_needs_app_scheme',
    'invoke.url',
  ],
  [
    'an application link as a web route',
    { kind: 'webroute', invoke: { url: 'notes://new' } },
    'webroute_needs_https',
    'invoke.url',
  ],
  ['a link without a scheme', { invoke: { url: '//example.com' } }, 'url_scheme_relative', 'invoke.url'],
  ['a link with a blank', { invoke: { url: 'notes://a b' } }, 'url_whitespace', 'invoke.url'],
  ['a link to a file', { invoke: { url: 'FILE:///etc/hosts' } }, 'url_scheme_blocked', 'invoke.url'],
  [
    'a bad field that its kind does not use',
    { invoke: { url: 'notes://new', keys: 7 } },
    'not_string',
    'invoke.keys',
  ],
  [
    'a bad identifier of a step',
    { kind: 'learnedPath', invoke: { steps: [...steps, { ...steps[0], identifier: 'a b' }] } },
    'bad_identifier',
    'invoke.steps[1].identifier',
  ],
  ['a bad parameter name', { params: [{ name: '2nd', required: true }] }, 'bad_param_name', 'params[0].name'],
  [
    'documentation without a date',
    { source: { ...docs, fetchedAt: undefined } },
    'missing',
    'source.fetchedAt',
  ],
  ['an impossible date', { source: { ...docs, fetchedAt: '2026-13-01' } }, 'bad_date', 'source.fetchedAt'],
  ['too many details of the source', { source: { ...docs, ...extras } }, 'too_many', 'source'],
])('rejects an entry with %s', (_, change, reason, at) => {
  // Null has to be passed on as it is; spreading it over the sample would give a valid entry.
  expect(parseAtlasEntry(change && { ...entry, ...change })).toEqual({ ok: false, reason, at })
})

test('accepts a web route inside the site, and passes over details of the source that are no text', () => {
  // A learned source needs neither address nor date, and the number in n does not fail the entry.
  const route = {
    ...entry,
    kind: 'webroute',
    invoke: { url: '/new' },
    source: { type: 'learned', runs: '3', n: 4 },
  }
  expect(parseAtlasEntry(route)).toMatchObject({
    ok: true,
    value: { source: { type: 'learned', runs: '3' } },
  })
})

const topic = {
  id: 'masks',
  title: 'Mask a layer',
  summary: 'Hide parts of a layer.',
  steps: ['Select the layer.'],
  uiLabels: ['Add Mask'],
  sourceUrl: 'https://example.com/masks',
  fetchedAt: '2026-11-01',
}
/**
 * Holds just the three required fields, so removing one makes it a bad row.
 */
const command = { name: 'Add Mask', summary: 'Adds a mask.', sourceUrl: 'https://example.com/masks' }
/**
 * The tool id is the only id, so a case that replaces app decides alone whether the pack is
 * identified.
 */
const pack = { app: { toolId: 'painter' }, topics: [topic], source: 'docs' }

// The bad command surface is dropped without a report, which leaves no reference, so the empty
// topics are what fails.
test.each([
  ['no id', { app: { version: '1.0' } }, 'missing', 'app.bundleId'],
  ['an origin with a path', { app: { origin: 'https://example.com/a' } }, 'bad_origin', 'app.origin'],
  [
    'no topics and only a bad command surface',
    { topics: [], commandSurface: { kind: 'x' } },
    'too_few',
    'topics',
  ],
  ['only bad topics', { topics: [{ ...topic, id: '?' }, {}] }, 'bad_topic_id', 'topics[0].id'],
  ['an unknown source', { source: 'rumour' }, 'not_allowed', 'source'],
])('rejects a pack with %s', (_, change, reason, at) => {
  expect(parseAtlasKnowledgePack({ ...pack, ...change })).toEqual({ ok: false, reason, at })
})

test('keeps the good rows of a pack, and a topic without its unknown kind', () => {
  // Contains one good and one bad row in both lists; the unknown kind costs the topic only that
  // field.
  const given = { ...pack, topics: [{ ...topic, kind: 'gossip' }, {}], commands: [command, { name: 'x' }] }
  expect(parseAtlasKnowledgePack(given)).toEqual({ ok: true, value: { ...pack, commands: [command] } })
  // The good command counts as reference, so the pack survives with no topic left.
  expect(parseAtlasKnowledgePack({ ...given, topics: [{}] })).toMatchObject({
    ok: true,
    value: { topics: [] },
  })
})

test('reports the dropped rows of a document, and ignores those beyond the cap', () => {
  const rejected = { bundleId: 'a.b', url: 'notes://x', note: 'Does nothing.', checkedAt: '2026-10-06' }
  // Five rows more than the cap; the expected drops below do not mention them.
  const many = Array.from({ length: ATLAS_CAPS.rejectedPerDocument + 5 }, () => rejected)
  const { document, dropped } = parseAtlasDocument({ entries: [3, entry, {}], packs: 'none', rejected: many })
  expect(document).toMatchObject({ schemaVersion: 1, entries: [entry], packs: [] })
  expect(document.rejected).toHaveLength(ATLAS_CAPS.rejectedPerDocument)
  // The index is the position in the given list, so the good entry at 1 leaves a gap. The empty
  // object fails at kind because that is the first field checked.
  expect(dropped).toEqual([
    { list: 'entries', index: 0, reason: 'not_object', at: '' },
    { list: 'entries', index: 2, reason: 'not_allowed', at: 'kind' },
  ])
  expect(parseAtlasDocument('nonsense').dropped).toEqual([])
})
