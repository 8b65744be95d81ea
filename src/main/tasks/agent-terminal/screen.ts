import { TERMINAL_SIZE } from '../processes/start/in-terminal.ts'

/** Lines above the screen that still count as its text. */
const SCROLLBACK = 100

export type AgentScreen = Awaited<ReturnType<typeof createAgentScreen>>

/**
 * Draws the output of an agent as a terminal would. Agents ask their terminal where the cursor is and end when nobody
 * answers, so the answers can't depend on an open page.
 */
export async function createAgentScreen(reply: (text: string) => void) {
  const { default: xterm } = await import('@xterm/headless')
  const terminal = new xterm.Terminal({ ...TERMINAL_SIZE, scrollback: SCROLLBACK, allowProposedApi: true })
  terminal.onData(reply)

  return {
    write: (output: string) => new Promise<void>((done) => terminal.write(output, done)),
    resize: (cols: number, rows: number) => terminal.resize(cols, rows),
    /** What the terminal shows, without colours. */
    text(): string {
      const buffer = terminal.buffer.active
      const lines = Array.from({ length: buffer.length }, (_, row) =>
        buffer.getLine(row)!.translateToString(true),
      )
      return lines.join('\n').trim()
    },
  }
}
