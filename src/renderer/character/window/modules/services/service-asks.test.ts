/*
 * Drives asks about connected services through a full window, with the main process scripted to
 * list, answer and connect. A typical case asks, gets a card with an offer, replies to it, and
 * then checks which calls were made and what the island shows. Empty requests mean that the ask
 * was settled without the loop, while one request means that it was handed over. Sign-ins that
 * finish elsewhere are played by emitting the resume event by hand.
 */
import { expect, it } from 'vitest'
import type { ConnectorAskResult } from '../../../../../shared/connectors/asks.ts'
import { CONNECTOR_WALK_OFFER } from '../../../../../shared/connectors/asks.ts'
import type { ConnectorView } from '../../../../../shared/connectors/views.ts'
import { CONNECTIONS_WINDOW_IPC } from '../../../../../shared/ipc/connections-window.ts'
import { CONNECTORS_IPC } from '../../../../../shared/ipc/connectors.ts'
import { IPC_DOMAIN } from '../../../../../shared/ipc/ipc.ts'
import { openWindow } from '../../app.testing.ts'

const { connectors, island } = IPC_DOMAIN
const ASK = 'Show my Linear issues'

/**
 * Without overrides the service has no connection, so tests that need a connected one pass it in.
 */
const view = (fields: Partial<ConnectorView> = {}): ConnectorView => ({
  service: 'linear',
  name: 'Linear',
  icon: 'linear',
  group: 'planning',
  ...fields,
})
const connection = {
  id: 'c1',
  readOnly: true,
  scopes: [],
  connectedAt: 1,
  needsReauth: false,
}
const answered = (text: string, more: object = {}): ConnectorAskResult => ({
  outcome: 'answered',
  text,
  writeProposed: false,
  toolCalls: 1,
  costUsd: 0,
  ms: 1,
  ...more,
})

async function setUp(shown: ConnectorView, results: (ConnectorAskResult | Promise<ConnectorAskResult>)[]) {
  // Held in an object because the list handler reads it on each call, so a test can change the
  // service midway.
  const state = { shown }
  const page = await openWindow((main) => {
    main.answer(connectors, CONNECTORS_IPC.list, () => [state.shown])
    // Results are taken in order at call time, which lets a test push more after the window is
    // open. A promise may stand in for a slow answer.
    main.answer(connectors, CONNECTORS_IPC.ask, () => results.shift()!)
    main.answer(connectors, CONNECTORS_IPC.connect, () => ({ ok: true }))
  })
  // A function, so that the ten minutes (600,000 ms) count from when the offer is made and not
  // from the setup.
  const parked = () => ({
    parked: { id: 'park-1', service: 'linear', name: 'Linear', expiresAt: Date.now() + 600_000 },
  })
  return { page, state, parked }
}

it('offers to connect the service, and runs the ask once after the sign-in', async () => {
  const results: ConnectorAskResult[] = []
  const { page, state, parked } = await setUp(view(), results)
  results.push(answered("Linear isn't connected yet.", parked()), answered('You have 2 open issues.'))
  await page.ask(ASK)
  expect(page.island()).toMatchObject({
    answer: "Linear isn't connected yet.",
    answerAction: { kind: 'connect', label: 'Connect Linear', parkId: 'park-1', service: 'linear' },
  })

  // This is no yes or no, but a bare "connect" is accepted as a yes to an offer without a hold.
  await page.ask('connect')
  expect(page.main.calls(connectors, CONNECTORS_IPC.connect)).toEqual([['linear']])
  // The list must show the connection before the resume event, because the ask is run again from
  // there.
  state.shown = view({ connection })
  page.main.emit(connectors, CONNECTORS_IPC.resume, {
    id: 'park-1',
    service: 'linear',
    name: 'Linear',
    ok: true,
    ask: ASK,
    verb: 'read',
  })
  await page.wait()
  expect(page.island()).toMatchObject({ answer: 'You have 2 open issues.', answerAction: null })
  // The parked ask and its single repeat make two calls.
  expect(page.main.calls(connectors, CONNECTORS_IPC.ask)).toHaveLength(2)
  expect(page.requests()).toEqual([])

  // A connection that needs a new sign-in leads to the same connect offer as a missing one.
  state.shown = view({ connection: { ...connection, needsReauth: true } })
  results.push(answered('Linear needs you to sign in again.', parked()))
  await page.ask(ASK)
  expect(page.island()).toMatchObject({
    answer: 'Linear needs you to sign in again.',
    answerAction: { kind: 'connect', label: 'Connect Linear' },
  })
})

