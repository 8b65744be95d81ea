/*
 * Builds one table of commands from the parts that the back has, and wraps it in a function that
 * looks up a word, checks for an abort and for the permission, runs the command and turns whatever
 * it throws into a reply. A part that the back lacks adds no words, so asking for one of them ends
 * like a misspelt word, with 'unknown-command'. What a command returns passes through unchanged; a
 * failure has `ok: false` and an `error`.
 */
import type { Back } from '../back.ts'
import { createClipboardCommands } from './clipboard.ts'
import { type Asked, type Command, Refusal } from './command.ts'
import { createControlCommand } from './control.ts'
import { createElementActionCommands, createElementCommands } from './elements.ts'
import { createFieldCommands, createKeyCommands } from './keyboard.ts'
import { createMenuCommands } from './menus.ts'
import { createPermissionCommands } from './permissions.ts'
import { createPointerCommands } from './pointer.ts'
import { createQuickCopyCommand, QUICK_COPY } from './quick-copy.ts'
import { createSearchCommands } from './searches.ts'
import { createTextCommands } from './texts.ts'
import { createAppCommands, createWindowChangeCommands, createWindowCommands } from './windows.ts'

/** These need no permission to control other apps, or refuse in their own way without it. */
const FREE_COMMANDS = new Set([
  ...['permcheck', 'permrequest', 'frontapp', 'runningapps', 'sysmodal', 'desktopstate', 'pbstate'],
  'lastinput',
  ...['frontwindow', 'windows', 'listwindows', 'windowframes', 'displays'],
  ...['ocr', 'automation', 'ffwin'],
  // It answers with a sentence where the permission is missing.
  QUICK_COPY,
  ...['audiocap', 'audiovol', 'audiomute', 'meeting', 'localsource', 'filefind'],
])

/** The commands that the back can do, by their words. */
export function commandsOf(back: Back): Record<string, Command> {
  const { permissions, apps, windows, windowChanges, elements, elementActions, backgroundWindows } = back
  const { pointer, keyboard, texts, menus, clipboard, systemDialogs, more } = back
  // Spreading undefined adds nothing, which is how a missing part leaves its words out. A later
  // entry replaces an earlier one with the same word, so `more` wins over all above it.
  return {
    ...(permissions && createPermissionCommands(permissions)),
    ...(apps && createAppCommands(apps, back)),
    ...(windows && createWindowCommands(windows)),
    ...(windowChanges && createWindowChangeCommands(windowChanges, back)),
    ...(elements && createElementCommands(elements)),
    ...(elements && createSearchCommands(elements, apps)),
    ...(elementActions && createElementActionCommands(elementActions)),
    ...(backgroundWindows && { control: createControlCommand(backgroundWindows, back) }),
    ...(pointer && createPointerCommands(pointer, elements)),
    ...(keyboard && createKeyCommands(keyboard)),
    ...(keyboard && elements && createFieldCommands(keyboard, elements, pointer)),
    ...(texts && createTextCommands(texts)),
    ...(menus && createMenuCommands(menus, apps)),
    ...(clipboard && createClipboardCommands(clipboard, back)),
    ...(texts && clipboard?.write && { [QUICK_COPY]: createQuickCopyCommand(texts, clipboard.write, back) }),
    ...(systemDialogs && { sysmodal: async () => ({ ok: true, ...(await systemDialogs.read()) }) }),
    ...more,
  }
}

export type RunCommand = (word: string, asked: Asked) => Promise<object>

/** Returns a function that runs the commands which the back can do. It never rejects. */
export function createRunCommand(back: Back): RunCommand {
  const commands = commandsOf(back)
  return async function runCommand(word, asked) {
    try {
      // The check for an own key keeps words such as 'constructor' or 'toString' from finding what
      // objects inherit.
      const command = Object.hasOwn(commands, word) ? commands[word] : undefined
      if (!command) throw new Refusal('unknown-command')
      asked.signal.throwIfAborted()
      if (!FREE_COMMANDS.has(word) && !back.isTrusted()) throw new Refusal('not-trusted')
      // Without this `await`, a rejected command would skip the `catch` below and reject for the
      // caller.
      return await command(asked)
    } catch (error) {
      // The signal decides and not the error: whatever a command throws once it is aborted is told
      // as 'aborted'.
      if (asked.signal.aborted) return { ok: false, error: 'aborted' }
      // The facts of a refusal are spread last into the reply, so one named `error` would replace
      // the message.
      const facts = error instanceof Refusal ? error.facts : {}
      return { ok: false, error: (error as Error).message, ...facts }
    }
  }
}
