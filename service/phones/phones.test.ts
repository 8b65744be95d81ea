/*
 * Runs the real service on a local port and tests pairing over HTTP and channels over websockets.
 * `start` gives each test its own service and folder and returns `signUp`, whose accounts carry
 * their token into `pair`, `signOut` and `join`. The first test follows a code from creation to a
 * revoked phone, with a second account trying the same ids and codes. The second test lets two
 * members and a stranger join one computer's channel, then checks presence, messages and the
 * effect of signing out.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { RealtimeClient } from '@supabase/realtime-js'
import { expect, onTestFinished, test } from 'vitest'
import { soon } from '../../tests/soon.testing.ts'
import { SERVICE_DEFAULTS } from '../settings.ts'
import { startService } from '../start.ts'

const { publicKey } = SERVICE_DEFAULTS

async function start() {
  const folder = mkdtempSync(join(tmpdir(), 'service-'))
  // Port 0 lets the system choose a free port, so services of several tests can run side by side.
  const { port, close } = await startService({ port: 0, folder, log() {} })
  // The service must be closed before its folder is removed, because it may still have files open
  // there.
  onTestFinished(async () => {
    await close()
    rmSync(folder, { recursive: true })
  })
  const address = `127.0.0.1:${port}`

  async function post(path: string, token: string, body: object) {
    const reply = await fetch(`http://${address}${path}`, {
      method: 'POST',
      headers: { apikey: publicKey, authorization: `Bearer ${token}` },
      body: JSON.stringify(body),
    })
    // An empty body is read as `{}`, so a reply without content still yields an object with its
    // status.
    return { status: reply.status, ...JSON.parse((await reply.text()) || '{}') }
  }

  /** A new account. */
  return async function signUp(email: string) {
    const session = await post('/auth/v1/signup', publicKey, { email, password: 'a good secret' })
    const token: string = session.access_token
    return {
      pair: (body: object) => post('/functions/v1/companion-pair', token, body),
      signOut: () => post('/auth/v1/logout', token, {}),

      /** Joins as the application and the phones do. */
      join(desktopId: string, key: string) {
        const client = new RealtimeClient(`ws://${address}/realtime/v1`, {
          params: { apikey: publicKey },
          accessToken: async () => token,
          vsn: '1.0.0',
        })
        onTestFinished(() => void client.disconnect())
        const states: string[] = []
        const heard: unknown[] = []
        const channel = client.channel(`companion:${desktopId}`, {
          config: { private: true, presence: { key } },
        })
        channel
          .on('broadcast', { event: 'note' }, ({ payload }) => heard.push(payload))
          .on('presence', { event: 'sync' }, () => {})
        // The token has to be set before the channel subscribes, because a private channel is
        // joined with it.
        void client.setAuth().then(() =>
          channel.subscribe((state) => {
            states.push(state)
            // Presence can only be announced once the channel is joined. `present` lists a member
            // by the `key` given above after this call.
            if (state === 'SUBSCRIBED') void channel.track({})
          }),
        )
        return {
          states,
          heard,
          // Sorted, because the order in which members appear depends on who joined first.
          present: () => Object.keys(channel.presenceState()).sort(),
          say: (payload: object) => channel.send({ type: 'broadcast', event: 'note', payload }),
          leave: () => client.disconnect(),
        }
      },
    }
  }
}

const DESKTOP = { action: 'desktop.register', desktopId: null, name: 'Ana’s Mac', publicKey: 'desktop key' }
const PHONE = { action: 'code.claim', name: 'Ana’s phone', platform: 'ios', publicKey: 'phone key' }

test('pairs a phone by a code that works once, for its own account only', async () => {
  const signUp = await start()
  const [ana, eve] = [await signUp('ana@example.com'), await signUp('eve@example.com')]
  const { desktopId } = await ana.pair(DESKTOP)
  expect(await ana.pair(DESKTOP)).toMatchObject({ desktopId })
  // A known id with a new key keeps the id and replaces the key, which is why the claim below
  // returns 'new key'.
  expect(await ana.pair({ ...DESKTOP, desktopId, publicKey: 'new key' })).toMatchObject({ desktopId })
  // Eve sends Ana's id but gets one of her own, so Ana's computer cannot be taken over by naming
  // it.
  expect((await eve.pair({ ...DESKTOP, desktopId })).desktopId).not.toBe(desktopId)

  const old = await ana.pair({ action: 'code.create', desktopId })
  const { code } = await ana.pair({ action: 'code.create', desktopId })
  // The second code has replaced the first, although the first has not run out of time.
  expect(await ana.pair({ ...PHONE, code: old.code })).toMatchObject({ status: 404 })
  // Eve's failed try must not use up the code: Ana claims the same one successfully on the next
  // line.
  expect(await eve.pair({ ...PHONE, code })).toMatchObject({ status: 404 })
  const { deviceId, ...desktop } = await ana.pair({ ...PHONE, code })
  expect(desktop).toEqual({ status: 200, desktopId, desktopName: 'Ana’s Mac', publicKey: 'new key' })
  expect(await ana.pair({ ...PHONE, code })).toMatchObject({ status: 404 })

  const devices = async () => (await ana.pair({ action: 'devices.list', desktopId })).devices
  expect(await devices()).toMatchObject([
    { id: deviceId, name: 'Ana’s phone', approved: false, revoked: false },
  ])
  for (const action of ['device.approve', 'device.revoke'])
    expect(await eve.pair({ action, deviceId })).toMatchObject({ status: 404 })
  for (const action of ['devices.list', 'code.create'])
    expect(await eve.pair({ action, desktopId })).toMatchObject({ status: 404 })
  await ana.pair({ action: 'device.approve', deviceId })
  expect(await devices()).toMatchObject([{ approved: true }])
  await ana.pair({ action: 'device.revoke', deviceId })
  // Approving after a revocation is accepted but changes nothing, so the list below still shows
  // the phone as revoked and not approved.
  await ana.pair({ action: 'device.approve', deviceId })
  expect(await devices()).toMatchObject([{ approved: false, revoked: true }])
})

test('passes messages between the members of a channel, which only its owner can join', async () => {
  const signUp = await start()
  const [ana, eve] = [await signUp('ana@example.com'), await signUp('eve@example.com')]
  const { desktopId } = await ana.pair(DESKTOP)
  const desktop = ana.join(desktopId, 'desktop')
  const phone = ana.join(desktopId, 'phone:p1')
  const stranger = eve.join(desktopId, 'phone:p2')
  await soon(desktop.present).toEqual(['desktop', 'phone:p1'])
  await soon(phone.present).toEqual(['desktop', 'phone:p1'])
  // Waiting for the refusal first makes the empty `heard` of the stranger meaningful: the join has
  // already been decided by then.
  await soon(() => stranger.states).toContain('CHANNEL_ERROR')

  await phone.say({ text: 'hello' })
  await soon(() => desktop.heard).toEqual([{ text: 'hello' }])
  // The sender does not hear its own message, since the channel does not ask for that in its
  // `broadcast` settings.
  expect([phone.heard, stranger.heard]).toEqual([[], []])

  void phone.leave()
  await soon(desktop.present).toEqual(['desktop'])
  // The sign-out has to reach a channel that was joined earlier with a then valid token. The
  // desktop sends once more, and its channel must end in an error.
  await ana.signOut()
  await desktop.say({ text: 'after the sign-out' })
  await soon(() => desktop.states).toContain('CHANNEL_ERROR')
})
