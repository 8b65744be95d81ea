/*
 * Checks how a snapshot of possible system dialogs is put together, shared between callers and
 * replaced when it gets old. `fixture` builds a reader on fake dependencies and a hand-driven
 * clock, so the age of a read is exact. Fallback tests replace single dependencies to see which
 * source fills the snapshot next, while `slowHelper` holds replies back so that reads can overlap.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { soon } from '../../../../tests/soon.testing.ts'
import { HelperRunError } from '../helper/run-result.ts'
import {
  createSystemModalReader,
  parseCgWindowRows,
  parseSystemModal,
  type SystemModalDeps,
} from './system-modal.ts'

const finder = { owner: 'Finder', bundle: 'com.apple.finder', pid: 5, layer: 0, x: 1, y: 2, w: 3, h: 4 }
const found = JSON.stringify({ ok: true, windows: [finder], pressure: 1 })

function fixture(deps: Partial<SystemModalDeps> = {}) {
  // Starts above 0 because `inputAt` defaults to 0: a read begun at 0 would count as older than
  // the last input and expire after 150 ms instead of 400.
  let time = 1000
  const all = {
    os: { name: 'darwin' as const, run: async () => ({ code: 1, stdout: '', stderr: '' }) },
    axControlAllowed: () => true,
    runHelper: vi.fn(async () => ({ stdout: found, stderr: '' })),
    getFrontmostAppInfo: async () => ({ name: 'Notes', bundle: 'com.apple.Notes' }),
    listWindows: async () => ({ windows: [{ app: 'SecurityAgent', pid: 9, onScreen: true }] }),
    readDesktopState: async () => ({ applicable: false as const }),
    now: () => time,
    ...deps,
  }
  return {
    ...createSystemModalReader(all),
    ...all,
    // Moves only the reader's `now`; the pause between two reads ahead still takes real time.
    pass(ms: number) {
      time += ms
    },
  }
}

// The `void` matters: Vitest runs a function returned from `beforeEach` as cleanup, and the spy is
// itself a function.
beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => {}))
afterEach(() => void vi.restoreAllMocks())

test.each([
  ['{"ok":true,"windows":[]}', { windows: [], ax: [], pressure: -1 }],
  ['{"ok":true}', null],
  ['{"ok":false,"windows":[]}', null],
  ['', null],
])('reads the helper’s reply: %s', (stdout, expected) => {
  expect(parseSystemModal(stdout)).toEqual(expected)
})

test('reads the window server’s list', () => {
  // Only the first row survives, with its pid turned into a number and its missing layer into 0.
  // The others lack an app name or are not objects.
  const rows = [{ app: 'Notes', pid: '12' }, { app: '', pid: 3 }, null, { pid: 4 }]
  expect(parseCgWindowRows(JSON.stringify(rows))).toEqual([{ app: 'Notes', pid: 12, layer: 0 }])
})

test('reads once for a burst of input, and again after an action', async () => {
  const { readSystemModal, runHelper, pass, now } = fixture()
  const slow = readSystemModal()
  // The first read began at 1000 and is still running at 2000. A running read is shared whatever
  // its age, so both callers cost one helper call.
  pass(1000)
  const first = await Promise.all([slow, readSystemModal()])
  expect(first[0]).toMatchObject({ windows: [finder], front: { name: 'Notes' }, pressure: 1 })
  expect(runHelper).toHaveBeenCalledTimes(1)
  await readSystemModal({ fresh: true })
  await readSystemModal()
  expect(runHelper).toHaveBeenCalledTimes(2)
  pass(1000)
  await readSystemModal()
  expect(runHelper).toHaveBeenCalledTimes(3)

  // The last read began at 3000 and is now 200 ms old. That is recent enough for an input at 1,
  // where 400 ms apply, but not for one at 3200, which lowers the limit to 150 ms.
  pass(200)
  await readSystemModal({ inputAt: 1 })
  expect(runHelper).toHaveBeenCalledTimes(3)
  // An input since then may have opened a dialog.
  await readSystemModal({ inputAt: now() })
  expect(runHelper).toHaveBeenCalledTimes(4)
})

/** A helper whose reads end when the test calls their reply. Each has its number as the pressure. */
function slowHelper() {
  const replies: (() => void)[] = []
  const runHelper = () =>
    new Promise<{ stdout: string; stderr: string }>((resolve) => {
      // Computed before the push, so the first read reports 1 and the second 2.
      const stdout = JSON.stringify({ ok: true, windows: [], pressure: replies.length + 1 })
      replies.push(() => resolve({ stdout, stderr: '' }))
    })
  return { replies, runHelper }
}

