/*
 * Tests the dialog operator with a fake file system, a fake macOS dialog call and a fake Windows
 * helper. The refusals must come before the dialog is touched, so they also check that the macOS
 * call was not made. The Windows cases feed in one dump of the dialog after another and compare
 * the exact input that was sent.
 */
import { expect, test, vi } from 'vitest'
import { createDialogFileOperator, type DialogDeps } from './operator.ts'
import { type DialogFileRequest, dialogFileToReceipt, parseDialogFileInput } from './request.ts'

const FOLDERS = ['/var/robin', '/var/robin/Documents', '/private/var/robin/.ssh', '/tmp/secret', 'C:\\Docs']
/**
 * The home folder has another real location, and Documents/keys leads into the real .ssh, so some
 * refusals depend on resolving links.
 */
const REAL: Record<string, string> = {
  '/var/robin': '/data/robin',
  '/var/robin/Documents': '/data/robin/Documents',
  '/var/robin/Documents/keys': '/data/robin/.ssh',
}

function setUp(overrides: Partial<DialogDeps> = {}) {
  const macDialogFile = vi.fn<DialogDeps['macDialogFile']>(async () => ({
    ok: true,
    result: {},
    ms: 1,
    lane: 1,
  }))
  const operate = createDialogFileOperator({
    platform: 'darwin',
    home: '/var/robin',
    // Blocks the /private spelling alone, so /tmp/secret is refused only if its alias is checked
    // too.
    isBlocked: (path) => path.startsWith('/private/tmp/secret'),
    stat: async (path) => (FOLDERS.includes(path) ? { isFile: () => false, isDirectory: () => true } : null),
    realpath: async (path) => REAL[path] ?? null,
    macDialogFile,
    runHelper: () => Promise.reject(new Error('no helper')),
    runAx: async () => ({ ok: true }),
    ...overrides,
  })
  return { operate, macDialogFile }
}

// The protected paths are reached directly, through /private with other capitals, through the real
// home, through a link, through ".." in the file name and through a blocked folder. The invalid
// ones are relative, hold a NUL, name a folder without a file, or do not exist.
test.each<[DialogFileRequest, string]>([
  [{ op: 'save', path: '~/.ssh/id' }, 'permission_denied'],
  [{ op: 'save', path: '/private/var/robin/.SSH/id' }, 'permission_denied'],
  [{ op: 'save', path: '/data/robin/.aws/config' }, 'permission_denied'],
  [{ op: 'save', path: '~/Documents/keys/new' }, 'permission_denied'],
  [{ op: 'save', path: '~/Documents', filename: '../.ssh/id' }, 'permission_denied'],
  [{ op: 'save', path: '/tmp/secret/a.txt' }, 'permission_denied'],
  [{ op: 'save', path: 'Documents/a.txt' }, 'invalid_path'],
  [{ op: 'save', path: '~/Documents/a\0.txt' }, 'invalid_path'],
  [{ op: 'save', path: '~/Documents' }, 'invalid_path'],
  [{ op: 'open', path: '~/Documents/none.txt' }, 'invalid_path'],
])('refuses %j as %s before the dialog is touched', async (request, error) => {
  const { operate, macDialogFile } = setUp()
  expect(await operate(request)).toMatchObject({ ok: false, dismissed: false, error })
  expect(macDialogFile).not.toHaveBeenCalled()
})

test('saves under the folder and name, and reports a missing dialog', async () => {
  const { operate, macDialogFile } = setUp()
  // The operation is given with a capital and a trailing space, which the parser must remove.
  const request = parseDialogFileInput({ op: 'Save ', path: '~/Documents', filename: 'a.txt' })!
  expect(dialogFileToReceipt(await operate(request)).out).toBe(
    'dialog_file save (/var/robin/Documents/a.txt): dismissed',
  )
  const error = { code: 1, reason: 'failed', message: 'no-active-dialog' }
  // The reason is just "failed" here, so no_dialog has to be derived from the message.
  macDialogFile.mockResolvedValue({ ok: false, error, ms: 1, lane: 1 })
  expect(dialogFileToReceipt(await operate(request)).out).toBe('dialog_file save failed (no_dialog)')
})

const row = (tag: string, label: string, x: number) => ({ tag, label, x, y: 0, w: 10, h: 10 })
/**
 * The search field comes first on purpose: the operator must choose the field labelled as the file
 * name, not the first one that takes text.
 */
const DIALOG = [
  row('textfield', 'Search Docs', 0),
  row('combobox', 'File name:', 20),
  row('button', 'Save', 40),
  row('button', 'Cancel', 60),
]

test.each([
  ['closes', [DIALOG, []], undefined],
  ['stays open', [DIALOG, DIALOG], 'dismiss_timeout'],
  ['cannot be read afterwards', [DIALOG], 'dismiss_timeout'],
  ['asks about replacing', [DIALOG, [row('button', 'Yes', 0), row('button', 'No', 20)]], 'dismiss_timeout'],
])('fills the name field of a Windows dialog that %s', async (_name, dumps, error) => {
  const runAx = vi.fn(async (_args: string[]) => ({ ok: true }))
  // Each run of the helper takes the next dump. Once they run out it answers with an object
  // instead of a list, which stands for a dialog that cannot be read.
  const left = [...dumps]
  const { operate } = setUp({
    platform: 'win32',
    home: 'C:\\Users\\robin',
    runAx,
    runHelper: async () => ({ stdout: JSON.stringify(left.shift() ?? { ok: false }), stderr: '' }),
  })
  expect((await operate({ op: 'save', path: 'C:/Docs/a.txt', timeoutMs: 1 })).error).toBe(error)
  // The clicks go to the middle of the boxes: 20 + 10 / 2 = 25 for the name field and 40 + 10 / 2
  // = 45 for Save. The path is typed with backslashes because it was normalized first.
  expect(runAx.mock.calls.map(([args]) => args)).toEqual([
    ['clickat', '25', '5', 'left'],
    ['keys', 'ctrl+a'],
    ['typefocus', 'C:\\Docs\\a.txt'],
    ['pressat', '45', '5'],
  ])
})
