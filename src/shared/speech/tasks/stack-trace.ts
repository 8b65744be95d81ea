/*
 * Replaces a stack trace with a sentence or two that can be spoken. A trace line must be present
 * first; then the error's name and message are worded by `errorSentence`, after the first line
 * that reads like prose, if there is one.
 */
import { trimEndChars } from '../../util/trim-chars.ts'
import { wordCount } from '../word-count.ts'
import { finishedSentence } from './summary-sentences.ts'

const TRACE_LINE_RE =
  /^at\s.*(?::\d+:\d+\)?|\(native\))$|Traceback \(most recent call last\)|^File "[^"]*", line \d|^#\d+\s+0x[\da-f]/
/**
 * Looser than `TRACE_LINE_RE`: that one decides whether there is a trace, this one only keeps
 * frames from being taken for prose.
 */
const FRAME_LINE_RE = /^(?:at\s|File "|Traceback|#\d+\s|\^+$)/
const ERROR_RE = /\b(?=[A-Z])([A-Za-z\d]*?)(Error|Exception|Panic|Fault)\b(?::[ \t]*([^\n]*))?/

function errorSentence(name: string, ending: string, message: string): string {
  // Splits the name at its inner capitals: "FileNotFoundError" becomes "file not found error".
  const kind = `${name.replace(/(?<=[a-z\d])(?=[A-Z])/g, ' ')} ${ending}`.trim().toLowerCase()
  const detail = trimEndChars(
    message.replace(/ ?\((?:reading|at)\b[^()]*\)/g, '').replace(/ at .*/, ''),
    ' .',
  )
  // Without a message this is empty, and the sentence ends after the kind of error.
  const said = detail && `: ${detail[0]!.toLowerCase()}${detail.slice(1)}`
  return `It failed with ${/^[aeiou]/.test(kind) ? 'an' : 'a'} ${kind}${said}.`
}

/** Puts a text that holds a stack trace into one or two sentences. Any other text comes back unchanged. */
export function summarizeStackTrace(text: string): string {
  const lines = text.split('\n').map((line) => line.trim())
  if (!lines.some((line) => TRACE_LINE_RE.test(line))) return text
  const error = ERROR_RE.exec(text)
  // The line with the error itself is skipped, since `errorSentence` words it and it would be said
  // twice.
  const lead = lines.find(
    (line, at) =>
      !FRAME_LINE_RE.test(line) &&
      // Python prints the source line below each frame.
      !lines[at - 1]?.startsWith('File "') &&
      !(error && line.includes(error[0].trim())) &&
      /[a-z]{3}/i.test(line) &&
      !/[{};]$/.test(line) &&
      wordCount(line) >= 3,
  )
  if (!error) return lead ?? 'It failed with an error. The trace is on the card.'
  return `${finishedSentence(lead ?? '')} ${errorSentence(error[1]!, error[2]!, error[3] ?? '')}`.trim()
}
