import type { LocalAccessNotice } from '../../../shared/connectors/local-access.ts'
import type { ReadChoice } from '../../../shared/connectors/views.ts'
import type { ConnectorSession } from './session.ts'

/** Where a message goes, and to whom if the contacts know it. Or why that isn't clear, with what the contacts have. */
export type MessageRecipient = { address: string; name?: string } | { unclear: string; found?: string }

/** The sources on this computer, such as the calendar, the notes and the files. Absent where it has none. */
export interface LocalSources {
  /**
   * Asks the system for access. The error's message is a sentence for the user. `opensSettings` opens the page of System
   * Settings for an access that they have refused before.
   */
  enable(service: string, options?: { opensSettings?: boolean }): Promise<void>
  session(service: string): ConnectorSession
  /** Takes the name, the phone number or the mail address of somebody. Contacts that are turned off aren't read. */
  messageRecipient(
    to: string,
    options?: { isTurnedOff?: boolean; signal?: AbortSignal | undefined },
  ): Promise<MessageRecipient>
  messagesRead(): Promise<ReadChoice>
  setMessagesRead(on: boolean): Promise<ReadChoice>
  /** What to offer the user when a tool failed with this text for want of an access. */
  missingAccess(failure: string): Promise<{ text: string; access: LocalAccessNotice } | undefined>
}
