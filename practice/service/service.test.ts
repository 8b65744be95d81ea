import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { gzipSync } from 'node:zlib'
import { expect, it } from 'vitest'
import { parse } from 'yaml'
import type { TokenReply } from '../../src/shared/backend/protocol/accounts.ts'
import type { SkillRow } from '../../src/shared/backend/protocol/tables.ts'
import { serviceForTests } from './service.testing.ts'
import { startPracticeService } from './service.ts'

const service = serviceForTests()

it('lets everyone read and change their own rows only', async () => {
  const [ada, bob] = [await service.signUp('ada@example.com'), await service.signUp('bob@example.com')]
  const skills = '/rest/v1/jarn_user_skills'
  const skill = { user_id: ada.user.id, name: 'Letters', description: '', content: '# Be brief' }
  const created = await service.call(skills, {
    token: ada.access_token,
    body: skill,
    headers: { prefer: 'return=representation' },
  })
  const [row] = (await created.json()) as SkillRow[]

  // Bob sends a row that carries Ada's user_id, so the insert itself has to fail.
  expect((await service.call(skills, { token: bob.access_token, body: skill })).status).toBe(403)
  const own = `${skills}?id=eq.${row!.id}`
  // The replies to these two calls are not looked at. The lists below show that neither took
  // effect: a pause would drop the row from the status filter, and a deletion would remove it.
  await service.call(own, { method: 'PATCH', token: bob.access_token, body: { status: 'paused' } })
  await service.call(own, { method: 'DELETE', token: bob.access_token })
  const list = async (token?: string) =>
    (await service.call(`${skills}?status=in.(active)&order=updated_at.desc&select=name`, { token })).json()
  expect(await list(ada.access_token)).toEqual([{ name: 'Letters' }])
  expect(await list(bob.access_token)).toEqual([])
  // Without a token, call falls back to the public key, which stands for no user, so the answer is
  // an error and not an empty list.
  expect(await list()).toMatchObject({ error: 'no_session' })

  // The filter names Ada's id whoever asks. With Bob's token the result must be no row at all,
  // rather than a row with a null in it.
  const firstUse = async ({ access_token: token }: TokenReply) =>
    (
      await service.call(`/rest/v1/users?select=desktop_first_used_at&auth_user_id=eq.${ada.user.id}`, {
        token,
      })
    ).json()
  const event = {
    eventName: 'desktop_first_action',
    authUserId: ada.user.id,
    distinct_id: 'x',
    properties: {},
  }
  expect(await firstUse(ada)).toEqual([{ desktop_first_used_at: null }])
  await service.call('/functions/v1/extension-track-event', { token: ada.access_token, body: event })
  expect(await firstUse(ada)).toEqual([{ desktop_first_used_at: expect.any(String) }])
  expect(await firstUse(bob)).toEqual([])
})

it('traces an install back to a visit of the web site, and each visit to one install', async () => {
  await service.call('/site?utm_source=poster&ph_did=visitor-1&other=1')
  const look = async () =>
    (await service.call('/functions/v1/desktop-install-attribution', { body: { action: 'lookup' } })).json()
  expect(await look()).toMatchObject({ ok: true, attribution: { utm_source: 'poster' }, ph_did: 'visitor-1' })
  // The first lookup uses up the visit, so the same question now finds nothing to attribute.
  expect(await look()).toEqual({ ok: true })
})

it('keeps the choices of a device apart from those of an account of the same name', async () => {
  const { user, access_token: token } = await service.signUp('ada@example.com')
  const path = '/functions/v1/desktop-vibe-memory'
  await service.call(path, { token, body: { op: 'set_settings', patch: { use_case: 'work' } } })
  await service.call(`${path}/save_url`, {
    token,
    body: { label: 'Board', url: 'https://example.com/', project: 'Atlas' },
  })
  // Asking for a device leaves the token out, so the request comes from someone signed out who
  // only names a distinctId.
  const read = async (device?: string) =>
    (
      await service.call(path, {
        token: device ? undefined : token,
        body: { op: 'get_settings', distinctId: device },
      })
    ).json()
  expect(await read()).toEqual({ settings: { use_case: 'work' } })
  // The device goes by the very id of the account, and must still not see the account's use_case.
  expect(await read(user.id)).toEqual({ settings: {} })
  const addresses = await service.call(`${path}/urls`, { token })
  expect(await addresses.json()).toMatchObject({ projects: [{ name: 'Atlas', urls: [{ label: 'Board' }] }] })
})

