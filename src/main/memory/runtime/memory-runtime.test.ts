/*
 * Exercises the memory runtime as a whole on real folders: writes and their undoing, the switch,
 * damaged files, wipes, changes of account and eviction. Many cases start a second machine on the
 * root of the first, which shows what is really on disk and not just in memory. Others make a file
 * operation fail, or hold back a reply, to reach a moment that is otherwise hard to hit. Deleted
 * text is searched for in all files of the folder, so a leftover copy is found too.
 */
import { mkdirSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { describe, expect, it, vi } from 'vitest'
import { memoryItem } from '../../../shared/memory/item.testing.ts'
import { MEMORY_LOCAL_SCOPE } from '../../../shared/memory/scope.ts'
import { USER_MODEL_SERVER_GOAL_REF } from '../../../shared/user-model/entry.ts'
import { allTextIn, testMachine } from '../machine.testing.ts'
import { planEviction } from '../store/budget.ts'
import { ScopeFolder } from '../store/scope-folder.ts'

/** Puts a folder where the file belongs, so that it cannot be replaced. Returns the repair. */
function obstruct(path: string): () => void {
  rmSync(path, { force: true })
  // The inner folder keeps the obstacle from being empty, so that removing an empty directory
  // wouldn't clear it either.
  mkdirSync(join(path, 'inside'), { recursive: true })
  return () => rmSync(path, { recursive: true })
}

describe('writing', () => {
  it('has a confirmed write on disk, and announces it with its writer', async () => {
    const mac = testMachine({}, 'ada')
    await mac.save('first')
    const reply = await mac.write({ items: [memoryItem('second')], scope: 'ada' }, 'window')
    expect(reply).toMatchObject({ ok: true, items: [{ text: 'second' }, { text: 'first' }] })
    expect(mac.announced.at(-1)).toMatchObject({ writer: 'window', snapshot: { revision: reply.revision } })
    // The first machine is still running and hasn't been stopped, so the notes must have been on
    // disk when the write was confirmed.
    expect(await testMachine({ root: mac.root }, 'ada').texts()).toEqual(['first', 'second'])
  })

  it('refuses a write for another account', async () => {
    const mac = testMachine({}, 'ada')
    // The scope doesn't match, so nothing is written, and the reply carries the unchanged revision
    // 0.
    expect(await mac.write({ items: [memoryItem('note')], scope: 'bob' })).toEqual({ ok: false, revision: 0 })
    expect(await mac.texts()).toEqual([])
  })

  it('undoes a write that did not reach the disk, and tells no window', async () => {
    const mac = testMachine({}, 'ada')
    await mac.save('kept')
    const repair = obstruct(join(mac.root, 'ada', 'items.json'))
    // The announcement of the first save is cleared away, so that the empty list below speaks of
    // the failed write alone.
    mac.announced.length = 0
    expect(await mac.write({ items: [memoryItem('lost')], legacy: true })).toMatchObject({ ok: false })
    // The write had also set the legacy mark, which must be undone together with the item.
    expect(await mac.snapshot()).toMatchObject({ items: [{ text: 'kept' }], legacyImported: false })
    expect(mac.announced).toEqual([])
    repair()
    // Stopping after the repair gives a late write its chance. If the lost note were still
    // pending, the next machine would find it.
    await mac.stop()
    expect(await testMachine({ root: mac.root }, 'ada').texts()).toEqual(['kept'])
  })

  // A way out of the folder, a separator, an empty id, a drive prefix and a value that isn't a
  // string.
  it.each(['../escape', 'a/b', '', 'C:x', 7])('stores no blob under the id %j', async (id) => {
    expect(await testMachine().writeBlob('script', id, 'text')).toBe(false)
  })

  it('stores a cleared result mark only for a task that was marked', async () => {
    const mac = testMachine()
    const changes = [
      await mac.mark(['a'], false),
      await mac.mark(['a', 'terminal:b'], true),
      await mac.mark(['a'], false),
    ]
    // Clearing "a" before it was marked changes nothing and gives false. Marking both and then
    // clearing "a" are changes, and "terminal:b" is left.
    expect([changes, await mac.mentioned()]).toEqual([[false, true, true], ['terminal:b']])
  })
})

it('reports forgotten facts, but no record of an ask, no answer style and nothing that made room for a new fact', async () => {
  const onForgotten = vi.fn()
  const mac = testMachine({ onForgotten }, 'ada')
  await mac.write({
    items: [
      memoryItem('fact'),
      memoryItem('Asked', { kind: 'outcome' }),
      memoryItem('Keep answers brief.', { kind: 'preference', claimKey: 'style:brevity' }),
      memoryItem('kept'),
    ],
  })
  await mac.write({ forgotten: ['fact', 'Asked', 'Keep answers brief.'] })
  // Of the three that were removed, the record of the ask and the answer style are filtered out,
  // which leaves a single call with one note.
  expect(onForgotten.mock.calls).toEqual([[[{ id: 'fact', text: 'fact' }]]])
  // The page drops the least useful item when memory is full.
  await mac.write({ items: [memoryItem('new')], forgotten: ['kept'] })
  // "new" wasn't known before this write, so the removal of "kept" counts as making room, and the
  // count stays at one.
  expect(onForgotten).toHaveBeenCalledOnce()
})

it('retrieves nothing for another scope or while memory is off', async () => {
  const mac = testMachine({}, 'ada')
  await mac.save('note')
  expect([(await mac.retrieve({}, 'ada')).length, await mac.retrieve({}, 'bob')]).toEqual([1, []])
  mac.setEnabled(false)
  // The offer comes after the switch was set to false. It must not turn memory on again, since it
  // fills in a value just when there is none.
  mac.offerEnabled(true)
  await mac.addGoal('Ship')
  // The goal was added while memory was off, so it must not have been learned.
  expect([await mac.retrieve({}, 'ada'), await mac.scope(), await mac.goals()]).toEqual([[], null, []])
})

it('has the saved notes after their file was damaged, but none that was forgotten', async () => {
  const mac = testMachine({}, 'ada')
  await mac.save('kept', 'gone')
  await mac.write({ forgotten: ['gone'] })
  await mac.stop()
  const path = join(mac.root, 'ada', 'items.json')
  // An empty file, JSON that breaks off, and valid JSON that isn't an object. The file is damaged
  // anew each time, after the previous machine has stopped.
  for (const damage of ['', '{"items":[{"text"', '7']) {
    writeFileSync(path, damage)
    const next = testMachine({ root: mac.root }, 'ada')
    expect(await next.texts()).toEqual(['kept'])
    await next.stop()
  }
})

describe('a wipe', () => {
  it('deletes the copy that was kept of a damaged file', async () => {
    const mac = testMachine({}, 'ada')
    // The runtime opens nothing before its first request, so the damaged file can be put in place
    // after the machine is made.
    mkdirSync(join(mac.root, 'ada'))
    writeFileSync(join(mac.root, 'ada', 'items.json'), '{"items":[{"text":"private')
    await mac.save('new')
    // Confirms that a copy of the damaged text was kept. Without this, the check after the wipe
    // would pass even if there had been nothing to delete.
    expect(allTextIn(mac.root)).toContain('private')
    expect(await mac.write({ purge: true })).toMatchObject({ ok: true })
    expect(readdirSync(join(mac.root, 'ada')).sort()).toEqual(['items.json', 'items.json.copy', 'meta.json'])
    expect(allTextIn(mac.root)).not.toContain('private')
  })

  it('reports a file that it could not delete, and deletes it later', async () => {
    const mac = testMachine({}, 'ada')
    await mac.writeBlob('vocab', 'word', 'private')
    // Just the first removal fails. The wipe has to admit this in its reply, and by the end of
    // stop the file must be gone.
    vi.spyOn(ScopeFolder.prototype, 'remove').mockRejectedValueOnce(new Error('EBUSY'))
    expect(await mac.write({ purge: true })).toMatchObject({ ok: false })
    await mac.stop()
    expect(allTextIn(mac.root)).not.toContain('private')
  })

  it('refuses what was decided before it, and goals that it removed', async () => {
    const reply = Promise.withResolvers<{ status: number; body: unknown }>()
    // Resolved once the request is under way, while the reply is held back. The wipe below
    // therefore falls between the question and its answer.
    const sent = Promise.withResolvers<void>()
    const mac = testMachine(
      {
        reflectFetch() {
          sent.resolve()
          return reply.promise
        },
      },
      'ada',
    )
    await mac.addGoal('Imported', { sourceRef: USER_MODEL_SERVER_GOAL_REF })
    const reflection = mac.reflect({ thread: [] }, { account: 'ada', wipedAt: 0 })
    await sent.promise
    await mac.write({ purge: true })
    reply.resolve({ status: 200, body: {} })
    expect(await reflection).toEqual({ status: 'refused' })

    // This change was decided when no wipe was known, so it expects time 0 and must be refused
    // now.
    await mac.userModel.apply([{ op: 'add', kind: 'goal', source: 'reflection', text: 'Late' }], {
      expectWipedAt: 0,
    })
    // The text differs from the removed goal, but the reference is the same, and that is enough to
    // keep it out.
    await mac.addGoal('imported!', { sourceRef: USER_MODEL_SERVER_GOAL_REF })
    const { goals, wipedAt = 0 } = await mac.addGoal('New')
    expect(goals).toMatchObject([{ text: 'New' }])
    const reflect = async (at: number) =>
      (await mac.reflect({ thread: [{ at }] }, { account: 'ada', wipedAt })).status
    // Something said at the very moment of the wipe still counts as before it; one millisecond
    // later it may be sent.
    expect([await reflect(wipedAt), await reflect(wipedAt + 1)]).toEqual(['refused', 'sent'])
  })
})

describe('signing in', () => {
  it('moves everything that was saved signed out, but not its wipe, and shows none of it to the next account', async () => {
    const mac = testMachine({}, 'ada')
    // Saved under the account, so it must outlive the wipe that follows in the signed-out scope.
    await mac.addGoal('Old goal')
    await mac.signIn(undefined)
    await mac.write({ purge: true })
    await mac.save('private note')
    await mac.addGoal('Private goal')
    for (const kind of ['script', 'vocab', 'episode']) await mac.writeBlob(kind, kind, `private ${kind}`)

    await mac.signIn('ada')
    expect([await mac.texts(), (await mac.goals()).sort()]).toEqual([
      ['private note'],
      ['Old goal', 'Private goal'],
    ])
    for (const kind of ['script', 'vocab', 'episode'])
      expect(await mac.readBlob(kind, kind)).toBe(`private ${kind}`)
    // Moving must leave no copy behind. The search ignores case in order to find "Private goal" as
    // well.
    expect(allTextIn(join(mac.root, MEMORY_LOCAL_SCOPE))).not.toMatch(/private/i)
    await mac.signIn('bob')
    expect([await mac.texts(), await mac.goals(), await mac.readBlob('script', 'script')]).toEqual([
      [],
      [],
      null,
    ])
  })

  it('finds the scope while the session of the same account is reported again, but not while it is left', async () => {
    const mac = testMachine({}, 'ada')
    const [during] = await Promise.all([mac.scope(), mac.onAuthChanged(true)])
    expect(during).toBe('ada')
    // The scope request notes the epoch before it waits, and the sign-out then raises it. The user
    // id still reads "ada" here, so the changed epoch alone makes the answer null.
    const [leaving] = await Promise.all([mac.scope(), mac.onAuthChanged(false)])
    expect(leaving).toBeNull()
  })

  it('keeps the signed-out memory while the account cannot be written', async () => {
    const mac = testMachine()
    await mac.save('note')
    // Every write fails, in the account's folder too, so the move can't finish and the signed-out
    // copy has to stay.
    const write = vi.spyOn(ScopeFolder.prototype, 'write').mockRejectedValue(new Error('ENOSPC'))
    await expect(mac.signIn('ada')).rejects.toThrow('ENOSPC')
    expect(allTextIn(join(mac.root, MEMORY_LOCAL_SCOPE))).toContain('note')
    write.mockRestore()
    // No second sign-in is needed: the next request finds the note under the account once writing
    // works again.
    expect(await mac.snapshot()).toMatchObject({ scope: 'ada', items: [{ text: 'note' }] })
  })
})

it('evicts old episodes and then unproven scripts until the folder fits', () => {
  const names = [
    'items.json',
    'scripts/proven.applescript',
    'scripts/new.applescript',
    'episodes/2026-02.json',
    'episodes/2026-01.json',
  ]
  const files = names.map((name) => ({ name, bytes: 10, mtimeMs: 0 }))
  // The id matches the file name proven.applescript, and one success is enough to protect that
  // script.
  const items = [memoryItem('proven', { kind: 'script', successCount: 1 })]
  const evicted = (budget: number) => planEviction(files, items, budget).evicted.map(({ name }) => name)
  // Five files of 10 bytes make 50, which fits a budget of 50. At 40 the January episode goes. At
  // 0 both episodes and the new script go, while items.json and the proven script stay, although
  // their 20 bytes are over the budget.
  expect([evicted(50), evicted(40), evicted(0)]).toEqual([[], [names[4]], [names[4], names[3], names[2]]])
})
