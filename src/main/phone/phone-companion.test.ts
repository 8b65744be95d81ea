/*
 * Puts the phone companion through pairing, removal, outages and restarts, with a simulated world
 * in place of the service, the channel and the user's answers. Before each test the companion is
 * launched and switched on, so the link is ready and `code-1` is out. A test then lets a phone
 * send events, or calls the channel's listener itself, and compares what the phone heard, what
 * reached `world.received` and what the status says. Time moves only when a test moves it, and
 * 60_000 ms is enough for the companion to load the phone list again.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { createPhoneWorld } from './companion.testing.ts'

const ACK = { type: 'pair.ack', machineName: 'Ana’s Mac', os: 'macOS' }
const HELLO = { type: 'pair.hello' }
const MESSAGE = { type: 'user.message', text: 'open Notes' }
const REMOVED = { type: 'pair.reject', reason: 'This phone was removed on the computer.' }

let world: ReturnType<typeof createPhoneWorld>
/**
 * Launching again on the same `world` plays a restart: the stored decisions and the service's rows
 * are still there, while the connections are gone.
 */
let companion: ReturnType<typeof world.launch>

/** Lets everything finish that waits for no clock. */
const settle = () => vi.advanceTimersByTimeAsync(0)

beforeEach(async () => {
  vi.useFakeTimers({
    now: Date.UTC(2026, 0, 5),
    toFake: ['setTimeout', 'setInterval', 'clearTimeout', 'clearInterval', 'Date'],
  })
  world = createPhoneWorld()
  companion = world.launch()
  // Switching on starts `connect` without waiting for it, so the link is ready only after
  // `settle`.
  companion.setPhoneCompanionEnabled(true)
  await settle()
})

/** A phone that the user has let in and that is connected. */
async function connectPhone(id = 'p1') {
  const phone = world.pairPhone(id)
  // The companion has not listed this phone yet. The hello makes it load the list first, and then
  // ask, approve and greet.
  phone.send(HELLO)
  await settle()
  expect(phone.heard()).toEqual([ACK])
  return phone
}

test('lets a new phone in after one question, and takes its events from then on', async () => {
  const answer = Promise.withResolvers<boolean>()
  world.user.allows = () => answer.promise
  const phone = world.pairPhone('p1')
  // Both hellos wait for the same question. The message comes from a phone that is not approved
  // yet, so it is dropped and not kept for after the yes.
  for (const event of [HELLO, HELLO, MESSAGE]) phone.send(event)
  await settle()
  expect(phone.heard()).toEqual([])
  answer.resolve(true)
  await settle()
  expect(world.user.questions).toEqual(['Allow "Phone p1" to use Jarn on this computer?'])
  expect(phone.heard()).toEqual([ACK])
  expect(world.received).toEqual([])

  // Sealed once and delivered twice: the second copy of the same envelope must have no effect.
  const sealed = phone.seal(MESSAGE)
  for (const _ of [1, 2]) world.channel().listener.onMessage(sealed)
  await settle()
  expect(world.received).toEqual([MESSAGE])
  // `code-1` came with the launch. The phone that asked used it up, so the answer brought
  // `code-2`.
  expect(companion.phoneCompanionStatus()).toMatchObject({
    link: 'ready',
    code: 'code-2',
    connected: 'Phone p1',
    phones: [{ id: 'p1', approved: true }],
  })
})

test('rejects a phone that the user declines, and revokes it', async () => {
  world.user.allows = async () => false
  const phone = world.pairPhone('p1')
  phone.send(HELLO)
  await settle()
  expect(phone.heard()).toEqual([{ type: 'pair.reject', reason: 'Declined on the computer.' }])
  expect(phone.row).toMatchObject({ revoked: true })
  // The phone now counts as revoked, so this hello is dropped before it can lead to a second
  // question.
  phone.send(HELLO)
  await settle()
  expect(world.user.questions).toHaveLength(1)
  expect(companion.phoneCompanionStatus()).toMatchObject({ phones: [], code: 'code-2' })
})