it('stores each event once, and finds it by name', async () => {
  const event = (name: string, uuid: string) => ({
    event: name,
    uuid,
    timestamp: new Date().toISOString(),
    properties: { distinct_id: '$device:1' },
  })
  const batch = {
    api_key: 'jarn-practice-analytics-key',
    batch: [event('app_installed', 'a'), event('ask_ended', 'b')],
  }
  await service.call('/batch/', { body: batch })
  // The same two uuids are sent again. The reply is as good as the first, and the list of names
  // further down has each event once.
  expect(await (await service.call('/batch/', { body: batch })).json()).toEqual({ status: 1 })
  expect((await service.call('/batch/', { body: { ...batch, api_key: 'another' } })).status).toBe(401)

  // The envelope states the length in bytes, and "ä" takes two of them in UTF-8, so counting
  // characters would come out one short. JSON.stringify escapes the line break, which keeps the
  // item on one line.
  const error = JSON.stringify({ event_id: 'c', tags: { 'jarn.where': 'updater.error' }, message: 'ä\nb' })
  const envelope = `{"event_id":"c"}\n{"type":"event","length":${Buffer.byteLength(error)}}\n${error}\n{"type":"session"}\n{}\n`
  await service.call('/api/1/envelope/?sentry_key=jarn_practice_error_key', {
    body: gzipSync(envelope),
    headers: { 'content-encoding': 'gzip' },
  })
  // A negative length must end in a 400, not send the reading position backwards.
  const backwards = '{}\n{"type":"session","length":-33}\n{}'
  const refused = await service.call('/api/1/envelope/?sentry_key=jarn_practice_error_key', {
    body: Buffer.from(backwards),
  })
  expect(refused.status).toBe(400)
  const names = async (search = {}) => (await service.control.records(search)).map(({ name }) => name)
  // The newest comes first: the error arrived after the batch, and in the batch 'ask_ended'
  // followed 'app_installed'.
  expect(await names()).toEqual(['updater.error', 'ask_ended', 'app_installed'])
  // The search takes part of a name and ignores case.
  expect(await names({ name: 'INSTALL' })).toEqual(['app_installed'])
})

it('announces the update that was put into its folder last, and serves nothing else', async () => {
  const folder = join(service.folder, 'updates')
  mkdirSync(folder)
  writeFileSync(join(folder, 'Jarn-1.4.0-arm64-mac.zip'), 'the new one')
  const feed = parse(await (await service.call('/updates/latest-mac.yml')).text())
  // The version comes from the file name, and the size is the 11 bytes of 'the new one'.
  expect(feed).toMatchObject({ version: '1.4.0', path: 'Jarn-1.4.0-arm64-mac.zip', files: [{ size: 11 }] })
  expect(await (await service.call(`/updates/${feed.path}`)).text()).toBe('the new one')
  // The slash is encoded because fetch would otherwise resolve the two dots before sending.
  // 'constructor' is a name that plain objects inherit, and a lone '%' cannot be decoded.
  for (const name of ['latest.yml', '..%2Fservice.sqlite', 'constructor', '%'])
    expect((await service.call(`/updates/${name}`)).status, name).toBe(404)
})

it('refuses unknown requests with a clear message', async () => {
  const reply = await service.call('/functions/v1/desktop-nothing', { body: {} })
  expect([reply.status, await reply.json()]).toMatchObject([
    404,
    { error: 'unknown_endpoint', message: expect.stringContaining('/functions/v1/desktop-nothing') },
  ])
  // The headers given here are spread last in call, so this apikey replaces the public one.
  expect((await service.call('/functions/v1/tts', { headers: { apikey: 'another' }, body: {} })).status).toBe(
    401,
  )
  // As JSON this makes a body of 2,000,011 bytes, since the key, quotes and braces add ten.
  const large = { ask: 'x'.repeat(2_000_001) }
  const token = await service.token()
  expect((await service.call('/functions/v1/desktop-intent', { token, body: large })).status).toBe(413)
  await expect(startPracticeService({ port: service.port, folder: service.folder })).rejects.toThrow(
    `Port ${service.port} is taken`,
  )
})
