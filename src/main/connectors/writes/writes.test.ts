/*
 * Drives the write gate together with a real mailbox and a real settings store, while the island
 * is a mock that records each card. A test starts a write without awaiting it, reads the card from
 * the mock, answers through the mailbox, and only then awaits the decision. Awaiting the write
 * before answering would leave the test waiting for the timeout. The last test uses the store
 * alone, with files in a temporary folder.
 */
import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, vi } from 'vitest'
import type { ConnectorWriteCard } from '../../../shared/island/records.ts'
import { TaskMailbox } from '../../mailbox/task-mailbox.ts'
import type { ConnectorWriteRequest } from '../contract/write-gate.ts'
import { ConnectorSafetyStore } from './safety-store.ts'
import { WRITE_EDIT_MAX, WriteConfirmations } from './write-confirmations.ts'

/**
 * Shared by the tests, so the gate must not change it; one test checks that for an edited label.
 */
const ARGS = { title: 'Fix the login', teamId: 'ENG', dueDate: '2026-12-30', labels: ['bug', 'web'] }

const request = (changes: Partial<ConnectorWriteRequest> = {}): ConnectorWriteRequest => ({
  connectionId: 'c1',
  service: 'tracker',
  toolName: 'tracker_create_issue',
  args: ARGS,
  summary: '',
  untrustedContextSeen: false,
  ...changes,
})

/**
 * The store gets no path, so its switches stay in memory, and "c1" is on because the default
 * request uses it.
 */
function setUp({ timeoutMs = 60_000, present = vi.fn<(card: ConnectorWriteCard | null) => void>() } = {}) {
  const mailbox = new TaskMailbox()
  const store = new ConnectorSafetyStore()
  store.setWritesEnabled('c1', true)
  const gate = new WriteConfirmations({
    mailbox,
    store,
    present,
    serviceName: () => 'Tracker',
    timeoutMs,
  })
  // Null stands both for a cleared island and for one that was never given a card.
  const onScreen = () => present.mock.lastCall?.[0] ?? null
  // Answers the card on screen by default; a test passes another card to answer one that is
  // waiting or replaced.
  const say = async (text: string, card = onScreen()) => (await mailbox.answer(card!.taskId, text)).detail
  return { mailbox, store, gate, present, onScreen, say }
}

it.each([
  [{ id: 'ENG-42', assignee: 'Tom' }, 'Login page is slow (ENG-42)'],
  [{ issueId: 'ENG-42', body: 'Tom has it.' }, 'Login page is slow (ENG-42): Tom has it.'],
])('names the item that %j changes', (args, summary) => {
  const { gate, onScreen } = setUp()
  // The gate posts and presents before its first await, so the card can be read on the next line.
  void gate.confirmWriteArgs(request({ args, item: 'Login page is slow (ENG-42)' }))
  expect(onScreen()).toMatchObject({ summary })
})

it('shows what a write would send, and sends it after a yes', async () => {
  const { gate, mailbox, onScreen, say } = setUp()
  const write = gate.confirmWriteArgs(request({ account: 'Tracker, ann@example.com' }))
  expect(onScreen()).toMatchObject({
    service: 'Tracker',
    action: 'Create issue',
    summary: 'Fix the login',
    destination: 'ENG',
    account: 'Tracker, ann@example.com',
    untrusted: false,
    fields: [
      { label: 'Title', value: 'Fix the login', editable: true },
      { label: 'Team id', value: 'ENG', editable: false },
      { label: 'Due date', value: '2026-12-30', editable: false },
      { key: 'labels.0', value: 'bug', editable: true },
      { key: 'labels.1', value: 'web', editable: true },
    ],
  })
  expect(mailbox.openQuestions()).toMatchObject([
    { text: 'Create issue in Tracker? Fix the login', options: ['Yes', 'No'] },
  ])
  // An unclear answer settles nothing, so the same card can still take the yes below.
  expect(await say('maybe')).toBe('Say yes or no. The question is still open.')
  expect(await say('Yes')).toBe('Going ahead.')
  expect(await write).toEqual({ approved: true, decision: 'approved', args: ARGS })
  // Settling the last waiting write clears the island.
  expect(onScreen()).toBeNull()
})

