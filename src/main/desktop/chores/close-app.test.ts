/*
 * Runs the app closer as on macOS, with small Node processes in place of the AppleScripts. Each
 * prints a chosen text, so the tests cover how that text becomes an outcome and how many scripts
 * are started for it.
 */
import { spawn } from 'node:child_process'
import { expect, it, vi } from 'vitest'
import { createAppCloser } from './close-app.ts'

/** Starts a process that prints the text and exits. */
const printing = (text: string) => spawn(process.execPath, ['-e', 'console.log(process.argv[1])', text])

// The number is how many scripts start: "needs-you" takes a second one that brings the app
// forward, while an app that isn't running and Jarn itself are settled before the first. The last
// column is the name in the list of running apps.
it.each<[string, string, object, number, string?]>([
  ['Notes', 'quit', { outcome: 'quit' }, 1],
  ['Notizen', 'quit', { outcome: 'quit' }, 1],
  ['WhatsApp', 'quit', { outcome: 'quit' }, 1, '\u200eWhatsApp'],
  ['Notes', 'needs-you', { outcome: 'needs-you' }, 2],
  ['Notes', 'execution error', { outcome: 'error' }, 1],
  ['Calculator', '', { outcome: 'not-running' }, 0],
  ['Jarn', '', { outcome: 'refused' }, 0],
])('quits %s when the script prints "%s"', async (app, printed, result, scripts, name = 'Notes') => {
  const start = vi.fn((_tool: string, _args: readonly string[]) => printing(printed))
  const { closeApp } = createAppCloser({
    os: { name: 'darwin', spawn: start },
    apps: {
      // The list must not be empty, or "Calculator" would be passed to the script by name instead
      // of ending as not running.
      runningAppsDetailed: async () => [{ name, shownName: 'Notizen', bundle: 'test.notes', pid: 7 }],
      focusGuard: { intendedRaise() {} },
      isJarnApp: (name) => name === 'Jarn',
      invalidateInventory() {},
    },
    windows: {
      winCloseAppWindows: async () => 'error',
      winAnswerSavePrompt: async () => ({ ok: false, outcome: 'error', error: 'unused' }),
    },
  })
  expect(await closeApp(app, 'quit')).toMatchObject(result)
  expect(start).toHaveBeenCalledTimes(scripts)
  // The script gets the name from the list, not the one asked for: "Notizen" arrives as "Notes",
  // and "WhatsApp" with its invisible mark.
  if (scripts > 0) expect(start.mock.calls[0]![1]).toEqual(expect.arrayContaining([name, 'quit', '7']))
})