test('answers from a recent read while it reads ahead, but never from an expired one', async () => {
  const { replies, runHelper } = slowHelper()
  const { readSystemModal, keepSystemModalRead, pass } = fixture({ runHelper })
  const streaming = new AbortController()
  const ahead = keepSystemModalRead(streaming.signal)
  replies[0]!()
  // The second read starts once the first has ended and a real pause of 200 ms is over, hence the
  // polling.
  await soon(() => replies).toHaveLength(2)
  streaming.abort()
  expect(await readSystemModal()).toMatchObject({ pressure: 1 })
  // The first read is now 1000 ms old, so the caller has to wait for the second. Releasing that
  // one also lets `ahead` finish, because the loop waits for its current read even after an abort.
  pass(1000)
  const late = readSystemModal()
  replies[1]!()
  expect(await late).toMatchObject({ pressure: 2 })
  await ahead
})

test('notices a dialog that came up just before the model’s input', async () => {
  const { replies, runHelper } = slowHelper()
  const { readSystemModal, keepSystemModalRead } = fixture({ runHelper })
  const observed = readSystemModal()
  replies[0]!()
  expect(await observed).toMatchObject({ pressure: 1 })
  const streaming = new AbortController()
  const ahead = keepSystemModalRead(streaming.signal)
  // The clock has not moved, so the first read would still be recent. Getting 2 proves that
  // reading ahead dropped it and that this call joined the new read.
  const beforeInput = readSystemModal()
  replies[1]!()
  expect(await beforeInput).toMatchObject({ pressure: 2 })
  streaming.abort()
  await ahead
})

test('falls back to the window server without the helper, and then to the window list', async () => {
  const runHelper = () => Promise.reject(new HelperRunError('helper-missing', { code: 'ENOENT' }))
  expect(await fixture({ runHelper }).readSystemModal()).toMatchObject({
    windows: [{ owner: 'SecurityAgent', pid: 9 }],
    ax: [],
  })
  const run = async () => ({ code: 0, stdout: '[{"app":"loginwindow","pid":3,"layer":8}]', stderr: '' })
  const { readSystemModal } = fixture({ runHelper, os: { name: 'darwin', run } })
  expect(await readSystemModal()).toMatchObject({
    windows: [{ owner: 'loginwindow', layer: 8 }],
  })
})

// Only a numeric exit code with neither `killed` nor `reason` counts as an outdated helper; ENOENT
// is a string.
test.each([
  ['a helper that doesn’t know the command', { code: 2 }, true],
  ['a helper that is slow', { code: 1, killed: true }, false],
  ['a helper that died during the read', { code: 1, reason: 'child_exit' }, false],
  ['no helper', { code: 'ENOENT' }, false],
])('reports %s: %o, %s', async (_, facts, told) => {
  const runHelper = () => Promise.reject(new HelperRunError('failed', facts))
  const { readSystemModal, onSysmodalUnsupported } = fixture({ runHelper })
  const listener = vi.fn()
  onSysmodalUnsupported(listener)
  await readSystemModal()
  // Without `fresh`, the cached fallback snapshot would answer and the helper would not fail a
  // second time.
  await readSystemModal({ fresh: true })
  expect(listener).toHaveBeenCalledTimes(told ? 1 : 0)
})

test('reads no dialog text while the user disallows reading, and uses the owners instead', async () => {
  const { readSystemModal, runHelper } = fixture({ axControlAllowed: () => false })
  expect(await readSystemModal()).toMatchObject({ windows: [{ owner: 'SecurityAgent' }], ax: [] })
  expect(runHelper).not.toHaveBeenCalled()
})

test('reports the front application even without a window, since it may be a password manager', async () => {
  // No source yields a window here, so the front application's name alone keeps the snapshot from
  // being null.
  const blind = {
    runHelper: () => Promise.reject(new HelperRunError('failed')),
    listWindows: async () => ({ windows: [] }),
  }
  expect(await fixture(blind).readSystemModal()).toMatchObject({ windows: [], front: { name: 'Notes' } })
  const getFrontmostAppInfo = () => Promise.reject(new Error('no'))
  expect(await fixture({ ...blind, getFrontmostAppInfo }).readSystemModal()).toBeNull()
})

test('reports a locked screen even when nothing else can be read', async () => {
  const nothing = { pid: 0, elevated: undefined, integrity: 'unknown' }
  const { readSystemModal } = fixture({
    os: { name: 'win32', run: vi.fn() },
    getFrontmostAppInfo: async () => ({ name: '', bundle: '' }),
    runHelper: () => Promise.reject(new HelperRunError('failed')),
    listWindows: async () => ({ windows: [] }),
    readDesktopState: async () => ({
      applicable: true,
      locked: true,
      secure: undefined,
      sessionLocked: true,
      inputDesktop: 'Winlogon',
      self: nothing,
      foreground: { ...nothing, hwnd: 0, hung: false, blocksInput: undefined },
    }),
  })
  // The desktop state is enough for a snapshot, and an unknown `secure` becomes false.
  expect(await readSystemModal()).toMatchObject({ windows: [], desktop: { locked: true, secure: false } })
})
