import { FitAddon } from '@xterm/addon-fit'
import { type IDisposable, Terminal } from '@xterm/xterm'
import '@xterm/xterm/css/xterm.css'

export interface TerminalOutput {
  output: string
  /** Where the next read begins. */
  offset: number
  /** Output before this one was left out. */
  truncated: boolean
}

interface TerminalSource {
  read(offset: number): Promise<TerminalOutput>
  type(text: string): void
  resize(cols: number, rows: number): void
}

/**
 * The main process answers what a program asks its terminal. A second answer from here would reach the program as typed
 * text.
 */
function ignoreQuestions({ parser }: Terminal): IDisposable[] {
  const isColourQuestion = (data: string) => data.includes('?')
  return [
    ...[{ final: 'n' }, { prefix: '?', final: 'n' }, { final: 'c' }, { prefix: '>', final: 'c' }].map((id) =>
      parser.registerCsiHandler(id, () => true),
    ),
    parser.registerCsiHandler({ intermediates: '$', final: 'p' }, () => true),
    parser.registerCsiHandler({ prefix: '?', intermediates: '$', final: 'p' }, () => true),
    parser.registerDcsHandler({ intermediates: '$', final: 'q' }, () => true),
    ...[4, 10, 11, 12].map((id) => parser.registerOscHandler(id, isColourQuestion)),
  ]
}

export type OpenTerminal = ReturnType<typeof openTerminal>

/** Draws a terminal in the element and keeps it as wide as that. */
export function openTerminal(element: HTMLElement, source: TerminalSource) {
  const style = getComputedStyle(element)
  const terminal = new Terminal({
    fontFamily: style.fontFamily,
    fontSize: Number.parseFloat(style.fontSize),
    theme: { background: style.backgroundColor, foreground: style.color, cursor: style.color },
    scrollback: 2000,
  })
  const fit = new FitAddon()
  terminal.loadAddon(fit)
  terminal.open(element)
  ignoreQuestions(terminal)
  terminal.onData(source.type)
  terminal.onResize(({ cols, rows }) => source.resize(cols, rows))
  const resized = new ResizeObserver(() => fit.fit())
  resized.observe(element)

  let offset = 0
  let isReading = false
  let isStale = false
  let isClosed = false

  return {
    focus: () => terminal.focus(),

    /** Draws what the program has printed since the last call. */
    async update(): Promise<void> {
      isStale = true
      if (isReading) return
      isReading = true
      try {
        while (isStale && !isClosed) {
          isStale = false
          const next = await source.read(offset)
          if (isClosed) return
          if (next.truncated) terminal.reset()
          terminal.write(next.output)
          offset = next.offset
        }
      } finally {
        isReading = false
      }
    },

    close(): void {
      isClosed = true
      resized.disconnect()
      terminal.dispose()
    },
  }
}
