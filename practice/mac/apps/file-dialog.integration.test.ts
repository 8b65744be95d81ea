/*
 * Drives the Notes app's Open and Save As dialogs on a practice Mac, once by typed keys and
 * otherwise through the `dialogfile` command. The steps build on each other: the text of the file
 * opened first is what the saved copy must contain.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { soon } from '../../../tests/soon.testing.ts'
import { macForTests } from '../mac.testing.ts'

const mac = macForTests()
const dialog = (request: object) => mac.ask(['dialogfile'], { input: JSON.stringify(request) })
const press = (keys: string) => mac.person.call('pressKeys', { keys })
const read = (name: string) => readFileSync(join(mac.home, 'Documents', name), 'utf8')

test('Notes opens and saves files through the dialogs, by hand and through the helper', async () => {
  await mac.person.call('setPermission', { permission: 'accessibility', word: 'granted' })
  await mac.person.call('openApp', { name: 'Notes' })
  expect(await dialog({ op: 'cancel' })).toMatchObject({ ok: false, error: 'no-active-dialog' })

  await press('cmd+o')
  expect(await dialog({ op: 'inspect' })).toMatchObject({ present: true, hasSaveField: false })
  expect(await dialog({ op: 'open', path: join(mac.home, 'Desktop/To do.txt') })).toMatchObject({ ok: true })
  await press('cmd+shift+s')
  await mac.person.call('typeText', { text: 'Copy.txt\n' })
  // The check is repeated, since the app writes the file only after its dialog has resolved.
  await soon.passes(() => expect(read('Copy.txt')).toContain('Call the plumber'))

  // An existing file is replaced only after the dialog's own question.
  await press('cmd+shift+s')
  // The replace question stays unanswered here, so the save can't finish. The short time limit
  // ends the wait, and the old contents must still be there.
  const save = { op: 'save', path: join(mac.home, 'Documents/Budget.csv'), timeoutMs: 200 }
  expect(await dialog(save)).toMatchObject({ ok: false, error: 'dialog-still-open' })
  expect(read('Budget.csv')).toContain('rent')
})
