/*
 * Turns three kinds of DevTools events, which are console calls, uncaught exceptions and the
 * browser's log entries, into one shape of message. The event's session leads to a frame, and the
 * message goes to that frame's host under the frame's id; if there is no frame, it is dropped.
 */
import type { ConsoleMessage } from '../../../src/platform/pages.ts'
import type { DevTools } from './devtools.ts'
import type { Frame } from './frame.ts'

/** A value that was written to a console, as Chromium describes it. */
interface Written {
  value?: unknown
  description?: string
  unserializableValue?: string
}

/**
 * Covers the names used by console calls and by log entries. Names not listed, such as "log",
 * become "info" where the table is read.
 */
const levels: Record<string, ConsoleMessage['level']> = {
  debug: 'debug',
  verbose: 'debug',
  warning: 'warning',
  error: 'error',
  assert: 'error',
}

/**
 * An object comes with a description, such as "Array(3)", and a string only with its value.
 * `undefined` has none of the three and ends up as the word "undefined".
 */
const textOf = ({ value, description, unserializableValue }: Written) =>
  description ?? unserializableValue ?? String(value)

/** Forwards the console messages of Jarn's pages, including the engine's, to Jarn. */
export function tellConsoles(
  devtools: DevTools,
  frameAt: (session: string | undefined) => Frame | undefined,
) {
  function tell(session: string | undefined, message: ConsoleMessage) {
    const frame = frameAt(session)
    frame?.host.tell('frameConsole', { id: frame.id, message })
  }
  devtools.on('Runtime.consoleAPICalled', ({ type, args, stackTrace }, session) => {
    // The first frame is the innermost call, where the message was written. Its line counts from
    // 0, so 11 becomes 12; without a stack the line is 1.
    const [from] = stackTrace?.callFrames ?? []
    tell(session, {
      level: levels[type] ?? 'info',
      message: args.map(textOf).join(' '),
      line: (from?.lineNumber ?? 0) + 1,
      source: from?.url ?? '',
    })
  })
  devtools.on('Runtime.exceptionThrown', ({ exceptionDetails }, session) => {
    const { text, exception, lineNumber, url } = exceptionDetails
    // An error's description goes on with its stack, so only the first line is kept: "Uncaught"
    // and "TypeError: x is not a function" are joined into one message.
    const [what] = exception ? textOf(exception).split('\n') : []
    tell(session, {
      level: 'error',
      message: what ? `${text} ${what}` : text,
      line: lineNumber + 1,
      source: url ?? '',
    })
  })
  // These come from the browser and not from a script's console call, for example when a request
  // fails, so the text is ready-made.
  devtools.on('Log.entryAdded', ({ entry }, session) => {
    const { level, text, lineNumber, url } = entry
    tell(session, { level: levels[level] ?? 'info', message: text, line: lineNumber ?? 0, source: url ?? '' })
  })
}
