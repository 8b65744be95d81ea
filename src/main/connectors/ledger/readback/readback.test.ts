/*
 * Checks the whole way from a write and a later read to a verdict, and the two extractors that
 * this rests on. Most cases are rows of a table that run through `judge`, which builds the intent
 * from the write, relates the read to it and judges the content only if the item was found. The
 * remaining tests pin down limits: how much of a long text must come back, which ids a reply
 * yields and how deep an input is read.
 */
import { expect, it } from 'vitest'
import { wrapUntrusted } from '../../../../shared/safety/untrusted.ts'
import type { JsonObject } from '../../../../shared/util/json.ts'
import { extractIdTokens } from '../intent/id-tokens.ts'
import { leaves } from '../intent/input-leaves.ts'
import { writeIntent } from '../intent/write-intent.ts'
import { readbackState } from './readback-state.ts'
import { relateRead } from './relate-read.ts'

/**
 * A relation other than "found" is returned as the verdict itself, so the table mixes both kinds
 * of result. The reply is wrapped first, so the code under test has to cope with the wrapping too.
 */
function judge(tool: string, written: JsonObject, input: JsonObject, reply: unknown, more = false) {
  const text = wrapUntrusted('tracker:read', typeof reply === 'string' ? reply : JSON.stringify(reply))
  const intent = writeIntent(tool, written)
  const evidence = relateRead(intent, input, text, more)
  return evidence.relation === 'found' ? readbackState(intent, evidence, text) : evidence.relation
}

/**
 * `issue_id` gives the id, `teamId` the destination, and title and description the fields that the
 * read must show.
 */
const edit = { issue_id: 'T-1', title: 'Login fails', teamId: 'core', description: 'Since **Monday**' }
const whole = { id: 'T-1', title: 'Login fails', description: 'Since Monday' }
// A row holds the verdict, the tool, the written input, the read's input, the reply and the
// optional `more` flag. With that flag, a list that lacks the item proves neither its absence nor
// its removal. The assignee "Tom" is found in "Tom Lee" and verifies the write, while "me" is not
// and gives "read_back", as the read may name the person differently. The tool "api" counts as a
// removal because its method "deleteIssue" becomes "delete_issue" before the verb is looked for.
it.each<[string, string, JsonObject, JsonObject, unknown, boolean?]>([
  ['verified', 'update_issue', edit, { id: 't-1' }, whole],
  ['mismatch', 'update_issue', edit, { id: 'T-1' }, { ...whole, description: 'Older' }],
  ['read_back', 'update_issue', edit, { teamId: 'core' }, { issues: [{ id: 'T-1', title: 'Login fails' }] }],
  [
    'verified',
    'update_issue',
    { id: 'T-1', assignee: 'Tom' },
    { id: 'T-1' },
    { ...whole, assignee: 'Tom Lee' },
  ],
  [
    'read_back',
    'update_issue',
    { id: 'T-1', assignee: 'me' },
    { id: 'T-1' },
    { ...whole, assignee: 'Tom Lee' },
  ],
  ['verified', 'update_issue', edit, {}, 'T-1 Login fails\n  Since Monday\nT-2 Other'],
  ['other', 'update_issue', edit, { id: 'T-2' }, { ...whole, id: 'T-2' }],
  ['other', 'update_issue', edit, { teamId: 'web' }, { issues: [whole] }],
  // A page's address ends in its id, which is written with and without hyphens.
  [
    'verified',
    'update_page',
    { page_id: '0f3a1b2c-0000-4000-8000-00000000000a', title: 'Plan' },
    { id: 'https://notes.org/Plan-0f3a1b2c00004000800000000000000a' },
    'Plan',
  ],
  // An issue number in a repository.
  [
    'verified',
    'issue_write',
    { owner: 'acme', repo: 'shop', issue_number: 7, title: 'Cart is empty' },
    { owner: 'acme', repo: 'shop' },
    [
      { html_url: 'https://git.org/acme/shop/issues/7', title: 'Cart is empty' },
      { id: 'x', title: 'Seven' },
    ],
  ],
  [
    'verified',
    'create_issue',
    { title: 'Cart', teamId: 'core' },
    { query: 'cart', teamId: 'core' },
    'T-3 Cart',
  ],
  ['inconclusive', 'create_issue', { title: 'Cart', teamId: 'core' }, { query: 'cart' }, 'T-3 Cart'],
  ['absent', 'create_issue', { title: 'Cart' }, { query: 'cart' }, { issues: [] }],
  ['inconclusive', 'create_issue', { title: 'Cart' }, { query: 'cart' }, { issues: [] }, true],
  ['inconclusive', 'create_issue', { title: 'Cart' }, {}, { issues: [] }],

  [
    'verified',
    'delete_issue',
    { id: 'T-1', teamId: 'core' },
    { teamId: 'core' },
    { issues: [{ id: 'T-2' }] },
  ],
  [
    'inconclusive',
    'delete_issue',
    { id: 'T-1', teamId: 'core' },
    { teamId: 'core' },
    { issues: [{ id: 'T-2' }] },
    true,
  ],
  ['mismatch', 'delete_issue', { id: 'T-1' }, { id: 'T-1' }, whole],
  ['mismatch', 'deleteIssue', { id: 'T-1' }, {}, { issues: [whole] }],
  ['verified', 'archive_page', { id: 'T-1' }, { id: 'T-1' }, { ...whole, archived: true }],
  ['verified', 'trash_file', { id: 'T-1' }, {}, { files: [{ ...whole, trashedAt: '2026-01-01' }] }],
  ['verified', 'delete_issue', { id: 'T-1' }, { id: 'T-1' }, { error: { message: 'Issue not found' } }],
  ['verified', 'delete_issue', { id: 'T-1' }, { id: 'T-1' }, 'Issue T-1 was not found.'],
  ['verified', 'api', { method: 'deleteIssue', id: 'T-1' }, { id: 'T-1' }, 'Issue T-1 was not found.'],
  ['read_back', 'delete_issue', { id: 'T-1' }, {}, 'T-1 Login fails (archived)'],
  // This removes a label, not the issue.
  ['read_back', 'remove_label', { issue_id: 'T-1' }, { id: 'T-1' }, whole],
])('judges as %s: %s %j, then a read %j', (state, tool, written, input, reply, more) => {
  expect(judge(tool, written, input, reply, more)).toBe(state)
})