// In the second row "please", "to" and "my" are skipped, which leaves "Linear" to be matched with
// the service's name regardless of case. That service is already connected, so no button is
// expected.
it.each([
  ['Connect Linear', {}, { kind: 'connect', label: 'Connect Linear', service: 'linear' }],
  ['please connect to my Linear', { connection }, null],
])('answers "%s" without the loop', async (ask, fields, answerAction) => {
  const { page } = await setUp(view(fields), [])
  await page.ask(ask)
  expect(page.island()).toMatchObject({ answer: expect.stringContaining('Linear'), answerAction })
  expect(page.requests()).toEqual([])
  // The connected row ends here, as it has no offer to accept.
  if (!answerAction) return
  await page.ask('yes')
  await page.wait()
  expect(page.main.calls(connectors, CONNECTORS_IPC.connect)).toEqual([['linear']])
  // No ask was parked, so the offer has an empty id and a successful sign-in is reported in a line
  // of its own.
  expect(page.island()).toMatchObject({ answer: 'Linear is connected.', answerAction: null })
})

it('offers to turn on reading once Messages is connected', async () => {
  const messages = { service: 'messages', name: 'Messages', local: true } as const
  const { page, state } = await setUp(view(messages), [])
  await page.ask('Connect Messages')
  // Changed before the yes, so that the list read after the sign-in shows a connection whose
  // reading is still off.
  state.shown = view({ ...messages, connection, readChoice: { on: false, fullDiskAccess: 'granted' } })
  await page.ask('yes')
  await page.wait()
  expect(page.island()).toMatchObject({
    answer: expect.stringMatching(/^Messages is connected\. Reading your messages is off\. Want me to/),
    answerAction: { label: 'Allow', service: 'messages_read' },
  })
  // This second yes answers the access card and not the connect offer, so it asks for access to
  // messages_read.
  await page.ask('yes')
  expect(page.main.calls(connectors, CONNECTORS_IPC.allowAccess)).toEqual([['messages_read']])
})

it('tells the user to answer macOS when they connect a source of this computer', async () => {
  const page = await openWindow((main) => {
    main.answer(connectors, CONNECTORS_IPC.list, () => [
      view({ service: 'calendar', name: 'Calendar', local: true }),
    ])
    // Never settles, so the line shown while connecting stays on the island for the check.
    main.answer(connectors, CONNECTORS_IPC.connect, () => new Promise(() => {}))
  })
  await page.ask('connect my calendar')
  // The reply "fine" is left to the model, so its reading is queued first.
  page.readings.push('Yes')
  await page.ask('fine')
  expect(page.island().answer).toBe("If macOS asks, choose Allow, and I'll go on after that.")
})

it("leaves an ask that names a server of the user's own to the planner", async () => {
  const notes = view({ service: 'notes', name: 'Notes', local: true, connection })
  // The name ends in the same word as the built-in source, so a match on "notes" alone would send
  // the second ask to the wrong place.
  const added = { service: 'customlighthousenotes', name: 'Lighthouse notes', addedByUser: true as const }
  const page = await openWindow((main) => {
    main.answer(connectors, CONNECTORS_IPC.list, () => [notes, view({ ...added, connection })])
    main.answer(connectors, CONNECTORS_IPC.ask, () => answered('From Notes.'))
  })
  await page.ask('What do my garden notes say?')
  expect(page.requests()).toEqual([])
  await page.ask('What do my Lighthouse notes say?')
  // Only the second ask made a request, since the first was answered by the connectors.
  expect(page.requests()).toHaveLength(1)
})

it('leaves the ask to the loop when the user did not connect the service that Jarn offered', async () => {
  const results: ConnectorAskResult[] = []
  const { page, parked } = await setUp(view(), results)
  results.push(answered("Linear isn't connected yet.", parked()))
  await page.ask(ASK)
  await page.ask('not now')
  // A refusal drops the parked ask by its id, so that a later sign-in can't bring it back.
  expect(page.main.calls(connectors, CONNECTORS_IPC.dropParked)).toEqual([['park-1', 'cancel']])
  await page.ask(ASK)
  // The same words now go to the loop and do not raise the offer again.
  expect(page.requests()).toHaveLength(1)
})

it('goes on with the waiting ask after the receipt of another, or once an answer to another has left', async () => {
  // One answer for each of the three sign-ins below, in the order in which they are shown.
  const { page } = await setUp(view({ connection }), [
    answered('You have 2 issues.'),
    answered('You have 3.'),
    answered('You have 4.'),
  ])
  const signsIn = () =>
    page.main.emit(connectors, CONNECTORS_IPC.resume, {
      id: 'park-1',
      service: 'linear',
      name: 'Linear',
      ok: true,
      ask: ASK,
      verb: 'read',
    })
  await page.ask('press Allow')
  // The sign-in finishes while the task still runs, so its ask has to wait for the receipt.
  signsIn()
  await page.end({ done_basis: 'verified' })
  await page.wait(100)
  expect(page.island().answer).toBe('You have 2 issues.')

  // Either event counts as the answer having left, so each one must release the waiting ask.
  for (const [event, answer] of [
    ['guide:dismissed', 'You have 3.'],
    ['guide:hidden', 'You have 4.'],
  ] as const) {
    await page.ask('who is Mara?')
    signsIn()
    page.answer('Mara is in Chat.')
    await page.end({ mode: 'answer' })
    // Even a minute is not enough to replace an answer that the user may still be reading.
    await page.wait(60_000)
    expect(page.island().answer).toBe('Mara is in Chat.')
    page.main.emit(island, event)
    await page.wait()
    expect(page.island().answer).toBe(answer)
  }
})

