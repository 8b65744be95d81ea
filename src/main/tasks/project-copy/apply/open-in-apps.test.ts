/*
 * Checks the search for open files against a real process and real lock files, then against canned
 * lsof output, and last the warning text built from such rows.
 */
import { spawn } from 'node:child_process'
import { symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it, onTestFinished } from 'vitest'
import { soon } from '../../../../../tests/soon.testing.ts'
import { tempFolder } from '../../../../../tests/temp-folder.testing.ts'
import { runTool } from '../../../../platform/run-tool.ts'
import { openInApps, openInAppsLine } from './open-in-apps.ts'

it('finds the programs that have a file open, and the locks of Vim and Emacs', async () => {
  const folder = tempFolder()
  // The space and the umlaut matter: a path that lsof prints counts only if, once unescaped, it
  // equals the one asked for.
  const [open, vim, emacs, closed] = ['offen ü.txt', 'b.txt', 'c.txt', 'd.txt'].map((name) => {
    writeFileSync(join(folder, name), 'text')
    return join(folder, name)
  }) as [string, string, string, string]
  writeFileSync(join(folder, '.b.txt.swp'), '')
  // The link's target does not exist, so a check that follows links would miss this lock.
  symlinkSync('ada@mac.1', join(folder, '.#c.txt'))
  const reader = spawn('tail', ['-f', open])
  onTestFinished(() => void reader.kill())
  // Lock rows come before those from lsof, so the file open in tail is last although it was asked
  // for first.
  await soon(() => openInApps({ name: 'linux', run: runTool }, [open, vim, emacs, closed])).toEqual([
    { file: vim, app: 'Vim' },
    { file: emacs, app: 'Emacs' },
    { file: open, app: 'tail' },
  ])
})

it("names the editor of a helper process, and leaves out the system's indexer", async () => {
  // Both processes hold the same file. The first command unescapes to "Code Helper (Plugin)",
  // which maps to the app's name; the second matches the ignored readers.
  const lines = [
    'p900',
    'cCode\\x20Helper\\x20(Plugin)',
    'f3',
    'n/p/a.txt',
    'p901',
    'cmdworker_shared',
    'n/p/a.txt',
  ]
  const run = async () => ({ code: 1, stdout: lines.join('\n'), stderr: '' })
  expect(await openInApps({ name: 'darwin', run }, ['/p/a.txt'])).toEqual([
    { file: '/p/a.txt', app: 'Visual Studio Code' },
  ])
})

it('warns once for each app, and names three of its files', () => {
  const rows = ['a', 'b', 'c', 'd', 'e'].map((name) => ({ file: `/p/src/${name}`, app: 'Zed' }))
  // Five files less the three named leave "2 more".
  expect(openInAppsLine([...rows, { file: '/p/a', app: 'Vim' }], '/p')).toBe(
    'Zed has src/a, src/b, src/c and 2 more open: reload them there before saving, or the old version may be written back over the change. Vim has a open: reload it there before saving, or the old version may be written back over the change.',
  )
})
