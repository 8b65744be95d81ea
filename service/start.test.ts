/*
 * Starts the real service on a free port with its own temporary folder and checks it over HTTP:
 * accounts, password recovery, the host check and the functions that need a model. `start` signs a
 * user up and returns a `post` that acts as that user; `startWithModel` adds a scripted model that
 * records the requests it receives. Tests that need a signed-out caller override the authorization
 * header with the public key.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { request } from 'undici'
import { expect, it, onTestFinished, vi } from 'vitest'
import { startScriptedModel } from '../practice/model/server.ts'
import type { TokenReply } from '../src/shared/backend/protocol/accounts.ts'
import { HANDS_TOOLS } from '../src/shared/computer-use/hands-tools.ts'
import { type ModelSettings, SERVICE_DEFAULTS, type ServiceSettings } from './settings.ts'
import { startService } from './start.ts'

const { publicKey } = SERVICE_DEFAULTS
/**
 * One body that serves for all the model functions below.
 */
const ASK = {
  ask: 'Hello',
  situation: { tools: ['answer'] },
  messages: [{ role: 'user', content: [{ type: 'text', text: 'Hello' }] }],
}
const MODEL_FUNCTIONS = [
  'desktop-loop/loop',
  'desktop-loop',
  'desktop-intent',
  'desktop-answer',
  'desktop-computer-turn',
]

/** Starts the service without its practice parts, and signs a user up. */
async function start(settings: Partial<ServiceSettings> = {}) {
  // A fresh folder for each start keeps the accounts of one test out of the next, so each can sign
  // up the same address.
  const folder = mkdtempSync(join(tmpdir(), 'service-'))
  const { port, close } = await startService({ port: 0, folder, log() {}, ...settings })
  // The service must close before its folder goes, since the database lies in it.
  onTestFinished(async () => {
    await close()
    rmSync(folder, { recursive: true })
  })
  // `post` reads this variable at each call. The sign-up goes out with the public key, and
  // whatever follows carries the user's access token.
  let token = publicKey
  async function post(path: string, body: object, headers: Record<string, string> = {}) {
    const reply = await fetch(`http://127.0.0.1:${port}${path}`, {
      method: 'POST',
      headers: { apikey: publicKey, authorization: `Bearer ${token}`, ...headers },
      body: JSON.stringify(body),
    })
    // Merges the status into the JSON body so that one object can be matched. A reply that isn't
    // JSON makes the call throw.
    return { status: reply.status, ...((await reply.json()) as object) }
  }
  const session = await post('/auth/v1/signup', { email: 'ada@example.com', password: 'a good secret' })
  token = (session as unknown as TokenReply).access_token
  return post
}

async function startWithModel(changes: Partial<ModelSettings>) {
  const model = await startScriptedModel()
  onTestFinished(model.close)
  // `changes` come last, so a test can replace single settings of the scripted model, even with
  // undefined.
  return { model, post: await start({ model: { ...model.settings, ...changes } }) }
}

it('has no practice endpoints, sends no mail and has no judge', async () => {
  const post = await start()
  for (const path of ['/control/reset', '/provider', '/site', '/batch/'])
    expect(await post(path, {})).toMatchObject({ status: 404 })
  // Recovery answers 501 here because no `openPage` is given; the next test passes one.
  expect(await post('/auth/v1/recover', { email: 'ada@example.com' })).toMatchObject({ status: 501 })
  expect(await post('/functions/v1/desktop-judge', {})).toMatchObject({ status: 503, error: 'unconfigured' })
})

it('replaces a forgotten password on a page that opens in the browser, whose link is in no reply and no log', async () => {
  const pages: string[] = []
  const log: string[] = []
  const post = await start({ openPage: (page) => pages.push(page), log: (line) => log.push(line) })
  const recover = (email: string) => post('/auth/v1/recover', { email })
  // An unknown address gets the same reply as a known one, so the reply doesn't tell who has an
  // account. Only the list of opened pages shows the difference.
  expect(await recover('nobody@example.com')).toEqual({ status: 200, in_browser: true })
  expect(pages).toEqual([])
  expect(await recover('ada@example.com')).toEqual({ status: 200, in_browser: true })

  const token = new URL(pages[0]!).searchParams.get('token')!
  const choose = (password: string) =>
    fetch(pages[0]!, { method: 'POST', body: new URLSearchParams({ token, password }) })
  expect(await (await choose('another secret')).text()).toContain('Your password is changed')
  // The link works once: a second use of its token gets 410 and must not change the password
  // again.
  expect((await choose('a third secret')).status).toBe(410)
  // Signs in with the public key, as a signed-out user would, in place of the token that `post`
  // would send.
  const signIn = (password: string) =>
    post(
      '/auth/v1/token?grant_type=password',
      { email: 'ada@example.com', password },
      { authorization: `Bearer ${publicKey}` },
    )
  expect(await signIn('another secret')).toMatchObject({ status: 200 })
  expect(await signIn('a good secret')).toMatchObject({ status: 400 })
  // The token in the link is enough to set a new password, so it must not reach the log.
  expect(log.join()).not.toContain(token)
})