it('tells the user why a waiting ask does not go on, after the task that runs now', async () => {
  // No results are prepared, because a resume that failed must only explain itself and not run the
  // ask.
  const { page } = await setUp(view(), [])
  await page.ask('open Notes')
  const line = 'You switched Jarn accounts, so I dropped the earlier Linear request.'
  page.main.emit(connectors, CONNECTORS_IPC.resume, {
    id: 'park-1',
    service: 'linear',
    name: 'Linear',
    ok: false,
    line,
  })
  // The line is held back while the task runs, so that it does not cover the task's own state.
  expect(page.island().answer).not.toBe(line)
  await page.end({ done_basis: 'verified' })
  await page.wait(10_000)
  expect(page.island().answer).toBe(line)
})

it('opens the place where a key is pasted', async () => {
  const results: ConnectorAskResult[] = []
  // A static key on an unconnected service turns the connect button into one for adding a key.
  const staticKey = { label: 'API key', help: '', sendsTo: 'Linear', revoke: 'link' } as const
  const { page, parked } = await setUp(view({ staticKey }), results)
  results.push(answered('Linear needs a new key.', parked()))
  await page.ask(ASK)
  expect(page.island().answerAction).toMatchObject({ kind: 'paste-key', label: 'Add key' })
  await page.ask('yes')
  // Accepting opens the window at this service and returns there, without a call to connect.
  expect(page.main.calls(connectors, CONNECTIONS_WINDOW_IPC.open)).toEqual([
    [{ show: 'service', service: 'linear' }],
  ])
})

it('stops the call when the user stops the ask, and shows no late answer', async () => {
  // Resolved by hand below, so that the answer arrives after the stop.
  const late = Promise.withResolvers<ConnectorAskResult>()
  const { page } = await setUp(view({ connection }), [late.promise])
  await page.ask(ASK)
  page.stop()
  await page.wait()
  // The stop must reach the main process as well, and not just hide the result.
  expect(page.main.calls(connectors, CONNECTORS_IPC.cancelAsk)).toHaveLength(1)
  late.resolve(answered('You have 2 open issues.'))
  await page.wait()
  // The late result belongs to a stopped ask, so the island stays empty.
  expect(page.island().answer).toBe('')
})

it('runs the ask on the loop when the service has no answer', async () => {
  // A fallback is a normal result and not an error, and the ask is passed on unchanged in outcome:
  // one request.
  const { page } = await setUp(view({ connection }), [
    { outcome: 'fallback', reason: 'no_tools', detail: '', ms: 1 },
  ])
  await page.ask(ASK)
  expect(page.requests()).toHaveLength(1)
})

it('tells the loop with the next ask what the card listed', async () => {
  const items = [{ title: 'Order chairs', subtitle: 'T-3 · open' }, { title: 'Water the plants' }]
  const card = { service: 'Linear', kind: 'found', items, more: 0 }
  const { page } = await setUp(view({ connection }), [answered('You have 2 open issues.', { card })])
  await page.ask(ASK)
  await page.ask('close the one about the chairs')
  // Title and subtitle are joined with a dot, and items are set on separate lines. The second item
  // has no subtitle, so its line is the title alone.
  expect(page.requests()[0]!.page_answers).toMatchObject([
    { answer: 'You have 2 open issues.', listed: 'Order chairs · T-3 · open\nWater the plants' },
  ])
})

it('takes the user through the found items after a yes', async () => {
  const items = [{ title: 'Order chairs' }, { title: 'Order tables' }]
  const text = `You have 2 open issues in Linear, the most recent being Order chairs. ${CONNECTOR_WALK_OFFER}`
  // Only one result is prepared, because the walk already carries the items and the yes needs no
  // second call.
  const { page } = await setUp(view({ connection }), [answered(text, { walk: { service: 'Linear', items } })])
  await page.ask(ASK)
  expect(page.island().answer).toBe(text)
  await page.ask('yes please')
  expect(page.island()).toMatchObject({ answerServiceCard: { service: 'Linear', items } })
  expect(page.main.calls(connectors, CONNECTORS_IPC.ask)).toHaveLength(1)
})
