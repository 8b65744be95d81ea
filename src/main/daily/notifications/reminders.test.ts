/*
 * Drives `createReminder` through the real helper wrapper with only the native program replaced,
 * so that no reminder is created on the machine. `setUp` takes one canned reply per op and
 * collects two logs: `calls` for what reached the native program and `prompts` for what the user
 * was told about. The tests compare the spoken line or result with those logs, which shows both
 * the answer and how far the request got.
 */
import { expect, it } from 'vitest'
import { jarnAxLocalHelper } from '../../connectors/local/helper.ts'
import { HelperRunError } from '../../desktop/helper/run-result.ts'
import { createReminder } from './reminders.ts'

/**
 * Month 2 is March, in local time. The far year keeps the check for past times from refusing it.
 */
const dueAt = new Date(2099, 2, 5, 17, 30).getTime()
const GRANTED = { ok: true, reminders: 'granted' }
const UNDECIDED = { ok: true, reminders: 'not-determined' }
const ACCESS_OFF = 'Reminders access is off. You can turn it on in System Settings, Privacy, Reminders.'

/** `replies` holds what the native helper prints or throws, by op. */
function setUp(replies: Record<string, object>, system = 'darwin', allowed = true) {
  const calls: unknown[] = []
  const helper = jarnAxLocalHelper(system, async ([, op], options) => {
    // Logged before the reply is chosen, so a run that throws is counted too.
    calls.push([op, JSON.parse(options!.input!)])
    const reply = replies[op!]
    // An `Error` among the replies stands for a run that fails; anything else is printed as JSON.
    if (reply instanceof Error) throw reply
    return { stdout: JSON.stringify(reply), stderr: '' }
  })
  const prompts: string[] = []
  function watchPrompt<Reply>(name: string, pending: Promise<Reply>) {
    prompts.push(name)
    // The promise goes back unchanged, because `createReminder` reads the new access state from
    // it.
    return pending
  }
  return {
    calls,
    prompts,
    create: (request: unknown) =>
      createReminder(request, { helper, watchPrompt, axControlAllowed: () => allowed }),
  }
}

it('asks for access, then creates the reminder with its local due time', async () => {
  const { create, calls, prompts } = setUp({
    access: UNDECIDED,
    request: GRANTED,
    reminders_create: { ok: true, created: { list: 'Home' } },
  })
  expect(await create({ title: ' call  Robin!! ', dueAt })).toEqual({
    ok: true,
    title: 'call Robin',
    dueAt,
    list: 'Home',
  })
  expect(prompts).toEqual(['Calendar and Reminders'])
  // The first call is the `access` query. The due text is the wall-clock time of `dueAt` without a
  // zone, so the test holds in any time zone.
  expect(calls.slice(1)).toEqual([
    ['request', { source: 'calendar' }],
    ['reminders_create', { title: 'call Robin', due: '2099-03-05T17:30:00' }],
  ])
})

// "?!" is all closing punctuation, so nothing is left of the title. 1e300 is a number but lies
// beyond the range of `Date`, which gives NaN. Two minutes ago is past the allowance of 60,000 ms.
it.each([
  [{ title: '?!', dueAt }, 'What should I remind you about?'],
  [{ title: 'call', dueAt: 'five' }, "I didn't catch when to remind you."],
  [{ title: 'call', dueAt: 1e300 }, "I didn't catch when to remind you."],
  [{ title: 'call', dueAt: Date.now() - 120_000 }, 'That time has already passed. When should I remind you?'],
])('refuses %o without running the helper', async (request, spoken) => {
  const { create, calls } = setUp({})
  expect(await create(request)).toEqual({ ok: false, error: 'bad_input', spoken })
  expect(calls).toEqual([])
})

it('leaves Reminders alone while the privacy settings forbid control of apps', async () => {
  // Access is granted here, so only the privacy setting can cause the refusal.
  const { create, calls } = setUp({ access: GRANTED }, 'darwin', false)
  expect(await create({ title: 'call', dueAt })).toMatchObject({ ok: false, error: 'privacy-gate' })
  expect(calls).toEqual([])
})

// The optional fourth value is the system; without it `setUp` falls back to "darwin". An earlier
// denial ends at once, since only "not-determined" leads to a prompt.
it.each<[string, Record<string, object>, string, string?]>([
  ['access was denied earlier', { access: { ok: true, reminders: 'denied' } }, ACCESS_OFF],
  ['the prompt is declined', { access: UNDECIDED, request: { ok: true, reminders: 'denied' } }, ACCESS_OFF],
  [
    'the helper exits with its own error',
    {
      access: GRANTED,
      reminders_create: new HelperRunError('', { stdout: '{"ok":false,"error":"read_only"}' }),
    },
    'That calendar or list cannot be changed.',
  ],
  [
    'the helper times out',
    { access: GRANTED, reminders_create: new HelperRunError('', { killed: true }) },
    'The Mac could not do that: timed out.',
  ],
  [
    'the helper has no access to Reminders at all',
    { access: new HelperRunError('', { code: 2, stdout: '{"ok":false,"error":"unknown-command"}' }) },
    'This Mac source is not available right now.',
  ],
  ['the helper prints no reply', { access: [] }, 'This Mac source is not available right now.'],
  ['the system is Windows', { access: GRANTED }, 'This Mac source is not available right now.', 'win32'],
])('reports a failure when %s', async (_when, replies, spoken, system) => {
  expect(await setUp(replies, system).create({ title: 'call', dueAt })).toMatchObject({ ok: false, spoken })
})
