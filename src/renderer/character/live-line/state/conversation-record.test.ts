/*
 * Checks what a conversation record saves, logs and reports, together with a real store on
 * in-memory storage. The record writes through the store as turns come in, and the tests look at
 * the raw storage as well as at what the store finds again. Two removals are told apart: after
 * `forget` an open record goes on with new turns only, after `clear` it saves nothing more.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { memoryStorage } from '../line.testing.ts'
import { ConversationRecord } from './conversation-record.ts'
import { Owner } from './owner.ts'
import { RecordStore } from './record-store.ts'

afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

function setUp() {
  const storage = memoryStorage()
  const store = new RecordStore(storage)
  const onTurn = vi.fn()
  // Without an id this starts a new conversation. With the id of a saved one, the record continues
  // it.
  const open = (id?: string) => new ConversationRecord(store, new Owner({ onTurn }), id)
  return { storage, store, onTurn, open }
}

const user = (text: string) => ({ role: 'user' as const, text, at: 1 })

it('continues a saved conversation, and keeps the title of its first user turn', () => {
  const { store, open } = setUp()
  const first = open()
  first.pushTurn({ role: 'assistant', text: 'Hello.', at: 1 })
  // The leading space is trimmed and the title cut at 40 characters, which is "long " eight times.
  // The assistant's earlier "Hello." does not become the title.
  first.pushTurn(user(` ${'long '.repeat(20)}`))
  first.end()
  open(first.id).pushTurn(user('and then'))
  expect(store.find(first.id)).toMatchObject({ title: 'long '.repeat(8), turns: { length: 3 } })
})

// The first secret stands out by its form, the second only by the words that introduce it.
it.each([
  ['use', `sk-proj-${'Ab3dEf9h'.repeat(6)}`],
  ['the wifi password is', 'marigold7'],
])(
  'masks the secret of "%s …" in the log, the title, the saved turns and the owner’s copy',
  (lead, secret) => {
    const { storage, onTurn, open } = setUp()
    const log = vi.spyOn(console, 'log').mockImplementation(() => {})
    const said = `${lead} ${secret}, thanks`
    const record = open()
    record.pushTurn(user(said))
    record.linkStartedAsk(said)
    for (const copy of [log.mock.calls, onTurn.mock.calls, [...storage.items]]) {
      expect(JSON.stringify(copy)).toContain(`${lead} [redacted]`)
      expect(JSON.stringify(copy)).not.toContain(secret)
    }
    // The record holds only masked text, so `holds` has to mask its argument too, or the original
    // wording would not be found.
    expect(record.holds('user', said)).toBe(true)
  },
)

it('keeps of an open line only what is said after the user has had something deleted', () => {
  const { storage, store, open } = setUp()
  const record = open()
  record.pushTurn(user('my sister lives in Oslo'))
  record.linkStartedAsk('my sister lives in Oslo')
  // The open record notices this at its next use. It then drops its turns, asks and title, so the
  // next user turn supplies a new title.
  store.forget()
  expect(storage.items.size).toBe(0)
  record.pushTurn(user('what time is it?'))
  record.end()
  expect(JSON.stringify([...storage.items])).not.toContain('sister')
  expect(store.find(record.id)).toMatchObject({ title: 'what time is it?', turns: { length: 1 } })
})

it('saves nothing of a line that was open when the store was cleared', () => {
  const { storage, store, open } = setUp()
  const record = open()
  record.pushTurn(user('my own words'))
  // Changes the store's epoch. The record compares it with the one it was created under and skips
  // its saves from then on.
  store.clear()
  record.end()
  expect(storage.items.size).toBe(0)
  expect(open(record.id).turns).toEqual([])
})

it('resumes the conversation that ended last, unless it is too old or empty', () => {
  vi.useFakeTimers()
  const { store, open } = setUp()
  const [longer, shorter] = [open(), open()]
  // The reverse order makes `longer` end last, at 2000 ms against 1000 ms for `shorter`.
  for (const record of [shorter, longer]) {
    record.pushTurn(user('hi'))
    vi.advanceTimersByTime(1000)
    record.end()
  }
  vi.advanceTimersByTime(1000)
  // A new record without turns is not saved when it ends, so it cannot hide the earlier ones.
  open().end()
  expect(store.latestResumableSessionId(5000)).toBe(longer.id)
  // `longer` ended 1000 ms ago, which is just over the limit of 999.
  expect(store.latestResumableSessionId(999)).toBeUndefined()
})

it('drops only the malformed parts of what is stored', () => {
  const { storage, store } = setUp()
  const turns = [null, user('kept'), { role: 'system', text: 'x', at: 1 }, { role: 'user', text: 2, at: 1 }]
  // The entry 7, the numeric model and three of the four turns are invalid. The rest of
  // conversation `a` must survive, with an empty list for the missing asks.
  storage.setItem('jarn.realtimeSessions', JSON.stringify([7, { id: 'a', startedAt: 1, model: 4, turns }]))
  expect(store.find('a')).toMatchObject({ turns: [user('kept')], model: undefined, linkedAsks: [] })
  storage.setItem('jarn.realtimeSessions', '[{')
  expect(store.find('a')).toBeUndefined()
})
