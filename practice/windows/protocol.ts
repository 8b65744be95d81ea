/** What runs under Wine, as the process that started Wine uses it. Sound and pictures don't travel here: data is text. */
export interface WineCalls {
  /** Starts a program; the caller chooses the id. A console program gets a window unless it is `hidden`. */
  start(asked: { id: number; program: string; args: string[]; hidden: boolean }): void
  write(asked: { id: number; text: string }): void
  closeInput(asked: { id: number }): void
  kill(asked: { id: number }): void
}

export interface WineReports {
  printed(news: { id: number; stream: 'out' | 'err'; text: string }): void
  ended(news: { id: number; code: number | null }): void
}
