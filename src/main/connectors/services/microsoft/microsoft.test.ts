/*
 * Runs the Microsoft session and its sign-in against a simulated service instead of the network.
 * `open` builds a fresh service, token store and session for a test, and its `call` runs a tool by
 * name. Tests then look at three things: the tool's answer, the requests recorded in `calls`, and
 * the simulated data. Replies pushed to `next` take the place of the simulated service's own, in
 * the order in which requests are made.
 */
import { expect, it, vi } from 'vitest'
import { playMicrosoft } from '../../../../../practice/service/vendors/microsoft.ts'
import { timeout, vendorForTests } from '../../../../../practice/service/vendors/vendor.testing.ts'
import type { ConnectorConnection } from '../../../../shared/connectors/connection.ts'
import type { JsonObject } from '../../../../shared/util/json.ts'
import type { SignInRequest } from '../../contract/sign-in.ts'
import type { ConnectorTokenSet } from '../../contract/token-store.ts'
import { classifyCallError } from '../../ledger/call-error.ts'
import { MsGraphSourceSession } from './graph-session.ts'
import { MAX_BODY_CHARS } from './message-text.ts'
import { grantedScopes } from './scopes.ts'
import { signInMicrosoft } from './sign-in.ts'

const CHAT = '19:harbour@thread.v2'

/**
 * The slash at the end of `endpoint` and the full address of `Mail.Send` are both deliberate
 * inputs: the session has to trim the first, and a token refresh has to leave out the second.
 */
const connection: ConnectorConnection = {
  id: 'c',
  service: 'microsoft',
  endpoint: 'https://graph.microsoft.com/v1.0/',
  readOnly: false,
  authMode: 'registered',
  clientId: 'jarn',
  connectedAt: 1,
  tokenEndpoint: 'https://login.microsoftonline.com/common/oauth2/v2.0/token',
  scopes: ['offline_access', 'Mail.Read', 'https://graph.microsoft.com/Mail.Send'],
}

/**
 * Nothing is shared between tests except the constant connection, so a test may change mail, files
 * or tokens freely.
 */
function open() {
  const microsoft = playMicrosoft()
  const vendor = vendorForTests(microsoft)
  const stored: ConnectorTokenSet = {
    accessToken: 'first',
    refreshToken: `practice-${Buffer.from('{"isRefreshToken":true}').toString('base64url')}`,
    tokenType: 'Bearer',
  }
  const tokenStore = {
    // Loading hands out the same object that `replaceTokens` changes in place, so after a refresh
    // `stored` holds the new access token and a test can compare it.
    loadTokens: () => stored,
    replaceTokens: vi.fn((_id: string, _old: ConnectorTokenSet, next: ConnectorTokenSet) => {
      Object.assign(stored, next)
      return true
    }),
    markSignedOut: vi.fn(),
  }
  const session = new MsGraphSourceSession({ connection, tokenStore, fetch: vendor.send, now: Date.now })
  // Gives the plain text of an error, or the parsed result of a success. Tests can therefore
  // compare a refusal with a string and a result with an object.
  async function call(tool: string, args: JsonObject = {}) {
    const { content, isError } = await session.callTool(tool, args)
    const text = String(content[0]!.text)
    return isError ? text : JSON.parse(text)
  }
  return { ...microsoft, ...vendor, stored, call }
}

it('searches mail, or lists the inbox', async () => {
  const { call, calls } = open()
  const ferry = { id: 'AAMkAD-ferry-1', from: 'Mara Lind <mara@example.com>', unread: true }
  // The quotes in the query are turned into spaces and trimmed away, then the tool adds its own
  // pair, so the request holds "ferry" quoted once.
  expect((await call('outlook_search_mail', { query: ' "ferry" ' })).messages).toMatchObject([ferry])
  expect(calls[0]?.url).toMatch(/\/v1\.0\/me\/messages\?\$search="ferry"&\$top=10&/)
  expect(
    (await call('outlook_search_mail', { query: '"\\', unreadOnly: true, top: 100 })).messages,
  ).toHaveLength(1)
  expect(calls[1]?.url).toMatch(/inbox\/messages\?\$top=25&.+&\$filter=isRead eq false$/)
  expect(await call('outlook_search_mail', { query: 'whale' })).toEqual({
    messages: [],
    note: 'No email matched "whale".',
  })
})

