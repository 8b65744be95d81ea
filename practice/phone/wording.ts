/*
 * Turns an event that the phone receives into the text that stands for its screen, with one case
 * for each type it knows. An event with a picture has a side effect: the picture is written to
 * disk first, and the text names the file.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { PhoneEvent } from '../../src/main/phone/phone-event.ts'
import { asObject, textOr } from '../../src/shared/util/json.ts'
import { listOf, objectsOf } from '../../src/shared/util/present.ts'

/** Writes a picture that the phone received, and returns its path. */
function keepPicture(folder: string, { url, type }: PhoneEvent): string {
  // One fixed name for each kind, so a new picture replaces the last of its kind.
  const path = join(folder, type === 'live.frame' ? 'phone-live.jpg' : 'phone.jpg')
  mkdirSync(folder, { recursive: true })
  // Of a data URL such as "data:image/jpeg;base64,AAAA" the part after the comma is decoded.
  // Without a comma the file is written empty.
  writeFileSync(path, String(url).split(',')[1] ?? '', 'base64')
  return path
}

function answerText(answer: unknown): string {
  const { title, text, sections } = asObject(answer) ?? {}
  const parts = objectsOf(sections).map((section) => textOr(section.text, ''))
  // The sections count only when there is no text. A missing title is dropped, so the result has
  // no blank first line.
  return [title, text || parts.join('\n\n')].filter(Boolean).join('\n')
}

/** What the phone's screen would say of an event; empty when it would show nothing. */
export function wordingOf(event: PhoneEvent, pictures: string): string {
  const { type, text, choices, sessions } = event
  switch (type) {
    case 'pair.ack':
      return `Connected to ${event.machineName} (${event.os})`
    case 'pair.reject':
    case 'live.unavailable':
      return String(event.reason)
    case 'step.start':
      return `… ${event.label}`
    case 'assistant.text':
      return String(text)
    case 'assistant.answer':
      return answerText(event.answer)
    case 'question':
      return [text, ...listOf(choices).map((choice, index) => `  ${index + 1} ${choice}`)].join('\n')
    case 'screenshot':
      return `${event.caption}: ${keepPicture(pictures, event)}`
    case 'live.frame':
      return `picture ${event.seq}: ${keepPicture(pictures, event)}`
    case 'agents.list':
      // An empty list joins to an empty string, which is what brings up the sentence at the end.
      return (
        objectsOf(sessions)
          .map(({ id, tool, project, state, title }) => `${id}  ${tool} in ${project} (${state}): ${title}`)
          .join('\n') || 'No coding agent runs.'
      )
    case 'agents.sent':
      return event.ok ? 'Sent.' : String(event.error)
    case 'run.end':
      return `[${event.status}]`
    default:
      return ''
  }
}