test('asks about a phone that only the service has approved', async () => {
  // The service's `approved` is not enough: without a yes stored here for this key, the phone is
  // read as not approved.
  world.pairPhone('p1', { approved: true }).send(HELLO)
  await settle()
  expect(world.user.questions).toHaveLength(1)
})

test('answers a phone that was let in earlier without a question, and needs its hello after each launch', async () => {
  const phone = await connectPhone()
  companion.stop()
  expect(phone.heard()).toEqual([ACK, { type: 'pair.bye' }])
  await world.launch().connect()
  // The stored yes makes the phone approved, but it has not said hello to this launch, so it is
  // not connected and its message is dropped.
  phone.send(MESSAGE)
  await settle()
  phone.send(HELLO)
  await settle()
  expect(phone.heard()).toEqual([ACK])
  expect(world.received).toEqual([])
  expect(world.user.questions).toHaveLength(1)
})

test('keeps a phone removed while the service is down, and reports the removal later', async () => {
  const phone = await connectPhone()
  // Only the revocation fails. The list still loads, and shows the phone as not revoked, so the
  // removal rests on what is stored here.
  world.service.refuse = { action: 'device.revoke', status: 503, body: {} }
  expect(companion.removePhone('p1').phones).toEqual([])
  expect(phone.heard()).toEqual([ACK, REMOVED])

  companion.stop()
  companion = world.launch()
  await companion.connect()
  for (const event of [HELLO, MESSAGE]) phone.send(event)
  await settle()
  expect(phone.heard()).toEqual([])
  expect(companion.phoneCompanionStatus().phones).toEqual([])

  world.service.refuse = undefined
  // The next refresh finds the phone still marked as removed here, and reports it again. Once that
  // succeeds, the mark is deleted.
  await vi.advanceTimersByTimeAsync(60_000)
  expect(phone.row).toMatchObject({ revoked: true })

  // With a new code the same phone may ask again.
  Object.assign(phone.row, { revoked: false, approved: false })
  // The companion still holds the phone as revoked, and a hello loads the list only for an unknown
  // id. So a refresh has to come first.
  await vi.advanceTimersByTimeAsync(60_000)
  phone.send(HELLO)
  await settle()
  expect(world.user.questions).toHaveLength(2)
})

test('asks again about a phone whose key has changed, and sends it nothing until then', async () => {
  const phone = await connectPhone()
  phone.changeKey()
  // The refresh brings the new key. The stored yes holds for the old one, so the phone loses its
  // approval and its connection.
  await vi.advanceTimersByTimeAsync(60_000)
  await companion.emit({ type: 'live.frame' })
  phone.send(MESSAGE)
  await settle()
  expect(phone.heard()).toEqual([])
  expect(world.received).toEqual([])
  phone.send(HELLO)
  await settle()
  expect(world.user.questions).toHaveLength(2)
  expect(phone.heard()).toEqual([ACK])
})

test('asks again when the service could not be told of the yes', async () => {
  // The yes is stored only after the service has accepted it. When that call fails, nothing is
  // stored and the phone hears nothing, so its next hello leads to a new question.
  world.service.refuse = { action: 'device.approve', status: 503, body: {} }
  const phone = world.pairPhone('p1')
  phone.send(HELLO)
  await settle()
  expect(phone.heard()).toEqual([])
  world.service.refuse = undefined
  await vi.advanceTimersByTimeAsync(5000)
  phone.send(HELLO)
  await settle()
  expect(phone.heard()).toEqual([ACK])
  expect(world.user.questions).toHaveLength(2)
})

test('does not let a phone in whose key changed during the question', async () => {
  const answer = Promise.withResolvers<boolean>()
  world.user.allows = () => answer.promise
  const phone = world.pairPhone('p1')
  phone.send(HELLO)
  await settle()
  phone.changeKey()
  await vi.advanceTimersByTimeAsync(60_000)
  // The yes was given for the old key. `approve` compares it with the listed key and stops before
  // it calls the service, which is why the row stays unapproved.
  answer.resolve(true)
  await settle()
  expect(phone.heard()).toEqual([])
  expect(phone.row.approved).toBe(false)
})

