import { DIAG_TAG } from '../../shared/diag/diag.ts'
import { redactSecretShapes } from '../../shared/redaction/scrub/shapes.ts'
import { formatLine, type LogFile } from './log-file.ts'
import { createLevelFilter, RepeatGate } from './log-filters.ts'
import { shipLogLine } from './log-shipping.ts'
import { noteMainActivity } from './main-thread-watchdog.ts'

interface LogWriterDeps {
  file: Pick<LogFile, 'append'>
  /** Rebuilds a diagnostics line from its allowed fields, each masked. Undefined drops the line. */
  scrubDiagLine: (message: string) => string | undefined
  now?: () => number
}

const MESSAGE_MAX = 64 * 1024

/** Masking a whole picture or file would block the process. The cut is at a blank, so that it halves no secret. */
function withoutExcess(message: string): string {
  if (message.length <= MESSAGE_MAX) return message
  const end = Math.max(0, message.lastIndexOf(' ', MESSAGE_MAX))
  return `${message.slice(0, end)} [${message.length - end} more characters]`
}

/** Every line enters the log through this writer. */
export function createLogWriter({ file, scrubDiagLine, now = Date.now }: LogWriterDeps) {
  const lineLevel = createLevelFilter()
  const repeats = new RepeatGate()
  return (source: string, rawLevel: string, message: string): void => {
    const level = lineLevel(rawLevel, message)
    if (level === undefined) return
    // Masking an event as one text can swallow a closing quote, and the event with it.
    const text = scrubDiagLine(
      message.includes(DIAG_TAG) ? message : redactSecretShapes(withoutExcess(message)),
    )
    if (text === undefined) return
    noteMainActivity(`[${source}] ${text}`)
    const at = now()
    for (const line of repeats.pass({ source, level, text }, at)) {
      shipLogLine(line.source, line.level, line.text)
      file.append(formatLine(at, line.source, line.level, line.text))
    }
  }
}
