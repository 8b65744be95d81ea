/*
 * Gathers the operations on the user's calendar, mail, music and other apps into one table keyed
 * by name, and lets a command run one of them. The command takes the name from its first argument,
 * turns the input into the request, awaits the operation and returns its fields beside `ok`. The
 * operations work through one shared script runner, and those that need it through one shared
 * `control`, both built from the same `mac`.
 */
import type { JsonObject } from '../../../shared/util/json.ts'
import { type Command, Refusal, requestOf } from '../../program/commands/command.ts'
import { createAccessOps } from './access.ts'
import { createCalendarOps } from './calendar.ts'
import { createContactOps } from './contacts.ts'
import { createControl } from './control.ts'
import { createMailOps } from './mail/mail.ts'
import { createMapOps } from './maps.ts'
import { createRecentMessages } from './messages/recent.ts'
import { createSendMessage } from './messages/send.ts'
import { createMusicOps } from './music.ts'
import { createNoteOps } from './notes.ts'
import type { Op } from './op.ts'
import { createReminderOps } from './reminders.ts'
import { createRunScript } from './run-script.ts'
import type { SourcesMac } from './sources-mac.ts'

/** The user's own data and apps, by the names of Jarn's tools for them. */
export function createLocalSourceOps(mac: SourcesMac): Record<string, Op> {
  const runScript = createRunScript(mac)
  const control = createControl(mac, runScript)
  return {
    ...createAccessOps({ home: mac.home, runScript, control }),
    ...createCalendarOps(runScript),
    ...createReminderOps(runScript),
    ...createContactOps(runScript),
    ...createNoteOps(runScript, control),
    ...createMailOps(mac, runScript, control),
    ...createMusicOps(runScript, control),
    ...createMapOps(runScript),
    messages_recent: createRecentMessages(mac.home, runScript),
    messages_send: createSendMessage(mac, control),
  }
}

/** The command "localsource": the name of an op follows it, and its request is the input. */
export function createLocalSourceCommand(mac: SourcesMac): Command {
  // Built once for the command, so its calls share the same operations.
  const ops = createLocalSourceOps(mac)
  return async ({ args: [name = ''], input }) => {
    // Looks at own keys only: a name such as "toString" would otherwise find a function that the
    // object inherits, and call it as an operation.
    const op = Object.hasOwn(ops, name) ? ops[name]! : undefined
    if (!op) throw new Refusal('bad_input', { detail: 'unknown op' })
    // The fields of the operation come after `ok`, so a result with a field of that name would
    // replace it. A `Refusal` thrown by the operation passes through to the caller.
    return { ok: true, ...(await op(requestOf<JsonObject>(input))) }
  }
}
