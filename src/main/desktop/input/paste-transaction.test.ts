/*
 * Runs the paste transaction against a simulated desk: a clipboard that counts its changes, a
 * field, and an application that reads the clipboard some time after the keys. A case sets delays
 * and failures, the fake clock runs ten seconds, and the result is compared together with the
 * final clipboard and field. The application pastes whatever the clipboard holds at that moment,
 * so a clipboard restored too early shows up as wrong text in the field.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Clipboard, Clips } from '../../../platform/clipboard.ts'
import { runPasteTransaction } from './paste-transaction.ts'
import type { PasteboardState } from './pasteboard-bridge.ts'

// The transaction measures its waits by the same faked clock, which is why settleMs can be
// compared exactly.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

interface Desk {
  /** What the user had copied. */
  copied?: Clips & { lossy?: boolean }
  /** What the focused field holds. */
  field?: string
  /** How long after the keys the application reads the clipboard; Infinity for one that ignores them. */
  consumesAfterMs?: number
  /** When the user copies something else, counted from the keys. */
  userCopiesAfterMs?: number
  /** Whether the system reports its clipboard state. "once-lost" loses the reply after the write. */
  bridge?: 'there' | 'once-lost' | 'none'
  /** Somebody else writes the clipboard between the write and the keys. */
  alsoWritten?: boolean
  /** How long a check of the field takes. */
  lookMs?: number
  /** "answer": the keys are pressed, but the reply is lost. */
  fails?: 'write' | 'keys' | 'answer' | 'restore'
  stopped?: boolean
  /** Copies something for the user. The fake sets it. */
  copyNow?(clips: Clips): void
}

async function paste(text: string, desk: Desk) {
  const { copied = { text: 'old' }, consumesAfterMs = 20, userCopiesAfterMs, bridge = 'there', fails } = desk
  let clips = copied
  // Only differences matter. From 41, the transaction's own write makes 42, which is how a single
  // change is recognised.
  let changes = 41
  let field = desk.field ?? ''
  let asked = 0
  // All writes come through here and raise the count, whoever makes them, so the transaction has
  // to tell its own from the others.
  const copy = (next: Clips) => {
    clips = next
    changes++
  }
  desk.copyNow = copy
  const clipboard: Clipboard = {
    readText: async () => clips.text ?? '',
    read: async () => clips,
    async writeText(next) {
      if (fails === 'write') throw new Error('no room')
      copy({ text: next })
    },
    async write(next) {
      if (fails === 'restore') throw new Error('no room')
      copy(next)
    },
  }
  const state = async (options: { fieldText?: string } = {}): Promise<PasteboardState | null> => {
    // The second request is the one made right after the write, to learn its change count. Losing
    // only that one leaves the state before the write and the later looks at the field known.
    if (bridge === 'none' || (++asked === 2 && bridge === 'once-lost')) return null
    // Only looks at the field are slow; the bare change count comes at once.
    if (options.fieldText && desk.lookMs) await new Promise((resolve) => setTimeout(resolve, desk.lookMs))
    // Splitting gives one piece more than there are matches: "newnew" split by "new" gives three
    // pieces, so two occurrences. Without a text, the search is for a character that no field here
    // holds, which gives 0.
    const occurrences = field.split(options.fieldText ?? '\0').length - 1
    return { changeCount: changes, field: occurrences > 0 ? 'contains' : 'absent', occurrences }
  }
  const pressPaste = async () => {
    // Fails before the application's timer is set, so nothing is ever pasted. "answer" fails after
    // it, so the text still arrives.
    if (fails === 'keys') throw new Error('key-failed')
    // The text is the same, so the content cannot give this write away. The count can: it is now
    // 43, two more than before the paste.
    if (desk.alsoWritten) copy({ text })
    // A timer with an infinite delay would fire almost at once, so none is set.
    if (Number.isFinite(consumesAfterMs))
      setTimeout(() => {
        field += clips.text ?? '(not text)'
      }, consumesAfterMs)
    if (userCopiesAfterMs) setTimeout(() => copy({ text: 'theirs' }), userCopiesAfterMs)
    if (fails === 'answer') throw new Error('keys timed out')
  }
  const pasting = runPasteTransaction(text, {
    clipboard,
    bridge: { state },
    pressPaste,
    refusal: () => (desk.stopped ? 'aborted' : undefined),
  })
  // The clock has to run before the result is awaited, because the transaction itself waits for
  // faked timers. A delay of 50,000 ms lies beyond these ten seconds, so such an application never
  // pastes.
  await vi.advanceTimersByTimeAsync(10_000)
  return { ...(await pasting), clips, field }
}

test('pastes, and restores the clipboard as soon as the field shows the text', async () => {
  const image = new Uint8Array([1, 2])
  const pasted = await paste('new', { copied: { image } })
  // The application reads after 20 ms and the first look comes after 40, so one look is enough.
  expect(pasted).toEqual({
    ok: true,
    field: 'new',
    clips: { image },
    receipt: {
      inputDispatched: 'yes',
      clipboardConsumed: 'yes',
      fieldVerified: 'yes',
      clipboardRestore: 'restored',
      restoredFormats: ['image'],
      settleMs: 40,
    },
  })
})

