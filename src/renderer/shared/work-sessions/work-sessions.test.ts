/*
 * Tests the session store together with the modules behind it: stored turns, splitting, deletion,
 * follow-on rules, the history digest and task ledgers. Most cases build a store through
 * storeWith, act on it and read the session back, so they check what was kept and not only what a
 * call returned. Time is faked throughout, and the cases that depend on the age of a session move
 * the clock themselves.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { testStorage } from '../memory/page-memory.testing.ts'
import { type FollowOnContext, isFollowOn, joinsOpenSession } from './follow-on.ts'
import { sessionHistoryDigest } from './history-digest.ts'
import { askIdsOf, type SessionTurn } from './session.ts'
import { SESSIONS_ENABLED_KEY, SessionStore } from './session-store.ts'
import { MAX_SESSIONS } from './stored-list.ts'
import { validateTaskLedger } from './task-ledger.ts'
import { MAX_TURNS_PER_SESSION } from './turns.ts'

// With fake timers Date.now stands still until a test advances it, so turns appended in a row get
// the same time.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/**
 * Creates one session named after the first prompt and appends the turns to it. The store asks for
 * the account through a callback, so a test switches accounts by changing user.id. session() reads
 * from the store at each call, so a value taken earlier can serve as the state before a change.
 */
function storeWith(...turns: Partial<SessionTurn>[]) {
  const user = { id: 'ada' as string | null | undefined }
  const storage = testStorage()
  const store = new SessionStore(storage, () => user.id)
  const { id } = store.create(turns[0]?.prompt ?? 'first')!
  for (const turn of turns) store.appendTurn(id, turn)
  return { user, storage, store, id, session: () => store.get(id)! }
}

describe('SessionStore', () => {
  it('keeps each account’s sessions apart, and writes none before the account is known', () => {
    const { user, store, id } = storeWith({ prompt: 'plan the surprise party' })
    // Another account and both kinds of missing id have to look the same from outside: no list, no
    // active session and a refused turn.
    for (const other of ['bob', null, undefined]) {
      user.id = other
      expect([store.listSessions(), store.getActive(), store.appendTurn(id, {})]).toEqual([[], null, null])
    }
    // The loop has left the account undefined here, which is the state before it is known.
    expect(store.create('early ask')).toBeNull()
    user.id = 'ada'
    expect(store.getActive()?.title).toBe('Plan the surprise party')
  })

  it('changes nothing while sessions are off', () => {
    const { storage, store, id } = storeWith()
    storage.setItem(SESSIONS_ENABLED_KEY, '0')
    expect([store.create('ask'), store.appendTurn(id, {})]).toEqual([null, null])
  })

  it('stores addresses without their secrets, and drops unusable links and actions', () => {
    const { session } = storeWith({
      subject: 'report',
      links: [
        { label: 'First', url: 'https://me:pw@example.com/a?token=1' },
        { label: 'Second', url: 'https://example.com/a#b' },
        { label: 'File', url: 'file:///etc/passwd' },
      ],
      actions: [
        { tool: 'open', label: 'Open', target: 'Notes' },
        { tool: 'keys', label: ' ' },
      ],
    })
    expect(session().turns[0]?.links).toEqual([{ label: 'First', url: 'https://example.com/a' }])
    expect(session().turns[0]?.actions).toEqual([{ tool: 'open', label: 'Open', state: 'verified' }])
    // The page has the subject of the turn as its label, not the "First" of the link, because
    // withTurn passes the subject to mergeUrl.
    expect(session().urls).toMatchObject([{ url: 'https://example.com/a', label: 'report' }])
  })

  it('folds surplus turns into the summary and still counts them', () => {
    // Together with the two named turns this makes 32, two above the limit. The first is told by
    // its subject and the second, which has none, by its outcome, which gives "one; two".
    const rest = Array.from({ length: MAX_TURNS_PER_SESSION }, () => ({ prompt: 'more' }))
    const { session } = storeWith({ subject: 'one' }, { outcome: 'two' }, ...rest)
    expect(session()).toMatchObject({ summary: 'one; two', turnCount: MAX_TURNS_PER_SESSION + 2 })
    expect(session().turns).toHaveLength(MAX_TURNS_PER_SESSION)
  })

  it('keeps the newest sessions with one active, and drops the oldest when the storage is full', () => {
    const { store, storage, id } = storeWith()
    // With the session of storeWith there are now 41, so the oldest falls out of the list.
    for (let count = 0; count < MAX_SESSIONS; count++) store.create(`ask ${count}`)
    expect(store.get(id)).toBeNull()
    expect(store.listSessions().filter(({ status }) => status === 'active')).toHaveLength(1)
    // Only the first write throws. The retry then stores the list with one session less, which is
    // why 39 are left although the turn was accepted.
    vi.spyOn(storage, 'setItem').mockImplementationOnce(() => {
      throw new Error('QuotaExceededError')
    })
    expect(store.appendTurn(store.getActive()!.id, { prompt: 'late' })).not.toBeNull()
    expect(store.listSessions()).toHaveLength(MAX_SESSIONS - 1)
  })

  it('attaches each learned memory to its ask once', () => {
    const [tea, rows] = [
      { id: 'm1', text: 'Likes tea' },
      { id: 'm2', text: 'Rows on Sundays' },
    ]
    const { store, session } = storeWith({ askId: 'a1', memories: [tea] }, { askId: 'a2' })
    // The text differs only in letter case from the note that the turn has, so nothing is added
    // and the answer is false.
    expect(store.attachTurnMemories('a1', [{ id: 'm1', text: 'likes TEA' }])).toBe(false)
    expect(store.attachTurnMemories('a1', [rows])).toBe(true)
    expect(session().turns.map(({ memories }) => memories)).toEqual([[tea, rows], undefined])
  })

  it('splits unrelated turns, drops empty sessions, and never gives two sessions one id', () => {
    const { store, id } = storeWith({ prompt: 'open Calendar' }, { prompt: 'play some jazz' })
    // This session gets no turns, so the repair has to drop it. The next line makes the first
    // session active again, as the last part of a split takes over the status it finds.
    store.create('interrupted')
    store.setActive(id)
    expect(store.repairMismatchedSessions()).toMatchObject([
      { id: `${id}--g0`, status: 'paused', title: 'Open Calendar' },
      { id, status: 'active', title: 'Play some jazz' },
    ])
    // The last part kept the id, and this turn makes it split once more. That yields a second
    // "--g0" id beside the one from the first split, so one of the two has to get its creation
    // time as a suffix.
    store.appendTurn(id, { prompt: 'book a flight' })
    expect(new Set(store.repairMismatchedSessions().map((session) => session.id)).size).toBe(3)
  })
})