test('ignores a list that was on its way when the phone was removed', async () => {
  await connectPhone()
  const listed = Promise.withResolvers<void>()
  world.service.before = async (action) => (action === 'devices.list' ? listed.promise : undefined)
  await vi.advanceTimersByTimeAsync(60_000)
  // The removal is stored at once, but its report waits in the queue behind the held list. That
  // list still brings the phone as not revoked, and the stored removal overrules it.
  companion.removePhone('p1')
  listed.resolve()
  await settle()
  expect(companion.phoneCompanionStatus()).toMatchObject({ connected: null, phones: [] })
})

test('closes the channel at sign-out, and opens that of the next account', async () => {
  await connectPhone()
  world.user.token = null
  // There is no `settle` after this call, since the channel must be closed and the status emptied
  // by the time it returns.
  companion.accountChanged(false)
  expect(world.channel().open).toBe(false)
  expect(companion.phoneCompanionStatus()).toMatchObject({
    link: 'signed-out',
    code: '',
    codeExpiresAt: 0,
    connected: null,
    phones: [],
  })
  world.user.token = 'another'
  world.service.devices = []
  companion.accountChanged(true)
  await settle()
  expect(world.channels.map(({ open }) => open)).toEqual([false, true])
  expect(companion.phoneCompanionStatus()).toMatchObject({ link: 'ready', connected: null, phones: [] })
})

test('sends a phone that comes back what it has missed', async () => {
  const phone = await connectPhone()
  await companion.emit({ type: 'run.end', runId: 'earlier' })
  await vi.advanceTimersByTimeAsync(1000)
  phone.send(MESSAGE)
  await settle()
  const { listener } = world.channel()
  listener.onPresence(new Set(['desktop', 'phone:p1']))
  // A phone counts as gone when it was in the presence before and no longer is, so it takes both
  // calls to make it leave.
  listener.onPresence(new Set(['desktop']))
  await companion.emit({ type: 'live.frame' })
  await companion.emit({ type: 'run.end', runId: 'missed' })
  expect(phone.heard()).toHaveLength(2)
  await vi.advanceTimersByTimeAsync(60_000)
  phone.send(HELLO)
  await settle()
  // Of the two events sent while it was away, the phone gets only the end of the run, after the
  // greeting. The live frame is not sent later, and `earlier` had already arrived.
  expect(phone.heard().slice(2)).toEqual([ACK, { type: 'run.end', runId: 'missed' }])

  phone.send({ type: 'pair.bye' })
  // Nothing was sent between the goodbye and this hello, so only the greeting may follow.
  phone.send(HELLO)
  await settle()
  expect(phone.heard().slice(4)).toEqual([ACK])
})

test('sends the phones again what an outage of its own connection swallowed', async () => {
  const phone = await connectPhone()
  const ended = { type: 'run.end', runId: 'missed' }
  const { listener } = world.channel()
  const outage = async () => {
    // `error` leaves the channel and its listener in place, so the same listener can report
    // `ready` again. Only `closed` leads to a new connection.
    listener.onState('error')
    world.isOnline = false
    await companion.emit(ended)
    await vi.advanceTimersByTimeAsync(20 * 60_000)
    world.isOnline = true
    listener.onState('ready')
  }
  await outage()
  expect(phone.heard()).toEqual([ended])

  // The phone left meanwhile, and comes back after hours.
  listener.onPresence(new Set(['desktop', 'phone:p1']))
  phone.send(MESSAGE)
  await settle()
  await outage()
  // The presence shows only after the outage that the phone is gone. What was sent again at
  // `ready` can't count as received, so the hello hours later must bring it once more.
  listener.onPresence(new Set(['desktop']))
  await vi.advanceTimersByTimeAsync(3 * 60 * 60_000)
  phone.send(HELLO)
  await settle()
  expect(phone.heard().slice(-2)).toEqual([ACK, ended])
})

