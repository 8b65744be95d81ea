import type { NoteAsk } from '../../../../shared/asks/local-sources/note-ask.ts'
import { holdsWords } from '../../../../shared/ranking/words.ts'
import { ellipsize, trimmedText } from '../../../../shared/util/cut-text.ts'
import { normText } from '../../../../shared/util/norm-text.ts'
import { objectsOf } from '../../../../shared/util/present.ts'
import type { LocalAnswer, SourceReads } from './answer.ts'

const MAX_SHOWN_CHARS = 1500
const MAX_SPOKEN_CHARS = 280
const MAX_OTHERS = 3

/** The text of a note below its title, which Notes repeats as the first line. */
function bodyOf(text: string, title: string): string {
  const [first = '', ...rest] = text.trim().split('\n')
  return (normText(first) === normText(title) ? rest.join('\n') : text).trim()
}

/**
 * The beginning. Where that of a long note lacks what the ask is about, the text from the line that holds the most of it.
 * The words of the title only say which note is meant.
 */
function shownPart(body: string, title: string, words: readonly string[]): string {
  const sought = words.map(normText).filter((word) => !normText(title).includes(word))
  let start = 0
  let most = 0
  let at = 0
  for (const line of body.length > MAX_SHOWN_CHARS ? body.split('\n') : []) {
    const text = normText(line)
    const held = sought.filter((word) => text.includes(word)).length
    if (held > most) [most, start] = [held, at]
    at += line.length + 1
  }
  return start < MAX_SHOWN_CHARS
    ? ellipsize(body, MAX_SHOWN_CHARS)
    : `…\n${ellipsize(body.slice(start), MAX_SHOWN_CHARS)}`
}

/** The lines that hold one of the words, or else the beginning. */
function spokenPart(body: string, words: readonly string[]): string {
  const lines = body.split('\n').map((line) => line.trim())
  const matching = lines.filter((line) => words.some((word) => normText(line).includes(normText(word))))
  const told = body.length > MAX_SPOKEN_CHARS && matching.length > 0 ? matching : lines
  return ellipsize(
    told
      .filter(Boolean)
      .join('. ')
      .replace(/([.!?:])\. /g, '$1 '),
    MAX_SPOKEN_CHARS,
  )
}

/** Returns undefined when no note is about it. */
export async function answerFromNotes(
  { read }: SourceReads,
  { words, inTitle }: NoteAsk,
): Promise<LocalAnswer | undefined> {
  const reply = await read('notes_search', { query: words.join(' '), limit: 10 })
  const notes = objectsOf(reply.notes).map(({ id, title }) => ({
    id: trimmedText(id),
    title: trimmedText(title, 120) || 'Untitled note',
  }))
  const best = notes.find(({ title }) => holdsWords(title, words)) ?? (inTitle ? undefined : notes[0])
  if (!best) return undefined
  const { text: whole, locked } = await read('notes_read', { id: best.id })
  if (locked) return { text: `Your note “${best.title}” is locked. Unlock it in Notes, then ask me again.` }
  const body = bodyOf(trimmedText(whole), best.title)
  const others = notes.filter((note) => note !== best).slice(0, MAX_OTHERS)
  const also = others.length > 0 ? `\n\nAlso in: ${others.map(({ title }) => title).join(', ')}.` : ''
  if (!body) return { text: `Your note “${best.title}” has no text below its title.${also}` }
  return {
    text: `Your note “${best.title}” says:\n\n${shownPart(body, best.title, words)}${also}`,
    say: `Your note ${best.title} says: ${spokenPart(body, words)}`,
  }
}