it('takes a long text as written when most of its words are there', () => {
  // The joined words exceed 120 characters, so a share of 0.8 is enough: 40 of the 50 words pass
  // and 39 fall short.
  const words = Array.from({ length: 50 }, (_, at) => `word${at}`)
  const verify = (kept: number) =>
    judge('update_page', { id: 'p1', body: words.join(' ') }, { id: 'p1' }, words.slice(0, kept).join(' '))
  expect([verify(40), verify(39)]).toEqual(['verified', 'mismatch'])
})

// The address in the second row is strong, so the weak patterns never run there. In the third they
// do: "14:30" fails at its colon, and the bracketed date matches but is dropped as a date.
it.each([
  ['Created {"id":"abc","project":{"id":"p"}} as ENG-7', ['abc', 'ENG-7'], true],
  ['See https://tracker.org/t/7, due 2026-01-02', ['https://tracker.org/t/7'], true],
  ['Lunch (ev_12)\n14:30 Call (2026-01-02)', ['ev_12'], false],
  ['{"issues":[{"title":"no id"}]}', [], true],
])('reads ids from %s', (text, ids, strong) => {
  expect(extractIdTokens(text)).toEqual(ids.map((id) => ({ id, strong })))
})

it('reads the scalars of an input down to five levels', () => {
  // The list in `b` takes a level, which puts "in" at level five, the last one read, and "out" at
  // level six.
  const input = { a: { b: [{ c: { d: 'in' } }] }, x: { y: { z: { u: { v: { w: 'out' } } } } } }
  expect(leaves(input)).toEqual([{ path: ['a', 'b', 'c', 'd'], key: 'd', value: 'in' }])
  // The limit of 200 must be exceeded before the walk stops, so one more leaf gets in.
  expect(leaves({ many: Array(500).fill(1) })).toHaveLength(201)
})