test('sends a phone that was removed and is let in again nothing from between', async () => {
  const phone = await connectPhone()
  companion.removePhone('p1')
  await settle()
  await companion.emit({ type: 'run.end', runId: 'of another phone' })
  // The row now looks as if the phone had been paired anew. This works because `settle` let the
  // removal be confirmed. A phone still marked as removed would stay revoked after the refresh.
  Object.assign(phone.row, { revoked: false, approved: false })
  await vi.advanceTimersByTimeAsync(60_000)
  phone.send(HELLO)
  await settle()
  expect(phone.heard()).toEqual([ACK, REMOVED, ACK])
})

test('removes a phone that has a malformed key', async () => {
  world.pairPhone('p1', { publicKey: 'no key' })
  // Without this refresh the phone would not be listed, `removePhone` would skip it, and the test
  // would pass without trying the key.
  await vi.advanceTimersByTimeAsync(60_000)
  expect(companion.removePhone('p1').phones).toEqual([])
})

test('refuses a message that had its effect before a restart', async () => {
  const phone = await connectPhone()
  const sealed = phone.seal(MESSAGE)
  world.channel().listener.onMessage(sealed)
  await settle()
  expect(world.received).toHaveLength(1)
  companion.stop()
  await world.launch().connect()
  phone.send(HELLO)
  await settle()
  // The phone is approved and connected again, so only a memory of accepted messages that outlives
  // the restart can stop this one.
  world.channel().listener.onMessage(sealed)
  await settle()
  expect(world.received).toHaveLength(1)
})

test('drops a phone that leaves the channel, and one that says goodbye', async () => {
  const [first, second] = [await connectPhone('p1'), await connectPhone('p2')]
  const { listener } = world.channel()
  // `p2` has not appeared in the presence yet, so its absence here does not drop it. With two
  // phones connected, the name is that of the later one.
  listener.onPresence(new Set(['desktop', 'phone:p1']))
  expect(companion.connectedName()).toBe('Phone p2')
  second.send({ type: 'pair.bye' })
  await settle()
  expect(companion.connectedName()).toBe('Phone p1')
  listener.onPresence(new Set(['desktop']))
  expect(companion.connectedName()).toBeNull()
  // The phone is still approved, but an event counts only while the phone is connected.
  first.send(MESSAGE)
  await settle()
  expect(world.received).toEqual([])
})

// The status is 401 in all four cases, so the body decides. A known code means signed out, whether
// it stands in `code` or in `error`, and anything else is a plain error.
test.each([
  [{ error: 'Sign in required', code: 'reauth' }, 'signed-out'],
  [{ error: 'auth_required' }, 'signed-out'],
  [{ code: 'overloaded' }, 'error'],
  [{}, 'error'],
])('after the refusal %o the link is "%s", until a later attempt succeeds', async (body, link) => {
  world.service.refuse = { action: 'desktop.register', status: 401, body }
  companion.setPhoneCompanionEnabled(true)
  await settle()
  expect(companion.phoneCompanionStatus().link).toBe(link)
  world.service.refuse = undefined
  // The timer alone brings the link back after 30 s. The status was read right after the attempt,
  // too early to start one of its own.
  await vi.advanceTimersByTimeAsync(30_000)
  expect(companion.phoneCompanionStatus().link).toBe('ready')
})

test('renews the code shortly before it ends, also after a failure', async () => {
  expect(companion.phoneCompanionStatus().code).toBe('code-1')
  await vi.advanceTimersByTimeAsync(590_000)
  world.service.refuse = { action: 'code.create', status: 500, body: {} }
  // Each read returns the status from before the renewal that it starts. This one starts the
  // renewal that fails, the next one the renewal that succeeds, and the third shows `code-2`.
  companion.phoneCompanionStatus()
  await settle()
  world.service.refuse = undefined
  companion.phoneCompanionStatus()
  await settle()
  expect(companion.phoneCompanionStatus().code).toBe('code-2')
})

test('switched off, it closes the channel and calls nobody', async () => {
  expect(companion.setPhoneCompanionEnabled(false)).toMatchObject({ enabled: false, link: 'off', code: '' })
  expect(world.channel().open).toBe(false)
  const { length } = world.service.calls
  // Long enough for several refreshes and retries, so a timer left running would show up as a
  // call.
  await vi.advanceTimersByTimeAsync(600_000)
  expect(world.service.calls).toHaveLength(length)
})
