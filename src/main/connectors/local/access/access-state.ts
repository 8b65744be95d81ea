import {
  LOCAL_ACCESS_SOURCES,
  type LocalAccessSource,
  type LocalAccessState,
  MESSAGES_READ_OFFER,
} from '../../../../shared/connectors/local-access.ts'
import { oneOf } from '../../../../shared/util/json.ts'
import type { LocalHelper } from '../helper.ts'

const PRIVACY_SETTINGS = 'x-apple.systempreferences:com.apple.preference.security'

export type PrivacySource = Exclude<LocalAccessSource, 'messages_read'>

/** How Jarn speaks of each access, and how the helper and System Settings name it. */
export const ACCESS = {
  calendar: {
    name: 'Calendar',
    asksTo: 'look at your calendar',
    requestAs: 'events',
    pane: `${PRIVACY_SETTINGS}?Privacy_Calendars`,
  },
  reminders: {
    name: 'Reminders',
    asksTo: 'look at your reminders',
    requestAs: 'calendar',
    pane: `${PRIVACY_SETTINGS}?Privacy_Reminders`,
  },
  contacts: {
    name: 'Contacts',
    asksTo: 'look in your contacts',
    requestAs: 'contacts',
    pane: `${PRIVACY_SETTINGS}?Privacy_Contacts`,
  },
} as const satisfies Record<PrivacySource, object>

/** The page of System Settings on which the user lets Jarn use a source of this Mac, such as "calendar" or "music". */
export const settingsPageOf = (part: string): string =>
  part in ACCESS ? ACCESS[part as PrivacySource].pane : `${PRIVACY_SETTINGS}?Privacy_Automation`

export const isLocalAccessSource = (value: unknown): value is LocalAccessSource =>
  oneOf(LOCAL_ACCESS_SOURCES, value as LocalAccessSource) !== undefined

/** Jarn can add events with "write-only" access, but read none. */
const asState = (word: unknown): LocalAccessState =>
  word === 'write-only'
    ? 'denied'
    : (oneOf(['granted', 'not-determined', 'denied', 'restricted'] as const, word) ?? 'unknown')

export interface AccessStateDeps {
  helper: LocalHelper
  messagesRead(): { enabled: boolean } | Promise<{ enabled: boolean }>
}

export async function localAccessState(
  { helper, messagesRead }: AccessStateDeps,
  source: LocalAccessSource,
): Promise<LocalAccessState> {
  try {
    if (source === 'messages_read') return (await messagesRead()).enabled ? 'granted' : 'not-determined'
    const reply = await helper('access', {})
    return reply.ok ? asState(reply[source]) : 'unknown'
  } catch {
    return 'unknown'
  }
}

/** Whether macOS can still ask the user. After a no, only System Settings can change it. */
const asksFirst = (state: LocalAccessState) => state === 'not-determined'

export const localAccessButton = (source: LocalAccessSource, state: LocalAccessState): string =>
  source === 'messages_read' || asksFirst(state) ? 'Allow' : 'Open Settings'

/** What the card says of an ask that waits for the access. */
export function localAccessLine(source: LocalAccessSource, state: LocalAccessState): string {
  if (source === 'messages_read') return MESSAGES_READ_OFFER
  const { name, asksTo } = ACCESS[source]
  if (asksFirst(state)) return `Can I ${asksTo} to answer that? Tap Allow or say yes.`
  const button = localAccessButton(source, state)
  return `${name} access is off for Jarn. Tap ${button}, turn on Jarn, and I'll finish this.`
}
