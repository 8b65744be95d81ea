/*
 * Runs the Google session against a played Google and checks what a caller gets back. `open`
 * builds a new session and vendor for each test. Answers pushed to `next` are used up in order
 * before the usual ones, and `calls` records the requests that were sent. The last tests call the
 * id and text functions directly, without a session.
 */
import { expect, it } from 'vitest'
import { playGoogle } from '../../../../../practice/service/vendors/google.ts'
import { timeout, vendorForTests } from '../../../../../practice/service/vendors/vendor.testing.ts'
import type { JsonObject } from '../../../../shared/util/json.ts'
import { ReauthRequired } from '../../contract/errors.ts'
import { classifyCallError } from '../../ledger/call-error.ts'
import { docText } from './document-text.ts'
import { googleFileId } from './file-id.ts'
import { GoogleSourceSession } from './google-session.ts'
import { MAX_ROWS } from './read-sheet.ts'

/**
 * Both ids have at least the 20 characters that `googleFileId` asks of a bare id, so they work
 * alone as well as in a link.
 */
const DOC = 'doc-offsite-plan-2026'
const SHEET = 'sheet-budget-2026-harbour'

function open() {
  const google = playGoogle()
  const vendor = vendorForTests(google)
  const session = new GoogleSourceSession({ tokens: vendor.tokens, fetch: vendor.send })
  // Gives parsed JSON on success and the plain message on an error. A thrown error, such as
  // ReauthRequired, is not caught and rejects the call.
  async function call(tool: string, args: JsonObject, signal?: AbortSignal) {
    const { content, isError } = await session.callTool(tool, args, signal)
    const text = String(content[0]!.text)
    return isError ? text : JSON.parse(text)
  }
  return { ...google, ...vendor, call }
}

it('reads a document by its link', async () => {
  const { call } = open()
  expect(await call('read_doc', { document: `https://docs.google.com/document/d/${DOC}/edit` })).toEqual({
    title: 'Offsite plan',
    documentId: DOC,
    link: `https://docs.google.com/document/d/${DOC}/edit`,
    text: expect.stringContaining('14 May'),
  })
})

it('reads the tab that the link names, and says when rows are left out', async () => {
  const { call, calls, sheet } = open()
  // Covers two parts of a link at once: the `/u/1/` of a second account, and the `gid` that
  // selects a tab other than the first.
  const link = `https://docs.google.com/spreadsheets/u/1/d/${SHEET}/edit#gid=77`
  expect(await call('read_sheet', { spreadsheet: link })).toMatchObject({
    title: 'Harbour budget',
    sheets: ['Costs', "Ann's list"],
    rows: [['Buoy lights', '12']],
  })
  // An apostrophe in a sheet name is doubled inside the quotes. One row more than the maximum is
  // asked for, because only that extra row shows that something was left out.
  expect(calls.at(-1)?.url).toContain(`/values/'Ann''s list'!A1:Z${MAX_ROWS + 1}?`)

  // Tests both sides of the limit: exactly MAX_ROWS rows carry no mark, one more sets `truncated`
  // and is itself left out.
  sheet.tabs[0]!.rows = Array.from({ length: MAX_ROWS }, (_, row) => [String(row)])
  expect(await call('read_sheet', { spreadsheet: SHEET })).not.toHaveProperty('truncated')
  sheet.tabs[0]!.rows.push(['one more'])
  const cut = await call('read_sheet', { spreadsheet: SHEET })
  expect(cut).toMatchObject({ truncated: true })
  expect(cut.rows).toHaveLength(MAX_ROWS)
})

it('makes a document with its whole text, and refuses one that would be cut', async () => {
  const { call, calls, documents } = open()
  const made = await call('create_doc', { title: ' Minutes ', text: 'Ann opens.' })
  expect(made).toMatchObject({ created: true, title: 'Minutes' })
  // The newline at the end belongs to the document's body, not to the text that was sent.
  expect(documents.at(-1)).toMatchObject({ title: 'Minutes', text: 'Ann opens.\n' })
  // The unchanged number of calls proves that both refusals happen before anything reaches Google.
  // The long text is one character over the limit.
  const before = calls.length
  expect(await call('create_doc', { title: 'Long', text: 'x'.repeat(100_001) })).toMatch(/at most 100000 fit/)
  expect(await call('create_doc', { title: ' ' })).toBe('Give the new doc a title.')
  expect(calls).toHaveLength(before)
})

// In each of these cases the request may have reached Google, so nobody can tell whether a
// document now exists. The error must therefore be classed as a timeout and not as a plain
// failure.
it.each([
  ['the time runs out', timeout],
  ['the connection breaks', () => Promise.reject(new TypeError('fetch failed'))],
  ['the reply is cut off', () => new Response('{"documentId": "doc-')],
  ['the gateway gives up', () => new Response('', { status: 504 })],
  ['the reply names no document', () => Response.json({})],
])('treats a new document as possibly made when %s', async (_when, answer) => {
  const { call, next } = open()
  next.push(answer)
  expect(classifyCallError(await call('create_doc', { title: 'Minutes' }))).toBe('timeout')
})