describe('deletions', () => {
  const note = { id: 'm1', text: 'I live in Berlin' }
  const save = { tool: 'memory_write', label: 'memory_write', state: 'verified' }
  const open = { tool: 'open', label: 'open', state: 'verified' }
  // Such a turn satisfies onlySavedNotes: a loop route, no addresses and no action but
  // memory_write.
  const saved = { route: 'loop:do', actions: [save], memories: [note] }
  // The open action and the link show that this ask did more than save notes, so only the
  // forgotten note may leave it.
  const flat = {
    prompt: 'I live in Berlin now. Find me a flat',
    route: 'loop:do',
    actions: [save, open],
    links: [{ label: 'Flats', url: 'https://flats.example/1' }],
    memories: [note, { id: 'm2', text: 'I look for a flat' }],
  }

  // The last column says what becomes of the turn: null removes it, an empty object leaves it
  // unchanged, and otherwise the named fields change. The second row has a note without an id,
  // which has to be found by its text.
  it.each<[string, Partial<SessionTurn>, Partial<SessionTurn> | null]>([
    ['the ask that only saved it', saved, null],
    ['such an ask of an earlier version', { ...saved, memories: [{ text: 'I live in Berlin' }] }, null],
    ['another ask with the same words', { prompt: 'Find live music in Berlin', route: 'loop:do' }, {}],
    ['an ask that saved another note', { ...saved, memories: [{ id: 'm3', text: 'Berlin' }] }, {}],
    ['an ask that found something too', flat, { memories: [flat.memories[1]!] }],
    ['an ask that was answered too', { ...saved, route: 'loop:answer' }, { memories: undefined }],
  ])('forgets a note with, or keeps, %s', (_name, turn, changes) => {
    const { store, id, session } = storeWith({ prompt: 'open Maps' }, { askId: 'a1', ...turn })
    // The ledger is here to show that forgetting a note leaves the rest of the session alone: the
    // last check compares all fields, with only turns and turnCount replaced.
    store.updateTaskLedger(id, {
      version: 1,
      taskId: 't1',
      request: 'Go',
      revision: 1,
      steps: [
        { id: 'request', instruction: 'Go', successCriterion: 'Gone', status: 'pending', evidence: [] },
      ],
    })
    const before = session()
    store.forgetNotes([note])
    const [first, second] = before.turns
    // The JSON round trip drops fields that are undefined, so the row with undefined memories
    // expects a turn without them.
    const turns = changes ? [first, JSON.parse(JSON.stringify({ ...second, ...changes }))] : [first]
    expect(session()).toEqual({ ...before, turns, turnCount: turns.length })
  })

  it('names a session anew when the ask that gave it its name is forgotten', () => {
    // The first and third turns only saved the note, so just "open Maps" is left. The title came
    // from the first prompt and the subject from the third turn, and both have to be replaced.
    const { store, session } = storeWith(
      { ...saved, prompt: 'Note that I live in Berlin' },
      { prompt: 'open Maps' },
      { ...saved, prompt: 'Note my city', subject: 'I live in Berlin' },
    )
    store.forgetNotes([note])
    // Searching the whole JSON also covers fields that no other check names.
    expect(JSON.stringify(session())).not.toContain('Berlin')
  })

  it('deletes what a session left undone with it, also from the other part of a split one', () => {
    const { store, id } = storeWith(
      { askId: 'a1', prompt: 'open Calendar' },
      { askId: 'a2', prompt: 'play jazz' },
    )
    const step = { successCriterion: 'Done', status: 'pending', evidence: [] }
    for (const [taskId, request] of [
      ['a1', 'open Calendar'],
      ['a2', 'play jazz'],
    ]) {
      const steps = [{ ...step, id: 'request', instruction: request }]
      // The second call finds the task a1 unfinished, so it is parked and a2 becomes current. The
      // split then copies both ledgers into each part.
      store.updateTaskLedger(id, { version: 1, taskId, request, revision: 0, steps })
    }
    const [first] = store.repairMismatchedSessions()
    // The first part holds only the ask a1. Removing it has to take that task out of the other
    // part as well, while a2 stays there.
    store.remove(first!.id)
    expect(store.unfinishedTasks().map(({ request }) => request)).toEqual(['play jazz'])
    expect(JSON.stringify(store.listSessions())).not.toContain('Calendar')
  })

  it('knows the asks of a session that were folded into its summary, also after a split', () => {
    // There are 35 asks, five above the limit, so a0 to a4 are folded. The split leaves 25
    // Calendar turns in the first part and five jazz turns in the second.
    const asks = Array.from({ length: MAX_TURNS_PER_SESSION + 5 }, (_, at) => ({
      askId: `a${at}`,
      prompt: at < MAX_TURNS_PER_SESSION ? 'open Calendar' : 'play some jazz',
    }))
    const { store, id } = storeWith(...asks)
    expect(askIdsOf(store.get(id)!)).toEqual(asks.map(({ askId }) => askId))
    const parts = store.repairMismatchedSessions()
    expect(parts).toHaveLength(2)
    // Comparing the full lists also catches repeats: if the second part kept the folded ids too,
    // a0 to a4 would appear twice.
    expect(parts.flatMap(askIdsOf).sort()).toEqual(asks.map(({ askId }) => askId).sort())
  })
})

