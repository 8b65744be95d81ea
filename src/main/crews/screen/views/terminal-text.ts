const LINES_SHOWN = 200
const CHARS_SHOWN = 16_000

const ESCAPE = '\u001b'
const BELL = '\u0007'
/** A title or a link, then control sequences, then escapes of two characters. */
const ESCAPES_RE = new RegExp(
  `${ESCAPE}(?:\\].*?(?:${BELL}|${ESCAPE}\\\\)|\\[[0-?]*[ -/]*[@-~]|[@-Z\\\\-_])`,
  'gs',
)
const CONTROLS_RE = /[^\P{Cc}\t\n]/gu

/** A program rewrites its progress line after a carriage return. */
const lastState = (line: string): string => line.split('\r').filter(Boolean).at(-1) ?? ''

/** The end of a terminal's output as plain text. */
export function terminalViewText(output: string, redact: (text: string) => string): string {
  const lines = output.replace(ESCAPES_RE, '').replaceAll('\r\n', '\n').split('\n').slice(-LINES_SHOWN)
  const text = lines.map((line) => lastState(line).replace(CONTROLS_RE, '')).join('\n')
  return redact(text.slice(-CHARS_SHOWN))
}