it('says that a document was made when its text could not be added', async () => {
  const { call, next } = open()
  // The first answer serves the request that makes the document, the second the one that adds its
  // text. The id has 15 characters, enough for a new id though too short for a bare one in
  // `googleFileId`.
  next.push(() => Response.json({ documentId: 'doc-made-before' }), timeout)
  const reply = await call('create_doc', { title: 'Minutes', text: 'Ann opens.' })
  // The tool reports an error, so `call` returns the text unparsed, and the JSON in it is read
  // here.
  expect(JSON.parse(reply)).toMatchObject({
    created: true,
    documentId: 'doc-made-before',
    note: 'The doc was made, but its text could not be added.',
  })
  expect(classifyCallError(reply)).toBe('timeout')
})

// Each case pairs an answer with the exact message for the user. The overlong reply is valid JSON,
// so it is its size that gets it refused.
it.each<[string, () => Response | Promise<Response>, string]>([
  ['is no JSON', () => new Response('<html>'), 'Google sent an answer Jarn could not read.'],
  [
    'is too long',
    () => new Response(`"${'x'.repeat(5_000_001)}"`),
    'Google sent an answer Jarn could not read.',
  ],
  ['does not come', timeout, 'Could not reach Google. Try again in a moment.'],
  [
    'says that the file is hidden',
    () => Response.json({}, { status: 404 }),
    'Jarn could not open that document. Check the link, and that the Google account connected to Jarn can open it.',
  ],
  [
    'says that a scope is missing',
    () =>
      Response.json({ error: { details: [{ reason: 'ACCESS_TOKEN_SCOPE_INSUFFICIENT' }] } }, { status: 403 }),
    'Google has not given Jarn permission for this. Reconnect Google in Connections.',
  ],
])('returns an error when the reply to a read %s', async (_what, answer, message) => {
  const { call, next } = open()
  next.push(answer)
  expect(await call('read_doc', { document: DOC })).toBe(message)
})

it('tries a refused token once more, and then asks for a new sign-in', async () => {
  const { call, next, tokens, calls } = open()
  const refuse = () => new Response('', { status: 401 })
  // A single refusal stays hidden from the caller: the first token is reported as refused and the
  // same read succeeds with the second.
  next.push(refuse)
  expect(await call('read_doc', { document: DOC })).toMatchObject({ title: 'Offsite plan' })
  expect(tokens.onUnauthorized).toHaveBeenCalledWith('first')
  expect(calls.map(({ headers }) => headers.get('authorization'))).toEqual(['Bearer first', 'Bearer second'])
  // Two refusals in a row use up the one retry, and the call rejects instead of returning an error
  // text.
  next.push(refuse, refuse)
  await expect(call('read_doc', { document: DOC })).rejects.toThrow(ReauthRequired)
})

// The lengths 19 and 20 test the lower bound of a bare id. The links fail for one reason each: no
// https, a host that only starts like Google's, and a spreadsheet where a document is wanted.
it.each([
  ['a'.repeat(19), undefined],
  ['a'.repeat(20), { id: 'a'.repeat(20) }],
  [`http://docs.google.com/document/d/${DOC}`, undefined],
  [`https://docs.google.com.example.org/document/d/${DOC}`, undefined],
  [`https://docs.google.com/spreadsheets/d/${SHEET}`, undefined],
])('reads the id of %s', (input, id) => {
  expect(googleFileId(input, 'document')).toEqual(id)
})

it('puts each tab under its title, and each row of a table on a line', () => {
  const paragraph = (content: string) => ({ paragraph: { elements: [{ textRun: { content } }] } })
  const cell = (text: string) => ({ content: [paragraph(text)] })
  // The first cell has a line break inside it, which must become a space, or one row would spread
  // over two lines.
  const table = { table: { tableRows: [{ tableCells: [cell('Item\nname\n'), cell('Price\n')] }] } }
  const tab = (title: string, content: object[], childTabs: object[] = []) => ({
    tabProperties: { title },
    documentTab: { body: { content } },
    childTabs,
  })
  // A lone tab without children gets no heading.
  expect(docText({ tabs: [tab('One', [table])] })).toBe('Item name\tPrice\n')
  const inner = tab('Two', [paragraph('b')])
  // A child tab is enough to give its parent a heading too. The blank line comes from the newline
  // that ends 'a' and the one that joins the tabs.
  expect(docText({ tabs: [tab('One', [paragraph('a\n')], [inner])] })).toBe('## One\na\n\n## Two\nb')
})
