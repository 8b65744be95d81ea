import { listOf } from '../../../shared/util/present.ts'
import type { Control, ControlledApp } from './control.ts'
import { findMailFolder } from './mail/database.ts'
import { withMessages } from './messages/database.ts'
import type { Op } from './op.ts'
import type { RunScript } from './run-script.ts'
import { CONTACTS_SCRIPT } from './scripts/contacts.ts'
import { EVENT_KIT_SCRIPT } from './scripts/event-kit.ts'

/** The script waits for the user's answers, and Jarn for the script. */
const REQUEST_MS = 115_000

const EVENT_WORDS = ['not-determined', 'restricted', 'denied', 'granted', 'write-only']
/** With the last one, Jarn sees the contacts that the user has chosen. */
const CONTACT_WORDS = ['not-determined', 'restricted', 'denied', 'granted', 'granted']

/** The kinds of EventKit that a request is about: 0 is the calendar, 1 the reminders. */
const EVENT_KINDS: Record<string, number[]> = { calendar: [0, 1], events: [0] }

/** The apps that a request is about. */
const CONTROLLED: Record<string, ControlledApp[]> = {
  notes: ['notes'],
  messages: ['messages'],
  mail: ['mail'],
  music: ['music', 'spotify'],
}

interface AccessDeps {
  home: string
  runScript: RunScript
  control: Control
}

export function createAccessOps({ home, runScript, control }: AccessDeps): Record<string, Op> {
  /** Asks the user nothing, and starts no app. */
  async function access() {
    const [events, contacts, notes, messages, mail, music, spotify, files] = await Promise.all([
      runScript(EVENT_KIT_SCRIPT, 'status').catch(() => []),
      runScript(CONTACTS_SCRIPT, 'status').catch(() => -1),
      control.state('notes'),
      control.state('messages'),
      control.state('mail'),
      control.state('music'),
      control.state('spotify'),
      withMessages(home, () => 'granted').catch(() => 'denied'),
    ])
    const [calendar, reminders] = listOf(events).map((status) => EVENT_WORDS[Number(status)])
    return {
      calendar: calendar ?? 'unknown',
      reminders: reminders ?? 'unknown',
      contacts: CONTACT_WORDS[Number(contacts)] ?? 'unknown',
      notes,
      messages,
      mail,
      music,
      spotify,
      full_disk_access: files,
    }
  }

  return {
    access,
    async request({ source }) {
      const kinds = EVENT_KINDS[String(source)]
      if (kinds) await runScript(EVENT_KIT_SCRIPT, 'request', { kinds }, REQUEST_MS)
      else if (source === 'contacts') await runScript(CONTACTS_SCRIPT, 'request', {}, REQUEST_MS)
      for (const app of CONTROLLED[String(source)] ?? []) await control.request(app)
      const state = await access()
      // The control of the app is only for the mails without a file.
      const isReadable = source === 'mail' && (await findMailFolder(home)) !== undefined
      return isReadable ? { ...state, mail: 'granted' } : state
    },
  }
}