describe('following on', () => {
  const notes = { prompt: 'write a packing list in Notes', app: 'Notes', route: 'loop:do' }
  const question = { prompt: 'what is a quasar', route: 'loop:answer' }
  const page = { prompt: 'get the forecast', app: 'Safari', urls: ['https://www.example.com/a'] }

  // Each row gives the earlier turn, the new ask, its context, the minutes between them and
  // whether it follows on. Neighbouring rows hold the time limits in place: "make it shorter"
  // joins after 20 minutes but not after 31, "that’s wrong" after 1 but not 6, and a new question
  // after 1 but not 3.
  it.each<[Partial<SessionTurn>, string, FollowOnContext, number, boolean]>([
    [notes, 'yes', {}, 0, true],
    [notes, 'yes, open Calculator', {}, 0, false],
    [notes, 'make it shorter', {}, 20, true],
    [notes, 'make it shorter', {}, 31, false],
    [notes, 'that’s wrong', {}, 1, true],
    [notes, 'that’s wrong', {}, 6, false],
    [notes, 'add socks to the packing pile', {}, 20, true],
    [notes, 'write a poem', {}, 0, false],
    [notes, 'start over', { app: 'notes' }, 5, true],
    [question, 'how far is Mars', {}, 1, true],
    [question, 'how far is Mars', {}, 3, false],
    [question, 'more detail, please', {}, 20, true],
    [question, 'play the number one hit', {}, 20, false],
    [page, 'find a recipe', { app: 'Safari' }, 1, false],
    [page, 'find a recipe', { url: 'example.com/b' }, 1, true],
  ])('after %j, "%s" with %j, %i minutes later: %s', (turn, ask, context, minutes, expected) => {
    const session = storeWith(turn).session()
    vi.advanceTimersByTime(minutes * 60_000)
    expect(isFollowOn(ask, session, context)).toBe(expected)
  })

  // The last turn was about Notes, and "write a poem" does not follow on from it by itself. A
  // tapped chip joins even after ten hours. A live conversation joins after five minutes, but not
  // when the ask opens another app.
  it.each<[string, FollowOnContext, number, boolean]>([
    ['write a poem', { chipTap: true }, 600, true],
    ['write a poem', { liveConversation: true }, 5, true],
    ['open Calculator', { liveConversation: true }, 5, false],
  ])('"%s" with %j joins after %i minutes: %s', (ask, context, minutes, expected) => {
    const session = storeWith(notes).session()
    vi.advanceTimersByTime(minutes * 60_000)
    expect(joinsOpenSession(ask, session, context)).toBe(expected)
  })
})

