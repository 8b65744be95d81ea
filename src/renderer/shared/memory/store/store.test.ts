/*
 * Runs a whole page memory against two kinds of store: a fake bridge whose replies and
 * announcements the test controls, and plain page storage with limited room. The bridge tests go
 * through `boundPage`, which waits for the first load before it returns, and then steer the order
 * in which replies, snapshots and timers arrive. They check what the page shows as well as what it
 * sent, because a change appears on the page before its write is answered.
 */
import { describe, expect, it, onTestFinished, vi } from 'vitest'
import type { MemorySnapshot, MemoryWriteReply, UserName } from '../../../../shared/ipc/memory.ts'
import { withDates } from '../../../../shared/memory/dated-text.ts'
import { memoryItem } from '../../../../shared/memory/item.testing.ts'
import type { MemoryDraft, MemoryItem } from '../../../../shared/memory/item.ts'
import { loopMemoryWrite } from '../loop-memory-write.ts'
import { testPageMemory, testStorage } from '../page-memory.testing.ts'
import type { PageMemory } from '../page-memory.ts'
import { NAME_RETRY_MS } from '../user-name/name-sync.ts'
import { MEMORY_KEY } from './backing.ts'
import { type MemoryBridge, WRITE_DEADLINE_MS } from './bridge-backing.ts'
import { MEMORY_ENABLED_KEY, MEMORY_ITEMS_MAX, USAGE_FLUSH_MS } from './memory-cache.ts'

const fact = (text: string, fields: Partial<MemoryDraft> = {}): MemoryDraft => ({
  kind: 'fact',
  source: 'explicit',
  text,
  ...fields,
})
const textsOf = (memory: PageMemory) => memory.readMemory().map(({ text }) => text)

/** A page whose main process the test plays. Writes succeed unless the test says otherwise. */
async function boundPage(first: Partial<MemorySnapshot> = {}, storage = testStorage(), ok = true) {
  // Fake timers let a test step over the write deadline, the usage flush and the name retry. They
  // are switched back when the test finishes, so that later tests get real time.
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const snapshot = (fields: Partial<MemorySnapshot>) => ({
    items: [],
    revision: 1,
    scope: 'ada',
    legacyImported: true,
    ...fields,
  })
  // Does nothing until the page subscribes through `onChanged`; `announce` looks the variable up
  // at each call and so reaches the page's callback.
  let listener = (_snapshot: MemorySnapshot) => {}
  const bridge = {
    load: vi.fn(async () => snapshot(first)),
    write: vi.fn<MemoryBridge['write']>(async () => ({ ok, revision: 5 })),
    installIdentity: async () => ({ deviceId: 'mac', homeDir: '/home/ada' }),
    slotState: vi.fn(async () => ({ forgotten: false, reconciled: true })),
    onChanged(callback: typeof listener) {
      listener = callback
      return () => {}
    },
  }
  const memory = testPageMemory({ bridge, storage })
  await memory.memoryReady()
  return {
    memory,
    bridge,
    announce: (fields: Partial<MemorySnapshot>) => listener(snapshot(fields)),
    lastWrite: () => bridge.write.mock.lastCall?.[0],
    /** Returns the function that answers the next write. */
    holdWrite() {
      const reply = Promise.withResolvers<MemoryWriteReply>()
      // Only the next write hangs on this promise; later ones get the default reply again.
      bridge.write.mockReturnValueOnce(reply.promise)
      return reply.resolve
    },
  }
}

