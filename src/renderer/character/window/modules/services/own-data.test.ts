/*
 * Checks asks about the user's own calendar in a full window with a scripted main process. Each
 * call to the connectors takes the next prepared result, so the number of results sets how many
 * calls a test allows for. The cases cover granting access, replies to the access card, what the
 * next ask tells the loop, and answering beside a running task.
 */
import { expect, it } from 'vitest'
import type { ConnectorAskResult } from '../../../../../shared/connectors/asks.ts'
import { CONNECTORS_IPC } from '../../../../../shared/ipc/connectors.ts'
import { IPC_DOMAIN } from '../../../../../shared/ipc/ipc.ts'
import { openWindow } from '../../app.testing.ts'

const { connectors } = IPC_DOMAIN
const ASK = "What's on my calendar today?"
const ANSWER = 'You have nothing on your calendar today.'
const answered = (text: string, more: object = {}): ConnectorAskResult => ({
  outcome: 'answered',
  text,
  writeProposed: false,
  toolCalls: 1,
  costUsd: 0,
  ms: 1,
  ...more,
})
/**
 * It counts as answered, yet carries an access notice, which is what puts the Allow button on the
 * card.
 */
const WAITING = answered('Can I look at your calendar to answer that?', {
  local: { access: { source: 'calendar', button: 'Allow' } },
})

function setUp(...results: ConnectorAskResult[]) {
  return openWindow((main) => {
    main.answer(connectors, CONNECTORS_IPC.list, () => [
      { service: 'calendar', name: 'Calendar', icon: 'calendar', group: 'mac', local: true },
    ])
    main.answer(connectors, CONNECTORS_IPC.ask, () => results.shift()!)
    main.answer(connectors, CONNECTORS_IPC.allowAccess, () => ({ ok: true, state: 'granted' }))
  })
}

it('asks for the access on a yes, and runs the ask once when it is granted', async () => {
  const page = await setUp(WAITING, answered(ANSWER))
  await page.ask(ASK)
  expect(page.island().answerAction).toMatchObject({ kind: 'allow', label: 'Allow', service: 'calendar' })
  await page.ask('yes')
  expect(page.main.calls(connectors, CONNECTORS_IPC.allowAccess)).toEqual([['calendar']])
  // The event is sent twice because the waiting ask is cleared before it is started again, so the
  // second one must find nothing to run.
  for (let times = 0; times < 2; times++) {
    page.main.emit(connectors, CONNECTORS_IPC.accessGranted, { source: 'calendar' })
    await page.wait()
  }
  expect(page.island()).toMatchObject({ answer: ANSWER, answerAction: null })
  // One call returned the access card and one the answer, so a third would mean the ask ran twice.
  expect(page.main.calls(connectors, CONNECTORS_IPC.ask)).toHaveLength(2)
  expect(page.requests()).toEqual([])
})

// The first reply is plain enough to need no model reading, so its reading is undefined. The
// others are read by the model, whose result is queued in advance.
it.each([
  ['yes, turn it on', undefined, true],
  ['Sounds good', 'Yes', true],
  ['go for it', 'Yes', true],
  ['rather not today', 'No', false],
])('reads "%s" as an answer to the card', async (reply, reading, allows) => {
  const page = await setUp(WAITING)
  await page.ask(ASK)
  if (reading) page.readings.push(reading)
  await page.ask(reply)
  expect(page.main.calls(connectors, CONNECTORS_IPC.allowAccess)).toEqual(allows ? [['calendar']] : [])
  expect(page.requests()).toEqual([])
})

it('forgets the ask that waits for an access when the user asks something else', async () => {
  const page = await setUp(WAITING)
  await page.ask(ASK)
  await page.ask('open Notes')
  // The grant comes after an unrelated ask, so it must not bring the calendar ask back.
  page.main.emit(connectors, CONNECTORS_IPC.accessGranted, { source: 'calendar' })
  await page.wait()
  expect(page.main.calls(connectors, CONNECTORS_IPC.ask)).toHaveLength(1)
})

/**
 * Shared by the card and the expected text, which is this object as JSON.
 */
const EVENTS = { kind: 'calendar', events: [{ title: 'Dentist', time: '10:00' }] } as const

it.each([
  ['the files', { files: [{ path: '/home/Lease.pdf', name: 'Lease.pdf' }] }, '/home/Lease.pdf'],
  ['the events', { embeds: [EVENTS] }, JSON.stringify(EVENTS)],
  ['no address beside a phone number', { embeds: [{ kind: 'contact', name: 'Mara' }] }, undefined],
])('tells the loop with the next ask %s that the card showed', async (_name, local, listed) => {
  const page = await setUp(answered('I found it.', { local }))
  await page.ask(ASK)
  await page.ask('tell Mara about it')
  // The listing travels with the request of the second ask, since the first was answered without
  // one.
  expect(page.requests()[0]!.page_answers?.[0]?.listed).toBe(listed)
})

it('answers beside a running task, which goes on', async () => {
  const page = await setUp(answered(ANSWER))
  await page.ask('open Notes')
  await page.ask(ASK)
  // The running task keeps the island, so the answer is shown as the intent.
  expect(page.island().intent).toBe(ANSWER)
  // The one request belongs to the first ask, and the empty list shows that nothing stopped it.
  expect([page.requests().length, page.stops()]).toEqual([1, []])
})
