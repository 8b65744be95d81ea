/** Each tab of Terminal has one WebSocket: the page sends input as text and receives a `ShellScreen` as JSON. */
export const SHELL_PATH = '/shell'

export const SHELL_SIZE = { cols: 80, rows: 24 }

export interface ShellScreen {
  /** "/dev/ttys003" */
  tty: string
  /** "folder — program" */
  title: string
  /** The lines above the cursor, each with its line end. */
  output: string
  /** The cursor's line, which is the prompt while the shell is idle. */
  prompt: string
}