it('sends nothing without a yes', async () => {
  const { gate, store, mailbox, say } = setUp()
  const decisionOf = async (write: ReturnType<typeof gate.confirmWriteArgs>) => {
    const { approved, decision } = await write
    expect(approved).toBe(false)
    return decision
  }
  const declined = gate.confirmWriteArgs(request())
  expect(await say('no')).toBe("Okay, I won't.")
  expect(await decisionOf(declined)).toBe('declined')
  // Has a gate of its own with a limit of one millisecond, so the real timer settles the write.
  expect(await decisionOf(setUp({ timeoutMs: 1 }).gate.confirmWriteArgs(request()))).toBe('timeout')

  const stopped = new AbortController()
  const aborted = gate.confirmWriteArgs(request({ signal: stopped.signal }))
  // The abort listener runs at once and closes the waiting write.
  stopped.abort()
  expect(await decisionOf(aborted)).toBe('closed')

  const atQuit = gate.confirmWriteArgs(request())
  // Closes the waiting write, and also makes the gate refuse the request that follows.
  gate.dispose()
  expect(await decisionOf(atQuit)).toBe('closed')
  expect(await decisionOf(gate.confirmWriteArgs(request()))).toBe('closed')

  const silent = setUp()
  silent.store.setWritesEnabled('c1', false)
  expect(await decisionOf(silent.gate.confirmWriteArgs(request()))).toBe('writes_off')
  // The switch is checked before a card is made, so the user is not asked at all.
  expect(silent.mailbox.openQuestions()).toEqual([])
  expect(store.writesEnabled(undefined)).toBe(false)
  const hidden = setUp({
    present: vi.fn(() => {
      // Also thrown when the gate then tries to clear the island; the gate swallows that one, and
      // the write still ends as "no_surface".
      throw new Error('no island')
    }),
  })
  expect(await decisionOf(hidden.gate.confirmWriteArgs(request()))).toBe('no_surface')
  mailbox.dispose()
  // An empty id is never enabled, so a write without a connection stops at the switch.
  expect(await decisionOf(setUp().gate.confirmWriteArgs(request({ connectionId: '' })))).toBe('writes_off')
})

it('shows one card at a time, and takes an answer only for that one', async () => {
  const { gate, mailbox, onScreen, say } = setUp()
  const first = gate.confirmWriteArgs(request())
  const second = gate.confirmWriteArgs(request({ args: { title: 'Second' } }))
  // The second card was not presented yet, so it is taken from the data of the newest question.
  const waiting = mailbox.openQuestions().at(-1)!.data!.card as ConnectorWriteCard
  expect(await say('yes', waiting)).toMatch(/^That request is not the one on screen/)
  // A yes from a source other than the user leaves the first card where it is.
  await mailbox.answer(onScreen()!.taskId, 'yes', 'system')
  expect(onScreen()!.summary).toBe('Fix the login')
  await say('no')
  // Settling the first write brings up the second, with the card it had from the start.
  expect(onScreen()).toEqual(waiting)
  await say('yes')
  expect([(await first).decision, (await second).decision]).toEqual(['declined', 'approved'])
})