describe('with the bridge', () => {
  it('replaces the old value of a slot and sends only the changed fields', async () => {
    const { memory, lastWrite } = await boundPage({
      items: [memoryItem('I prefer pnpm', { id: 'old' }), memoryItem('other')],
    })
    const saved = await memory.rememberDurably(fact('I prefer yarn'))
    // Both sentences fill the same slot, so the old item is closed and linked to its successor,
    // not deleted. The untouched item is listed with no changed fields.
    expect(lastWrite()).toMatchObject({
      scope: 'ada',
      changedFields: { old: ['validTo', 'supersededBy'], other: [] },
    })
    expect(memory.recall({ ask: 'prefer' }).map(({ item }) => item.id)).toEqual([saved?.id])
    // Saying the same thing again refreshes the held item, so the id does not change.
    expect((await memory.rememberDurably(fact('I prefer yarn')))?.id).toBe(saved?.id)
  })

  it('rolls back a refused write', async () => {
    const { memory, bridge } = await boundPage({ items: [memoryItem('kept')] })
    // Applies to each write from here on, the purge included.
    bridge.write.mockResolvedValue({ ok: false, revision: 1 })
    // The elements are evaluated in order, so the forget starts after the refused save has been
    // rolled back.
    expect([await memory.rememberDurably(fact('lost')), await memory.forgetDurably('kept')]).toEqual([
      null,
      false,
    ])
    memory.purgeMemory()
    // The refused purge brings the item back as well.
    expect([await memory.memoryPersisted(), textsOf(memory)]).toEqual([false, ['kept']])
  })

  it('shows neither change when two queued writes both fail', async () => {
    const { memory } = await boundPage({ items: [memoryItem('kept')] }, testStorage(), false)
    // Both changes are made before either is answered. Undoing the second just to its own starting
    // point would leave "kept" missing, so the page has to return to the list from before the
    // first.
    await Promise.all([memory.forgetDurably('kept'), memory.rememberDurably(fact('lost'))])
    expect(textsOf(memory)).toEqual(['kept'])
  })

  it('reloads when a write succeeds after its deadline', async () => {
    const { memory, bridge, holdWrite } = await boundPage()
    const answer = holdWrite()
    const saving = memory.rememberDurably(fact('late'))
    await vi.advanceTimersByTimeAsync(WRITE_DEADLINE_MS)
    // At the deadline the caller is told that nothing was saved, and the item leaves the page
    // although the write is still open.
    expect([await saving, textsOf(memory)]).toEqual([null, []])
    // What the main process holds by then, for the reload that the late success sets off.
    bridge.load.mockResolvedValue({
      items: [memoryItem('late')],
      revision: 2,
      scope: 'ada',
      legacyImported: true,
    })
    answer({ ok: true, revision: 2 })
    // Advancing by zero moves no clock but lets the waiting promises run.
    await vi.advanceTimersByTimeAsync(0)
    expect(textsOf(memory)).toEqual(['late'])
  })

  it('keeps a saved item when a snapshot from before the write arrives during it', async () => {
    const { memory, announce, holdWrite } = await boundPage()
    const answer = holdWrite()
    const saving = memory.rememberDurably(fact('note'))
    await vi.advanceTimersByTimeAsync(0)
    // This snapshot has no items and the revision from the first load, 1, while the write is open.
    // Its sync state still counts, but its empty list must not remove the note or pass for a wipe.
    announce({ sync: { state: 'failing', cause: 'offline', since: 7, failures: 1 } })
    answer({ ok: true, revision: 2 })
    expect(await saving).toMatchObject({ text: 'note' })
    // Revision 1 is behind the 2 that the write was answered with, so this list is out of date
    // too.
    announce({ revision: 1 })
    expect([textsOf(memory), memory.memoryWipeGeneration()]).toEqual([['note'], 0])
    // Both calls see the same spell, the one that began at 7, so the second has nothing new to
    // tell.
    expect([memory.takeMemorySyncNotice(), memory.takeMemorySyncNotice()]).toEqual([
      expect.stringContaining('internet'),
      null,
    ])
  })

  it('drops queued writes when the account changes', async () => {
    const { memory, bridge, announce, holdWrite } = await boundPage()
    const answer = holdWrite()
    // The first write is already sent when the account changes, and the second is still waiting
    // behind it.
    const saving = [memory.rememberDurably(fact('first')), memory.rememberDurably(fact('second'))]
    await vi.advanceTimersByTimeAsync(0)
    announce({ scope: 'bob', items: [memoryItem('of bob')] })
    // The reply belongs to the former account, so its items must not show up among those of the
    // new one.
    answer({ ok: true, revision: 9, items: [memoryItem('first')] })
    // One call to the bridge proves that the second write was never sent under the new account.
    expect([await Promise.all(saving), textsOf(memory), bridge.write.mock.calls.length]).toEqual([
      [null, null],
      ['of bob'],
      1,
    ])
  })

  it('notices another machine’s wipe once, although an unsynced item is left', async () => {
    const { memory, announce } = await boundPage()
    const onWiped = vi.fn()
    memory.onMemoryWiped(onWiped)
    // Both snapshots carry the same `wipedAt`, so the second one repeats a known wipe. The
    // leftover item shows that a wipe is recognized without an empty list.
    for (const revision of [8, 9]) announce({ revision, items: [memoryItem('unsynced')], wipedAt: 5 })
    expect(onWiped).toHaveBeenCalledOnce()
  })

  it('saves a learned fact only while no wipe has happened since its ask', async () => {
    const { memory, announce } = await boundPage()
    // The 0 is the wipe count at the time of the ask, which matches a page that has seen no wipe
    // yet.
    const learn = (text: string) => loopMemoryWrite(memory, { text, scope: 'ada' }, { wipe: 0 })
    await learn('The billing contact is al@acme.com')
    await learn('The billing contact is bo@acme.com')
    // The second contact replaces the first, so recall offers one answer.
    expect(memory.recall({ ask: 'billing' }).map(({ fact }) => fact)).toEqual([
      'The billing contact is bo@acme.com',
    ])
    // Revision 9 is ahead of the 5 that the writes were answered with, so the empty list counts as
    // a wipe. The count moves past 0, and a fact from the earlier ask is refused.
    announce({ revision: 9 })
    expect([await learn('The user likes tea'), textsOf(memory)]).toEqual([null, []])
  })

  // A learned sentence is refused when it repeats or contradicts what the user said, also across a
  // change of wording or a date. The last two pairs are about different things, so both sentences
  // stay.
  it.each([
    ['my birthday is 3 May', 'The user’s birthday is 4 May', false],
    ['I use Safari', 'The user uses Chrome', false],
    ['I don’t eat meat', 'The user eats meat', false],
    ['I like tea', 'The user likes tea', false],
    ['my flight is tomorrow', 'The user’s flight is tomorrow', false],
    ['my exam is on Friday', 'The user’s exam is on Friday', false],
    ['my manager is on holiday', 'The user’s manager is Anna', true],
    ['my sister is Anna', 'The user’s brother is Tom', true],
  ])('after the user said "%s", keeps the learned "%s": %s', async (said, learned, kept) => {
    // The held text goes through `withDates` first, because some rows contain words such as
    // "tomorrow".
    const note = withDates(said)
    const { memory } = await boundPage({ items: [memoryItem(note)] })
    expect((await loopMemoryWrite(memory, { text: learned, scope: 'ada' }, { wipe: 0 })) !== null).toBe(kept)
    expect(textsOf(memory)).toEqual(kept ? [note, learned] : [note])
  })

  it.each([true, false])(
    'removes the copy in page storage after an import that was saved: %s',
    async (ok) => {
      // The 7 is not an item. The import must leave it out and still send the valid entry beside
      // it.
      const storage = testStorage(new Map([[MEMORY_KEY, JSON.stringify([memoryItem('old'), 7])]]))
      const { memory, lastWrite } = await boundPage({ legacyImported: false }, storage, ok)
      await vi.advanceTimersByTimeAsync(0)
      expect(lastWrite()).toMatchObject({ legacy: true, items: [{ text: 'old' }] })
      // After a failed import the page storage copy has to stay, since the items have not been
      // saved anywhere else.
      expect([await memory.memoryPersisted(), storage.getItem(MEMORY_KEY) === null]).toEqual([ok, ok])
    },
  )

  it('forgets the least valuable item at the cap, unless that is the new one', async () => {
    // The list is exactly at the cap, so one more item pushes one out. Note 7 has the lowest
    // salience, 0.5 against 1 for the others.
    const items = Array.from({ length: MEMORY_ITEMS_MAX }, (_, at) =>
      memoryItem(`note ${at}`, { salience: at === 7 ? 0.5 : 1, lastUsedAt: Date.now() }),
    )
    const { memory, lastWrite } = await boundPage({ items })
    // With salience 0 the new item would itself be the one to go, so the save is refused and
    // nothing is forgotten.
    expect(await memory.rememberDurably(fact('minor', { salience: 0 }))).toBeNull()
    // An explicit draft without a salience gets 0.9, which beats the 0.5 of note 7.
    expect(await memory.rememberDurably(fact('major'))).not.toBeNull()
    expect(lastWrite()?.forgotten).toEqual(['note 7'])
  })

  it('drops a record of an ask before what the user saved or pinned long ago', async () => {
    // Three places are left for the saved items, so the list is full before the new fact arrives.
    // Each record was last used a minute earlier than the one before it.
    const records = Array.from({ length: MEMORY_ITEMS_MAX - 3 }, (_, at) =>
      memoryItem(`Asked "${at}", Done.`, {
        kind: 'outcome',
        source: 'task',
        lastUsedAt: Date.now() - at * 60_000,
      }),
    )
    // Their last use is far older than that of the records, so ranking by recency alone would drop
    // these first.
    const saved = [
      memoryItem('My locker is number 12', { lastUsedAt: 1 }),
      memoryItem('"Jon" means "John"', { lastUsedAt: 1, kind: 'vocab', heard: 'Jon', meant: 'John' }),
      memoryItem('Your sign-in name is Ada.', { lastUsedAt: 1, source: 'task', pinned: true }),
    ]
    const { memory, lastWrite } = await boundPage({ items: [...saved, ...records] })
    await memory.rememberDurably(fact('new'))
    expect(lastWrite()?.forgotten).toEqual([records.at(-1)!.id])
  })

  it('writes usage marks later, on top of what another window changed', async () => {
    const { memory, announce, lastWrite } = await boundPage({ items: [memoryItem('tea', { id: 'a' })] })
    // Recall marks the item as used, but the mark waits for the flush timer.
    memory.recall({ ask: 'tea' })
    announce({ revision: 2, items: [memoryItem('green tea', { id: 'a', useCount: 4 })] })
    await vi.advanceTimersByTimeAsync(USAGE_FLUSH_MS)
    // The flush adds its one use to the 4 from the other window, which makes 5. Sending just the
    // two usage fields as changed leaves the new text alone.
    expect(lastWrite()).toMatchObject({
      items: [{ text: 'green tea', useCount: 5 }],
      changedFields: { a: ['lastUsedAt', 'useCount'] },
    })
  })

  it('fills in the sign-in name only after a sync, and closes its slot when the name is forgotten', async () => {
    const { memory, bridge, lastWrite } = await boundPage()
    const named = (source: UserName['source'], name: string) => async () => ({ name, userId: 'ada', source })
    // The first check says that no sync has happened yet, so the name is held back; the retry gets
    // the default reply and fills it in.
    bridge.slotState.mockResolvedValueOnce({ forgotten: false, reconciled: false })
    await memory.syncUserNameFact(named('sign-in', 'Ada'))
    expect(memory.knownUserNameInfo()).toBeNull()
    await vi.advanceTimersByTimeAsync(NAME_RETRY_MS)
    expect(memory.withUserName('block')).toBe(
      "fact: The user's sign-in name is Ada; it may not be what they go by.\nblock",
    )
    // A name the user typed takes precedence over the one from the sign-in.
    await memory.syncUserNameFact(named('typed', 'Addie'))
    expect(memory.knownUserNameInfo()).toEqual({ name: 'Addie', told: true })

    // The newest item is last, here the typed name. Forgetting it takes the fixed sign-in id
    // along, though that row holds a different name.
    await memory.forgetDurably(memory.readMemory().at(-1)!.id)
    expect([textsOf(memory), lastWrite()?.forgotten]).toEqual([
      [],
      expect.arrayContaining(['user-name-sign-in']),
    ])
    // Once the slot is reported as forgotten, neither source may bring the name back.
    bridge.slotState.mockResolvedValue({ forgotten: true, reconciled: true })
    for (const source of ['typed', 'sign-in'] as const) await memory.syncUserNameFact(named(source, 'Addie'))
    expect(textsOf(memory)).toEqual([])
  })
})

