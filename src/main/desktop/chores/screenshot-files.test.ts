/*
 * Checks the names, the saving and the labels of screenshots. A set of paths stands in for the
 * disk, so nothing is written.
 */
import { posix } from 'node:path'
import { expect, test } from 'vitest'
import { saveScreenshot, screenshotFileName, screenshotFolderLabel } from './screenshot-files.ts'

// Months count from 0, so 2 is March. Half past midnight must read 12.30 AM, not 0.30.
test.each([
  ['darwin', [0, 30, 0], 'Screenshot 2026-03-04 at 12.30.00 AM.png'],
  ['darwin', [12, 5, 7], 'Screenshot 2026-03-04 at 12.05.07 PM.png'],
  ['win32', [21, 4, 9], 'Screenshot 2026-03-04 210409.png'],
] as const)('names a screenshot on %s at %j', (platform, [hour, minute, second], name) => {
  expect(screenshotFileName(new Date(2026, 2, 4, hour, minute, second), platform)).toBe(name)
})

test('keeps a given name inside the folder and numbers it when it is taken', async () => {
  const files = new Set<string>()
  const save = () =>
    saveScreenshot({
      // One byte is enough, but an empty capture would be reported as failed.
      capturePng: async () => Uint8Array.of(1),
      folder: () => '/home/Desktop',
      mkdir: async () => {},
      name: '../../.ssh/key.PNG',
      now: () => new Date(),
      platform: 'darwin',
      join: posix.join,
      async writeFile(path) {
        // The code matters: with EEXIST the next number is tried, while another error would end
        // the saving.
        if (files.has(path)) throw Object.assign(new Error('exists'), { code: 'EEXIST' })
        files.add(path)
      },
    })
  await save()
  await save()
  expect([...files]).toEqual(['/home/Desktop/key.png', '/home/Desktop/key (2).png'])
})

// `/homework/x` begins with the letters of `/home` but isn't inside it. `/HOME/Desktop` is,
// because case is ignored.
test.each([
  ['/home', 'your screenshots folder'],
  ['/homework/x', 'your screenshots folder'],
  ['/HOME/Desktop', 'your Desktop'],
  ['/home/Documents/', 'your Documents folder'],
  ['/home/Pictures/Screenshots', 'Pictures, in Screenshots'],
  ['/home/a/b/Shots', 'Shots'],
])('calls the folder %s "%s"', (folder, label) => {
  expect(screenshotFolderLabel(folder, '/home', 'darwin')).toBe(label)
})
