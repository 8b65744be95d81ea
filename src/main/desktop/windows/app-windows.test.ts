/*
 * Checks raising, closing and answering save prompts against a simulated Windows desktop. The rows
 * array is the desktop itself: the fake commands remove rows from it, and the tests read it and
 * the log of commands to see what happened. Time comes from a test clock, so waits can be measured
 * exactly.
 */
import { expect, test } from 'vitest'
import { type Row, windowsForTests } from './windows.testing.ts'

/** A Windows machine whose windows close on request, except those that prompt first. */
function desktop(rows: Row[], asking: number[] = []) {
  // Command arguments arrive as text, so the identifier is converted before comparing.
  const isAt = (id: string | undefined) => (row: Row) => row.id === Number(id)
  const remove = (id: string | undefined) => rows.splice(rows.findIndex(isAt(id)), 1)
  return windowsForTests('win32', rows, {
    closewindow([id]) {
      // The request succeeds but the window stays, which is how an application that asks about
      // saving looks to the caller.
      if (asking.includes(Number(id))) return { ok: true, closed: false }
      remove(id)
      return { ok: true, closed: true }
    },
    saveprompt([id, , choice]) {
      if (!asking.includes(Number(id))) return { ok: false, error: 'no-prompt' }
      if (choice !== 'cancel') remove(id)
      return { ok: true, closed: choice !== 'cancel' }
    },
  })
}
const word = (name: string) => (line: string) => line.startsWith(name)

test('raises the front window of an application as soon as it has one', async () => {
  // Neither window may be raised: the first belongs to this very process and the second is
  // minimized.
  const { winRaiseAppWindow, rows, asked, clock } = desktop([
    { id: 1, pid: process.pid, exe: 'films.exe' },
    { id: 2, minimized: true, exe: 'films.exe' },
  ])
  expect(await winRaiseAppWindow({ names: [' Films.EXE ', ''] }, 400)).toEqual({
    ok: false,
    error: 'no-window',
    waitedMs: 400,
  })
  const raised = winRaiseAppWindow({ names: ['films'] }, 10_000)
  // The windows appear while the call is already waiting. Of the two that match, the one listed
  // first is the front one.
  rows.push({ id: 3, app: 'Other' }, { id: 4, app: 'Films' }, { id: 5, app: 'Films' })
  expect(await raised).toMatchObject({ ok: true, method: 'raise' })
  expect(asked.filter(word('raise'))).toEqual(['raise 4 7'])
  expect(clock.now).toBeLessThan(1000)
  // Both names shrink to nothing and are discarded, so they must not match a window whose own name
  // is empty.
  expect(await winRaiseAppWindow({ names: ['', '.exe'] }, 0)).toMatchObject({ error: 'no-window' })
})

test('closes every window on quit except the one that prompts, which the user’s choice then closes', async () => {
  const { winCloseAppWindows, winAnswerSavePrompt, rows, asked } = desktop(
    [{ id: 1 }, { id: 2 }, { id: 3 }, { id: 4, pid: 8, app: 'Films' }],
    [2],
  )
  expect(await winCloseAppWindows('Notes', 'quit')).toBe('needs-you')
  // Window 2 is held open by its prompt, and 4 belongs to another process. Window 3 is gone, which
  // shows that a prompt does not stop the remaining closes.
  expect(rows.map(({ id }) => id)).toEqual([2, 4])
  expect(asked.filter(word('raise'))).toEqual(['raise 2 7'])

  // Films has a window, but no close has left a prompt open for it, so nothing may be pressed.
  expect(await winAnswerSavePrompt('Films', 'discard')).toEqual({ ok: false, outcome: 'no-prompt' })
  expect(await winAnswerSavePrompt(' notes ', 'discard')).toEqual({
    ok: true,
    outcome: 'pressed',
    closed: true,
  })
  expect(asked.at(-1)).toBe('saveprompt 2 7 discard')
  // A successful answer forgets the remembered window, so a repeated one finds no prompt.
  expect(await winAnswerSavePrompt('notes', 'discard')).toEqual({ ok: false, outcome: 'no-prompt' })
  expect(await winCloseAppWindows('Notes', 'quit')).toBe('not-running')
  expect(await winCloseAppWindows('Films', 'window')).toBe('closed')
})

test('closes nothing when the user has switched that off', async () => {
  const { winCloseAppWindows, settings, rows } = desktop([{}])
  // The refusal has to surface as an error and not as a finished close.
  settings.axControl = false
  expect(await winCloseAppWindows('Notes', 'window')).toBe('error')
  expect(rows).toHaveLength(1)
})
