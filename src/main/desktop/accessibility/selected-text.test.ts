/*
 * Runs the selected-text reader against a simulated desktop whose clipboard, process id and write
 * count live in one mutable `desk` object. Accessibility finds nothing by default, so a read goes
 * on to the clipboard copy unless a test blocks it. Each test changes one condition and then
 * checks the returned text along with what happened to the clipboard.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Clips } from '../../../platform/clipboard.ts'
import type { SystemName } from '../../../platform/operating-system.ts'
import { errResp } from '../helper/mac-daemon-client.ts'
import { HelperRunError } from '../helper/run-result.ts'
import { createSelectedTextReader } from './selected-text.ts'

// Besides silencing output, the spy records the log lines that the activation test compares.
beforeEach(() => void vi.spyOn(console, 'log').mockImplementation(() => {}))
afterEach(() => vi.restoreAllMocks())

const COPIED = { text: 'one.txt', files: ['/Users/ada/one.txt'] }
const SELECTION = 'the selected words'

/** A Mac where accessibility reports no selection. `copies` is what the front app copies. */
function setUp({
  system = 'darwin' as SystemName,
  front = 'Notes',
  copies = SELECTION as string | null,
} = {}) {
  // `writes` counts only what the reader writes; the simulated copy assigns `clips` directly.
  const desk = { clips: COPIED as Clips & { lossy?: boolean }, writes: 0, pid: 12 as number | null }
  const write = async (clips: Clips) => {
    desk.clips = clips
    desk.writes++
  }
  const readHelper = vi.fn(async () => '{"ok":true,"text":""}')
  // This failure is not a refused permission, so the reader goes on to ask `readHelper`.
  const selection = vi.fn(async () => errResp(0, 'child_exit', 'socket closed'))
  const reportError = vi.fn()
  const run = vi.fn(async () => ({ code: 0, stdout: '', stderr: '' }))
  const synthCopyKeystroke = vi.fn(async () => {
    // The copy lands after the keystroke has resolved but before the first look at 20 ms. With
    // null, the reader's own marker stays on the clipboard until the 300 ms wait runs out.
    if (copies !== null) setTimeout(() => (desk.clips = { text: copies }), 1)
    return true
  })
  const { getSelectedText } = createSelectedTextReader({
    os: { name: system, run },
    selection,
    readHelper,
    axControlAllowed: () => true,
    clipboard: {
      read: async () => desk.clips,
      readText: async () => desk.clips.text ?? '',
      write,
      writeText: (text) => write({ text }),
    },
    synthCopyKeystroke,
    getFrontmostAppInfo: async () => ({ name: front, bundle: '' }),
    isJarnApp: (name) => name === 'Jarn',
    getLastUserFrontmostApp: () => ({ name: 'Notes', bundle: '' }),
    pidOfRunningApp: async () => desk.pid,
    reportError,
  })
  return { desk, selection, readHelper, reportError, run, synthCopyKeystroke, getSelectedText }
}

test('falls back to copying the selection, and restores the clipboard', async () => {
  const { desk, getSelectedText } = setUp()
  expect(await getSelectedText()).toBe(SELECTION)
  expect(desk.clips).toEqual(COPIED)
  const nothing = setUp({ copies: null })
  expect(await nothing.getSelectedText()).toBe('')
  expect(nothing.desk.clips).toEqual(COPIED)
})

// The write count is compared because a borrowed and restored clipboard would look the same as an
// untouched one. The forbidden case also shows that text in a reply with an error is discarded.
test.each([
  ['accessibility tells', {}, {}, '{"text":"told"}', 'told'],
  ['it is Windows', { system: 'win32' as const }, {}, '{"text":""}', ''],
  ['copying is forbidden', {}, { clipboardFallback: false }, '{"error":"not-trusted","text":"x"}', ''],
  ['Jarn is in front', { front: 'Jarn' }, {}, '{"text":""}', ''],
])('never touches the clipboard when %s', async (_case, mac, options, reply, text) => {
  const { desk, readHelper, getSelectedText } = setUp(mac)
  readHelper.mockResolvedValue(reply)
  expect(await getSelectedText(options)).toBe(text)
  expect(desk.writes).toBe(0)
})

test('does not retry a read that the daemon is not permitted', async () => {
  const { selection, readHelper, getSelectedText } = setUp()
  selection.mockResolvedValue(errResp(0, 'permission_denied', 'not-trusted'))
  expect(await getSelectedText({ clipboardFallback: false })).toBe('')
  expect(readHelper).not.toHaveBeenCalled()
})

// The `lossy` flag has to stop the copy before the marker is written, since that write would
// already destroy the content.
test('does not touch a clipboard that could not be restored', async () => {
  const { desk, getSelectedText } = setUp()
  desk.clips = { text: 'a table', lossy: true }
  expect(await getSelectedText()).toBe('')
  expect(desk.writes).toBe(0)
})

// The clipboard no longer holds the marker when the reader comes to restore it, so the old content
// isn't written over the user's.
test('keeps what the user copies in the meantime', async () => {
  const { desk, synthCopyKeystroke, getSelectedText } = setUp()
  synthCopyKeystroke.mockImplementation(async () => {
    desk.clips = { text: 'the user’s own' }
    return false
  })
  expect(await getSelectedText()).toBe('')
  expect(desk.clips).toEqual({ text: 'the user’s own' })
})

// The process id is passed to the script as an argument, and its exit code 0 counts as success
// even though the simulated front application stays Jarn.
test('activates the user’s application for the copy when allowed, and never launches it', async () => {
  const { desk, run, getSelectedText } = setUp({ front: 'Jarn' })
  expect(await getSelectedText({ allowActivate: true })).toBe(SELECTION)
  expect(run.mock.calls).toEqual([
    ['/usr/bin/osascript', ['-e', expect.stringContaining('unix id'), '12'], { timeoutMs: 4000 }],
  ])
  // Without a process id the reader stops before running the script, hence still one call in
  // total.
  desk.pid = null
  expect(await getSelectedText({ allowActivate: true })).toBe('')
  expect(run).toHaveBeenCalledOnce()
  expect(vi.mocked(console.log).mock.calls.flat()).toEqual([
    '[jarn-a11y] selection copy — re-activated "Notes" (pid 12) → ok',
    '[jarn-a11y] selection copy skipped — "Notes" is no longer running (never launching it to read a selection)',
  ])
})

// Either failure leaves the text empty, so the clipboard copy still runs. ENOENT marks a missing
// helper and stays unreported; exit code 9 is reported as a warning.
test('reports a helper that fails, and not one that is missing', async () => {
  const { readHelper, reportError, getSelectedText } = setUp()
  readHelper.mockRejectedValueOnce(new HelperRunError('helper-missing', { code: 'ENOENT' }))
  expect(await getSelectedText()).toBe(SELECTION)
  expect(reportError).not.toHaveBeenCalled()
  readHelper.mockRejectedValueOnce(new HelperRunError('crashed', { code: 9 }))
  await getSelectedText()
  expect(reportError.mock.lastCall![1]).toMatchObject({ where: 'ax.selection.helper_exit', level: 'warning' })
})
