import type { ReadChoice } from '../../../shared/connectors/views.ts'
import type { ConnectorSession } from './session.ts'

/** The sources on this computer, such as the calendar, the notes and the files. Absent where it has none. */
export interface LocalSources {
  /** Asks the system for access. The error's message is a sentence for the user. */
  enable(service: string): Promise<void>
  session(service: string): ConnectorSession
  messagesRead(): Promise<ReadChoice>
  setMessagesRead(on: boolean): Promise<ReadChoice>
}