it('reads a message, and says how much of it is cut', async () => {
  const { call, mail, calls } = open()
  // One character over the limit is the smallest text that gets cut, so the note must count
  // exactly 1.
  mail[0]!.text = 'x'.repeat(MAX_BODY_CHARS + 1)
  const { body } = await call('outlook_read_mail', { id: 'AAMkAD-ferry-1' })
  expect(body).toBe(`${'x'.repeat(MAX_BODY_CHARS)}\n...[1 more characters]`)
  expect(calls[0]?.headers.get('prefer')).toBe('outlook.body-content-type="text"')
})

it('saves drafts, and never cuts or sends them', async () => {
  const { call, mail, calls } = open()
  const draft = await call('outlook_create_draft', {
    to: ['mara@example.com'],
    subject: 'Yes',
    body: 'I come.',
  })
  expect(draft).toMatchObject({ saved: 'draft', sent: false, subject: 'Yes' })
  expect(mail.at(-1)).toMatchObject({ text: 'I come.', isDraft: true })
  // A reply needs neither recipient nor subject: the subject expected below comes from the message
  // being answered.
  await call('outlook_create_draft', { replyToId: 'AAMkAD-ferry-1', body: 'Thanks.' })
  expect(mail.at(-1)).toMatchObject({ subject: 'RE: Ferry times in January', text: 'Thanks.' })

  // The count is taken before the refused drafts and compared after them, which shows that a
  // refusal happens before any request is made.
  const sent = calls.length
  const [body, to] = ['Hi.', ['mara@example.com']]
  // In turn: no recipient, a name without a domain, a bare string instead of a list, 21 recipients
  // where 20 fit, and a text one character over 50,000. The last must be refused, since a silently
  // shortened draft could be sent by the user unnoticed.
  for (const [args, refusal] of [
    [{ body }, 'Say who the draft is to.'],
    [{ body, to: ['mara'] }, 'One of the email addresses does not look right.'],
    [{ body, to: 'mara@example.com' }, 'One of the email addresses does not look right.'],
    [{ body, to: Array(21).fill(to[0]) }, 'One of the email addresses does not look right.'],
    [{ to, body: 'x'.repeat(50_001) }, expect.stringContaining('at most 50000 fit')],
  ] as const)
    expect(await call('outlook_create_draft', args)).toEqual(refusal)
  expect(calls).toHaveLength(sent)
})

it('reads and sends chat messages', async () => {
  const { call, chat, next } = open()
  expect((await call('teams_list_chats')).chats).toMatchObject([
    { id: CHAT, topic: 'Harbour', last: { from: 'Mara Lind', text: 'Are you **coming** to the harbour?' } },
  ])
  const message = { chatId: CHAT, text: 'On my way.' }
  expect(await call('teams_send_chat_message', message)).toMatchObject({ sent: true, id: '2' })
  expect(chat.at(-1)?.text).toBe('On my way.')
  expect((await call('teams_read_chat', { chatId: CHAT })).messages[0]).toMatchObject({ from: 'Ann Lee' })

  // The error text has to keep wording that `classifyCallError` recognises as a timeout, so
  // changing the sentence in `graphErrorText` can break this.
  next.push(timeout)
  expect(classifyCallError(await call('teams_send_chat_message', message))).toBe('timeout')
  // Status 400 alone would give the general message. The code `NotSupported` together with a tool
  // name that starts with `teams_` selects the one about work accounts.
  next.push(() => Response.json({ error: { code: 'NotSupported' } }, { status: 400 }))
  expect(await call('teams_list_chats')).toMatch(/^Teams chats need a work or school/)
})