const ours = { text: 'new' }
const old = { text: 'old' }
const theirs = { text: 'theirs' }

// An application that pastes after 1800 ms has missed the first 500 ms of close looks. The later
// ones come every 150 ms from there, and the one at 1850 finds the text, within the limit of 2500.
test.each<[what: string, Desk, clips: Clips, field: string, receipt: object]>([
  ['waits for a slow application', { consumesAfterMs: 1800 }, old, 'new', { fieldVerified: 'yes' }],
  ['counts how often the field holds it', { field: 'new' }, old, 'newnew', { fieldVerified: 'yes' }],
  [
    'knows that the field may have held it before',
    { field: 'new', consumesAfterMs: Number.POSITIVE_INFINITY },
    old,
    'new',
    { fieldVerified: 'unproven', clipboardConsumed: 'unknown' },
  ],
  [
    'leaves alone what the user copies at once',
    { userCopiesAfterMs: 100, consumesAfterMs: 50_000 },
    theirs,
    '',
    { clipboardRestore: 'user-copied' },
  ],
  [
    'leaves alone what the user copies while it waits for a slow application',
    { userCopiesAfterMs: 1500, consumesAfterMs: 50_000 },
    theirs,
    '',
    { clipboardRestore: 'user-copied' },
  ],
  ['empties a clipboard that was empty', { copied: {} }, {}, 'new', { restoredFormats: [] }],
  ['tells what it could not keep', { copied: { ...old, lossy: true } }, old, 'new', { lossy: true }],
  [
    'goes by the text where nothing counts the changes',
    { bridge: 'none' },
    old,
    'new',
    { ownership: 'text-only', fieldVerified: 'unreadable', clipboardRestore: 'restored' },
  ],
  [
    'takes a single change for its own',
    { bridge: 'once-lost' },
    old,
    'new',
    { ownership: 'text-only', clipboardRestore: 'restored' },
  ],
  [
    'keeps its hands off after more changes than its own',
    { bridge: 'once-lost', alsoWritten: true },
    ours,
    'new',
    { clipboardRestore: 'ownership-unproven' },
  ],
  ['says that the clipboard is lost', { fails: 'restore' }, ours, 'new', { clipboardRestore: 'failed' }],
])('%s', async (_what, desk, clips, field, receipt) => {
  vi.spyOn(console, 'warn').mockReturnValue()
  const pasted = await paste('new', desk)
  expect(pasted).toMatchObject({ ok: true, field, receipt })
  // Compared on its own because toMatchObject ignores additional properties: an expected empty
  // clipboard would match one that still holds something.
  expect(pasted.clips).toEqual(clips)
})

test('reports keys that failed, and touches nothing when the clipboard can’t be written', async () => {
  // Rejected keys may have arrived all the same, so the clipboard is restored only after the long
  // wait for the field.
  expect(await paste('new', { fails: 'keys' })).toMatchObject({
    ok: false,
    error: 'key-failed',
    clips: old,
    receipt: { inputDispatched: 'unknown', fieldVerified: 'no', clipboardRestore: 'restored' },
  })
  expect(await paste('new', { fails: 'write' })).toMatchObject({
    ok: false,
    error: 'no room',
    clips: old,
    field: '',
    receipt: { inputDispatched: 'no', clipboardRestore: 'not-written' },
  })
})

test('does not let a slow application paste the user’s own copy after an unanswered key press', async () => {
  // The application reads at 1800 ms. Had the failed press ended the wait, the clipboard would
  // already be restored and the field would hold "old".
  expect(await paste('new', { fails: 'answer', consumesAfterMs: 1800 })).toMatchObject({
    ok: false,
    field: 'new',
    clips: old,
    receipt: { inputDispatched: 'unknown', fieldVerified: 'yes' },
  })
})

test('restores the clipboard in time however slowly the field is read', async () => {
  // Counted from the keys, the first look is cut off at 500 ms, a full one ends at 1700, and the
  // next, begun at 1850, is cut off at 2500.
  const { receipt, clips } = await paste('new', { lookMs: 1200, consumesAfterMs: Number.POSITIVE_INFINITY })
  expect(receipt.settleMs).toBeLessThanOrEqual(2500)
  expect(clips).toEqual(old)
})

test('restores what the user copied while a slow field was read', async () => {
  const desk: Desk = { lookMs: 1200 }
  // The look before the write takes 1200 ms, so this copy falls within it. The clipboard is read
  // only after that look, so "theirs" is what is kept and put back.
  setTimeout(() => desk.copyNow?.({ text: 'theirs' }), 600)
  expect(await paste('new', desk)).toMatchObject({ clips: theirs, receipt: { clipboardRestore: 'restored' } })
})

test('writes nothing after a stop', async () => {
  // The refusal is asked for after the clipboard is read and before it is written, so neither the
  // clipboard nor the keys are touched.
  expect(await paste('new', { stopped: true })).toMatchObject({
    error: 'aborted',
    field: '',
    receipt: { inputDispatched: 'no', clipboardRestore: 'not-written' },
  })
})
