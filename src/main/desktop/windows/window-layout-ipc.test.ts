/*
 * Calls the window channels from a page client through a message link, and checks in the helper's
 * log what is left of malformed arguments.
 */
import { expect, test } from 'vitest'
import { createIpcClient } from '../../../preload/client.ts'
import { createJarnWindows } from '../../../preload/jarn-windows.ts'
import { createMessageLink } from '../../ipc/message-link.testing.ts'
import { registerWindowLayoutIpc } from './window-layout-ipc.ts'
import { windowsForTests } from './windows.testing.ts'

test('lets pages list, tile and move windows, and passes only numbers to the helper', async () => {
  const { asked, ...windows } = windowsForTests('win32', [{ x: 1 }, { x: 2 }])
  const { messages, connectPage } = createMessageLink()
  registerWindowLayoutIpc(messages, windows)
  const page = createJarnWindows(createIpcClient(connectPage().endpoint))

  expect((await page.list()).windows).toHaveLength(2)
  expect(await page.tile()).toMatchObject({ ok: true, app: 'Notes' })
  // An array is not text, so it counts as no app name.
  expect(await page.tile(['Notes'] as never)).toMatchObject({ ok: true, app: 'Notes' })
  asked.length = 0
  const move = page.move as (...args: unknown[]) => unknown
  const to = { x: 1, y: 2, w: 3, h: 4 }
  // The text in id and x is read as NaN. The command carries 0 for the id, and the text itself
  // does not appear in it.
  expect(await move({ pid: 7, id: '--all', x: '--all' }, to)).toMatchObject({ ok: true })
  expect(asked).toEqual(['movewindow 0 7 1 2 3 4'])
  // Missing arguments become objects full of NaN, and the missing pid is reported first.
  expect(await move()).toEqual({ ok: false, error: 'usage' })
  // The text '3' is not converted to a number.
  expect(await move({ pid: 7 }, { ...to, w: '3' })).toEqual({ ok: false, error: 'invalid-rect' })
})