it("keeps a signed-in user's request for a service", async () => {
  const post = await start()
  const path = '/functions/v1/desktop-connector-request'
  const wish = { name: 'Basecamp', note: 'To-dos, please', source: 'input' }
  // The order of the three calls shows the checks one by one: no user, then an empty name, then a
  // valid request.
  expect(await post(path, wish, { authorization: `Bearer ${publicKey}` })).toMatchObject({ status: 401 })
  expect(await post(path, { ...wish, name: '' })).toMatchObject({ status: 400 })
  expect(await post(path, wish)).toEqual({ status: 200, ok: true })
})

it('refuses a request that reaches it under another host name', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'service-'))
  // Calls `startService` directly, because `start` would sign the user up under the normal host
  // name first.
  const { port, close } = await startService({ port: 0, folder, log() {} })
  onTestFinished(() => close().then(() => rmSync(folder, { recursive: true })))
  // The connection goes to this machine and the sign-up itself is valid; only the Host header
  // differs, so the 403 can come from nothing else. Undici's `request` lets the test set that
  // header.
  const { statusCode } = await request(`http://127.0.0.1:${port}/auth/v1/signup`, {
    method: 'POST',
    headers: { apikey: publicKey, host: `shop.example:${port}` },
    body: JSON.stringify({ email: 'ada@example.com', password: 'a good secret' }),
  })
  expect(statusCode).toBe(403)
})

it.each(MODEL_FUNCTIONS)('answers %s with 401 when signed out and with 503 without a model', async (name) => {
  const post = await start()
  const path = `/functions/v1/${name}`
  // No model is set in either call, so the 401 shows that the sign-in is checked before the model.
  expect(await post(path, ASK, { authorization: `Bearer ${publicKey}` })).toMatchObject({ status: 401 })
  expect(await post(path, ASK)).toMatchObject({ status: 503, error: 'no_model' })
})

// The columns are the title, the configured model name, additions to the body, the tier header and
// the expected model. Together they show the precedence: a configured name beats everything, and
// `fast` beats the tier, so `fast` with "best" still gives the Haiku model.
it.each<[string, string | undefined, object, string, string]>([
  ['the default', undefined, {}, '', 'claude-sonnet-5-5'],
  ["the user's tier", undefined, {}, 'best', 'claude-opus-5-5'],
  ['a name in the table', undefined, { model: 'claude-haiku-5-5' }, '', 'claude-haiku-5-5'],
  ['the default for a name outside the table', undefined, { model: 'costly-1' }, '', 'claude-sonnet-5-5'],
  ['the fast model for a quick lane', undefined, { fast: true }, 'best', 'claude-haiku-5-5'],
  ['the configured model', 'local-1', { model: 'claude-haiku-5-5' }, 'best', 'local-1'],
])('asks for %s', async (_, name, body, tier, expected) => {
  const { model, post } = await startWithModel({ name })
  await post('/functions/v1/desktop-loop/loop', { ...ASK, ...body }, { 'x-jarn-model': tier })
  // Matching against a list of one also proves that the model was asked exactly once.
  expect(model.requests()).toMatchObject([{ body: { model: expected } }])
})

it("uses the configured key and address whatever the SDK's variables say, and can withhold the toolset", async () => {
  // The SDK falls back to these variables when it is given no key or address. Nothing of the test
  // listens at that address, so a fallback would leave the scripted model without a request.
  vi.stubEnv('ANTHROPIC_API_KEY', 'another-key')
  vi.stubEnv('ANTHROPIC_BASE_URL', 'http://127.0.0.1:1')
  onTestFinished(() => void vi.unstubAllEnvs())
  const { model, post } = await startWithModel({ key: 'my-key', toolset: false })
  await post('/functions/v1/desktop-computer-turn', ASK)
  const [request] = model.requests()
  expect(request?.key).toBe('my-key')
  // Without the vendor's toolset the model is offered exactly the tools of `HANDS_TOOLS`, in the
  // same order.
  expect(request?.body.tools.map(({ name }) => name)).toEqual(Object.keys(HANDS_TOOLS))
})

it('sends attached pictures to the model, and refuses a mode that it does not have', async () => {
  const { model, post } = await startWithModel({})
  const picture = 'data:image/jpeg;base64,/9j/4AAQ'
  // The same picture is sent as an attachment and as the one pointed at. Both must arrive, hence
  // two images below.
  const attached = { text: 'a note', images: [picture], pointing: picture }
  expect(await post('/functions/v1/desktop-answer', { ask: 'What is this?', attached })).toMatchObject({
    success: true,
  })
  const { body, text } = model.requests()[0]!
  expect(text).toContain('a note')
  expect(body.messages[0]!.content.filter(({ type }) => type === 'image')).toHaveLength(2)
  // Plain objects inherit a property named "constructor", so a bare lookup in a table of modes
  // would find something. The service must still call the mode unknown.
  expect(await post('/functions/v1/desktop-answer', { ask: 'x', mode: 'constructor' })).toMatchObject({
    error: 'unknown_mode',
  })
})
