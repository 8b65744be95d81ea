/** A command that Jarn started in one of the user's terminals, followed until it ends. */
export interface TerminalWatchRecord {
  id: string
  /** "uncertain": it ended with an unreadable result. "gone": its terminal was closed or runs something else. */
  status: 'running' | 'completed' | 'failed' | 'uncertain' | 'timeout' | 'gone'
  /** The sentence about the end; empty until there is one. */
  line: string
  /** The project that the command ran in, or the terminal app. */
  where: string
  /** The result may be said now. */
  announce: boolean
}