it('sends the edited text, and only after a yes to the new card', async () => {
  // Each accepted edit logs a line.
  vi.spyOn(console, 'log').mockImplementation(() => {})
  const { gate, onScreen, say } = setUp()
  const write = gate.confirmWriteArgs(request())
  const old = onScreen()!
  // Reads the id anew on each call, because an accepted edit puts a card with a new id on screen.
  const edit = (path: (string | number)[], value: unknown, id = onScreen()!.id) =>
    gate.edit(id, [{ path, value: value as string }])

  // The same text changes nothing, so the card keeps its id and no edit is counted.
  expect(edit(['title'], ARGS.title)).toMatchObject({ ok: true, card: { id: old.id } })
  // A path must equal that of an editable row, so neither "teamId" nor an inherited name such as
  // "constructor" gets through. The checks then go on to type, length and blank text.
  for (const [path, value, error] of [
    [['teamId'], 'OPS', 'That field cannot be changed here.'],
    [['constructor'], 'x', 'That field cannot be changed here.'],
    [['title'], 5, 'Only text can go in that field.'],
    [['title'], ' ', 'That field cannot be empty. Say no to skip the change.'],
    [['title'], 'x'.repeat(5000), 'That text is too long for this card.'],
  ] as const)
    expect(edit([...path], value)).toEqual({ ok: false, error })

  // The path is a key and then a list index, so index 1 replaces "web" and leaves "bug".
  expect(edit(['labels', 1], 'mobile')).toMatchObject({ ok: true, card: { edited: true } })
  // This reply is the late answer that the gate left when it closed the old card's task.
  expect(await say('yes', old)).toBe('That version changed. Say yes or no to the new one.')
  expect(edit(['title'], 'New', old.id)).toMatchObject({
    error: 'That version already changed. Answer the new one.',
  })
  await say('yes')
  expect((await write).args).toEqual({ ...ARGS, labels: ['bug', 'mobile'] })
  // The gate edits a copy of the arguments, so the caller's list stays as it was.
  expect(ARGS.labels).toEqual(['bug', 'web'])

  // A new write starts with no edits counted.
  void gate.confirmWriteArgs(request())
  // Each text differs from the last, since an unchanged one would not count. "Version 0" to
  // "Version 9" use up the ten edits, and the next is refused.
  for (let count = 0; count < WRITE_EDIT_MAX; count++) edit(['title'], `Version ${count}`)
  expect(edit(['title'], 'One more')).toMatchObject({ error: expect.stringContaining('a lot of changes') })
})

it('counts what has no row, and shows what hides in a text as it is sent', () => {
  const { gate, onScreen } = setUp()
  // Thirty notes and the text make 31 arguments, more than the card has rows for.
  const rows = Object.fromEntries(Array.from({ length: 30 }, (_, index) => [`note${index}`, `n${index}`]))
  // The text hides a character that reverses the reading direction, and a null character. Both
  // must be gone from the row, while the full text keeps its line break.
  void gate.confirmWriteArgs(request({ args: { text: 'pay \u202eevil\0\nnow', ...rows } }))
  const { fields, moreEditable, details, moreFields } = onScreen()!
  expect(fields[0]).toMatchObject({ value: 'pay evil now', full: 'pay evil\nnow', multiline: true })
  // Rows shown and rows counted must add up to 31, so nothing is left out silently.
  expect(fields.length + moreEditable).toBe(31)
  expect(details.length + moreFields).toBe(31)
})

it('keeps the switches over a restart and after damage, and turns all off when the copy is damaged too', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const folder = mkdtempSync(join(tmpdir(), 'safety-'))
  // The "settings" folder does not exist yet, so the first save has to create it.
  const storagePath = join(folder, 'settings', 'writes.json')
  const store = new ConnectorSafetyStore({ storagePath })
  expect(() => store.setWritesEnabled('', true)).toThrow('Choose a connection.')
  store.setWritesEnabled('a', true)
  store.setWritesEnabled('b', true)
  store.forgetConnection('b')
  // A new store has nothing in memory, so it shows what really reached the disk.
  const again = new ConnectorSafetyStore({ storagePath })
  expect(['a', 'b'].map((id) => again.writesEnabled(id))).toEqual([true, false])

  // Valid JSON, but with a string where the list belongs, so the store's own check has to reject
  // it.
  const damage = (path: string) => writeFileSync(path, '{"writesEnabled":"a"}')
  damage(storagePath)
  // With only the main file damaged, the copy beside it still answers.
  expect(new ConnectorSafetyStore({ storagePath }).writesEnabled('a')).toBe(true)
  for (const path of [storagePath, `${storagePath}.copy`]) damage(path)
  expect(new ConnectorSafetyStore({ storagePath }).writesEnabled('a')).toBe(false)
})
