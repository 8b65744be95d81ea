import type { LocalAccessNotice } from '../../../shared/connectors/local-access.ts'
import type { ReadChoice } from '../../../shared/connectors/views.ts'
import type { ConnectorSession } from './session.ts'

/** The sources on this computer, such as the calendar, the notes and the files. Absent where it has none. */
export interface LocalSources {
  /**
   * Asks the system for access. The error's message is a sentence for the user. `opensSettings` opens the page of System
   * Settings for an access that they have refused before.
   */
  enable(service: string, options?: { opensSettings?: boolean }): Promise<void>
  session(service: string): ConnectorSession
  messagesRead(): Promise<ReadChoice>
  setMessagesRead(on: boolean): Promise<ReadChoice>
  /** What to offer the user when a tool failed with this text for want of an access. */
  missingAccess(failure: string): Promise<{ text: string; access: LocalAccessNotice } | undefined>
}