describe('in page storage', () => {
  it('sheds old items when the storage is full, and reports a write that still fails', async () => {
    const stored = new Map<string, string>()
    // Counted in characters of the written value; a longer one makes `setItem` throw, as a full
    // browser storage does.
    let room = 1200
    const setItem = (key: string, value: string) => {
      if (value.length > room) throw new Error('QuotaExceededError')
      stored.set(key, value)
    }
    const memory = testPageMemory({ storage: { ...testStorage(stored), setItem } })
    for (const n of [1, 2, 3, 4, 5, 6]) expect(await memory.rememberDurably(fact(`note ${n}`))).not.toBeNull()
    const kept = textsOf(memory)
    // Now the retry with fewer items fails too. The text stored earlier is untouched, so the list
    // reads as it did before.
    room = 0
    expect([await memory.rememberDurably(fact('lost')), textsOf(memory)]).toEqual([null, kept])
  })

  it('rewrites items, masks keys, and neither reads nor saves while memory is off', () => {
    const storage = testStorage()
    const memory = testPageMemory({ storage })
    // No wait is needed here, because page storage is written within the call.
    for (const text of ['a one', 'a two', `key sk-${'a1B2'.repeat(6)}`]) memory.remember(fact(text))
    // The item with the masked key gets the same `pinned` value it had, so it does not count as
    // changed.
    const change = (item: MemoryItem) =>
      item.text === 'a one' ? null : { ...item, pinned: item.text === 'a two' }
    expect([memory.rewriteMemory(change), textsOf(memory)]).toEqual([
      { changed: 1, dropped: 1 },
      ['a two', 'key [redacted]'],
    ])
    // The items are still stored, yet reads come back empty and new drafts are refused.
    storage.setItem(MEMORY_ENABLED_KEY, '0')
    expect([memory.remember(fact('new')), textsOf(memory)]).toEqual([null, []])
  })
})