it('reads a text file from where OneDrive keeps it, without the token', async () => {
  const { call, files, next } = open()
  expect((await call('onedrive_search_files', { query: 'packing' })).files).toMatchObject([
    { id: '01FILE', folder: '/Trips', kind: 'text/plain' },
  ])
  expect(await call('onedrive_read_file', { id: '01FILE' })).toMatchObject({ text: files[0]!.text })
  // Builds a reply with the details of a small text file, which each case then spoils in one
  // respect.
  const details = (changes: object) => () =>
    Response.json({ id: '01FILE', name: 'a.txt', size: 5, ...changes })
  // An undefined field is dropped from the JSON, so the file arrives without a size and is treated
  // as too large.
  next.push(details({ size: undefined }))
  expect(await call('onedrive_read_file', { id: '01FILE' })).toMatchObject({ note: /too large/ })
  next.push(details({ name: 'a.pdf' }))
  expect(await call('onedrive_read_file', { id: '01FILE' })).toMatchObject({ note: /reads text files/ })
  // Plain http, so the redirect is refused although it has a location. Two replies are queued
  // because reading takes two requests: one for the details, one for the content.
  const location = 'http://practice.files.1drv.com/01FILE'
  next.push(details({}), () => new Response(null, { status: 302, headers: { location } }))
  expect(await call('onedrive_read_file', { id: '01FILE' })).toBe(
    'Microsoft did not give a download link for that file.',
  )
})

// Each case replaces the one reply that the inbox listing waits for: a body that is not JSON, a
// timeout, and a rejected fetch.
it.each([
  ['no JSON', () => new Response('<html>'), 'Microsoft sent an answer Jarn could not read.'],
  ['none in time', timeout, 'Microsoft took too long to answer.'],
  ['none at all', () => Promise.reject(new TypeError('fetch failed')), 'Could not reach Microsoft.'],
])('returns an error when the reply to a list is %s', async (_what, answer, message) => {
  const { call, next } = open()
  next.push(answer)
  expect(await call('outlook_search_mail')).toBe(message)
})

it('refreshes a refused token for the scopes that were granted, and never for sending mail', async () => {
  const { call, calls, next, stored } = open()
  // The 401 answers the first request. The refresh is then `calls[1]`, and the repeated search
  // with the new token is `calls[2]`.
  next.push(() => new Response('', { status: 401 }))
  await call('outlook_search_mail')
  const form = new URLSearchParams(String(calls[1]?.body))
  expect(form.get('scope')).toBe('offline_access Mail.Read')
  expect(calls[2]?.headers.get('authorization')).toBe(`Bearer ${stored.accessToken}`)
})

it('signs in with a public client, through the name of this computer', async () => {
  const { send } = open()
  // `openBrowser` stores the sign-in address here and `wait` reads its `state` back, as a real
  // redirect would return it. The first value is replaced before use.
  let page = new URL('https://x.example')
  // Read anew at every `wait`, so assigning an error to it later makes the second sign-in fail
  // with the same request.
  let answer: Record<string, string> = { code: 'practice-e30' }
  const request: SignInRequest = {
    entry: {
      id: 'microsoft',
      name: 'Microsoft 365',
      icon: 'mcp',
      group: 'mail',
      endpoint: connection.endpoint,
      authModes: ['registered'],
      registeredClientId: 'jarn',
      scopeSets: { read: ['offline_access', 'Mail.Read'], write: ['Mail.ReadWrite', 'Mail.Send'] },
    },
    endpoint: connection.endpoint,
    readOnly: false,
    fetch: send,
    onMode: vi.fn(),
    signal: new AbortController().signal,
    async openBrowser(address) {
      page = new URL(address)
    },
    openCallback: async () => ({
      redirectUri: 'http://127.0.0.1:47824/callback',
      expect: vi.fn(),
      close: vi.fn(),
      wait: async () => new URLSearchParams({ ...answer, state: page.searchParams.get('state')! }),
    }),
  }
  const { connection: signedIn } = await signInMicrosoft(request)
  expect(signedIn).toMatchObject({ authMode: 'registered', account: 'ann@example.com' })
  expect(Object.fromEntries(page.searchParams)).toMatchObject({
    redirect_uri: 'http://localhost:47824/callback',
    scope: 'offline_access Mail.Read Mail.ReadWrite',
    prompt: 'select_account',
  })
  answer = { error: 'server_error' }
  await expect(signInMicrosoft(request)).rejects.toThrow('Microsoft refused the sign-in.')
})

it('keeps the granted scopes, in whichever form the reply gives them', () => {
  const full = 'https://graph.microsoft.com/Mail.Read'
  // Case is ignored and a full address matches by its ending. `openid` is dropped because it was
  // not asked for, and `Chat.Read` because it was not granted.
  expect(grantedScopes(['mail.read', 'Chat.Read'], `${full} openid`)).toEqual([full])
  // A reply without scopes is taken to grant what was asked.
  expect(grantedScopes(['Mail.Read'], undefined)).toEqual(['Mail.Read'])
})