describe('sessionHistoryDigest', () => {
  const turns = Array.from({ length: 7 }, (_, at) => ({ prompt: `ask ${at}`, outcome: 'x'.repeat(60) }))

  it('counts the older turns, and keeps the newest line when it is too long', () => {
    // The heading takes 41 characters and the line of the newest ask 78, which makes 120 with the
    // line break. A second line of that length would go beyond 130, so the older ones are left
    // out.
    expect(sessionHistoryDigest(storeWith(...turns).session(), { maxChars: 130 })).toBe(
      `earlier this session: Ask 0 (1 more step)\n- asked "ask 6" → ${'x'.repeat(60)}`,
    )
  })

  it('marks a guess, and leaves it out when the ask is to read a source', () => {
    // The route loop:chat is what marks this answer as a guess. It is the only turn, so leaving it
    // out makes the whole digest empty.
    const session = storeWith({ prompt: 'the limit?', outcome: '10', route: 'loop:chat' }).session()
    expect(sessionHistoryDigest(session)).toContain('→ (from model memory, nothing was read) 10')
    expect(sessionHistoryDigest(session, { ask: 'check the docs for it' })).toBe('')
  })
})

describe('task ledgers', () => {
  const step = { id: 'request', instruction: 'Do', successCriterion: 'Done', status: 'pending', evidence: [] }
  // The evidence names a tool call, without which the schema refuses a verified step.
  const verified = { ...step, status: 'verified', evidence: [{ toolCallId: 'c1', description: 'seen' }] }
  const ledger = (fields = {}) => ({
    version: 1,
    taskId: 't1',
    request: 'Go',
    revision: 1,
    steps: [step],
    ...fields,
  })

  // Each case breaks one rule: a whole revision number, the presence of the request step, unique
  // step ids, a blocker for a blocked step, evidence for a verified one, an id in that evidence,
  // and the size limit. The padding is an unknown field, which counts because the size is taken
  // before parsing.
  it.each([
    [{ revision: 1.5 }],
    [{ steps: [{ ...step, id: 'other' }] }],
    [{ steps: [step, step] }],
    [{ steps: [{ ...step, status: 'blocked' }] }],
    [{ steps: [{ ...step, status: 'verified' }] }],
    [{ steps: [{ ...verified, evidence: [{ description: 'no id' }] }] }],
    [{ padding: 'x'.repeat(24_000) }],
  ])('refuses case %#', (fields) => expect(validateTaskLedger(ledger(fields))).toBeNull())

  // The held ledger has revision 1 and a pending step. An identical copy passes, but the same
  // revision with a verified step does not. Revision 2 may verify the step and add another; a
  // lower revision or a changed criterion is refused.
  it.each([
    [{}, true],
    [{ steps: [verified] }, false],
    [{ revision: 2, steps: [verified, { ...step, id: 'next' }] }, true],
    [{ revision: 0 }, false],
    [{ revision: 2, steps: [{ ...step, successCriterion: 'Easier' }] }, false],
  ])('an update with %j is accepted: %s', (fields, accepted) => {
    const { store, id } = storeWith()
    store.updateTaskLedger(id, ledger())
    expect(store.updateTaskLedger(id, ledger(fields))).toBe(accepted)
  })

  it('parks an unfinished ledger and files a complete one', () => {
    const { store, id, session } = storeWith()
    store.updateTaskLedger(id, ledger())
    store.updateTaskLedger(id, ledger({ taskId: 't2', steps: [verified] }))
    expect(session().parkedTaskLedgers).toEqual([ledger()])
    // The held t2 is complete, so it is filed as completed, and t1 leaves the parked list because
    // it is current again. The emptied list reads back as undefined.
    store.updateTaskLedger(id, ledger())
    expect(session().parkedTaskLedgers).toBeUndefined()
    expect(session().completedTaskLedgers).toMatchObject([{ taskId: 't2' }])
  })
})
