import type { FocusedElement } from '../../../../desktop/accessibility/focused-element.ts'
import { FRONT_CHANGED } from '../../../../desktop/focus/front-change.ts'
import { FOCUSED_VALUE_CAP, POLL_MS } from '../../keys/read-back.ts'

/** The focus is checked again after this many characters, so that a switch of apps ends the typing. */
const PIECE_CHARS = 24
const FIELD_READS = 8
/** Gives the focus guard time to send back an app that has come forward by itself. */
const SEND_BACK_MS = 300

const charactersIn = (text: string) => [...new Intl.Segmenter().segment(text)].length

/** Splits text between characters as a reader sees them. A tab is a piece of its own, because it moves the focus. */
function piecesOf(text: string): string[] {
  const pieces: string[] = []
  for (const { segment } of new Intl.Segmenter().segment(text)) {
    const last = pieces.at(-1)
    if (last === undefined || last === '\t' || segment === '\t' || last.length >= PIECE_CHARS)
      pieces.push(segment)
    else pieces[pieces.length - 1] += segment
  }
  return pieces
}

interface FieldReader {
  focused(): Promise<Partial<FocusedElement> | null>
  sleep(ms: number): Promise<unknown>
}

/** Apps capitalise words and curl quotes as one types. Editors of pages keep a last blank from breaking, and end in a line break. */
const comparable = (text: string) =>
  text.toLowerCase().replace(/[‘’]/g, "'").replace(/[“”]/g, '"').replaceAll('\u00a0', ' ').replace(/\n+$/, '')

/** Whether `after` is `before` with `part` typed into it, or typed over all of it. */
function holdsTyped(part: string, before: string, after: string): boolean {
  if (after === part) return true
  if (after.length !== before.length + part.length) return false
  for (let at = after.indexOf(part); at >= 0; at = after.indexOf(part, at + 1))
    if (after.slice(0, at) + after.slice(at + part.length) === before) return true
  return false
}

/** How many of the text's characters the field gained. Null when that is unclear, as in a field that reformats them. */
function lengthGained(text: string, before: string | undefined, after: string | undefined): number | null {
  if (before === undefined || after === undefined) return null
  if (Math.max(before.length, after.length) >= FOCUSED_VALUE_CAP) return null
  const [old, now] = [comparable(before), comparable(after)]
  if (now === old) return 0
  for (let length = text.length; length > 0; length--)
    if (holdsTyped(comparable(text.slice(0, length)), old, now)) return length
  return null
}

/** Keys that were sent may still be on their way to the field. */
async function lengthArrived(
  text: string,
  before: string | undefined,
  { focused, sleep }: FieldReader,
): Promise<number | null> {
  for (let reads = 1; ; reads++) {
    const length = lengthGained(text, before, (await focused())?.value)
    if (length === text.length || reads === FIELD_READS) return length
    await sleep(POLL_MS)
  }
}

interface Typist<Reply> extends FieldReader {
  /** What the focused field holds, if that has just been read. */
  before?: string
  /** Why no more may be typed. The first piece has been checked with the whole text. */
  refusal(piece: string): Promise<Reply | null | undefined>
  type(piece: string): Promise<Reply>
}

interface BrokenOff<Reply> {
  ok: false
  reply: Reply
  /** How many characters arrived, as a reader counts them. Null when that is unknown. */
  typed: number | null
}

/** The user may switch apps, and a dialog may come up, while a long text is typed. */
export async function typeInPieces<Reply extends { ok: boolean; error?: string }>(
  text: string,
  typist: Typist<Reply>,
): Promise<{ ok: true } | BrokenOff<Reply>> {
  const readValue = async () => (await typist.focused())?.value
  let typed = 0
  /** The field that has the focus: where its part of the text begins, and what it held before. */
  let field = { start: 0, before: typist.before ?? (await readValue()) }
  let hasResumed = false
  const pieces = piecesOf(text)
  for (let piece = pieces.shift(); piece !== undefined; piece = pieces.shift()) {
    const refusal = typed > 0 || hasResumed ? await typist.refusal(piece) : null
    const reply = refusal ?? (await typist.type(piece))
    const end = typed + piece.length
    if (!reply.ok) {
      const hasLeft = !refusal && reply.error === FRONT_CHANGED
      if (hasLeft) await typist.sleep(SEND_BACK_MS)
      const elsewhere = hasLeft && (await typist.refusal(piece))
      if (elsewhere) return { ok: false, reply: elsewhere, typed: null }
      // On a busy computer, the helper's time may run out when some or all of the keys have arrived.
      const mayHaveTyped = hasLeft || (!refusal && /\btimed out\b/.test(reply.error ?? ''))
      if (!mayHaveTyped) return { ok: false, reply, typed: charactersIn(text.slice(0, typed)) }
      const ofField = text.slice(field.start, end)
      // After a tab that may have been pressed, the field is not known.
      const shown = piece === '\t' ? null : await lengthArrived(ofField, field.before, typist)
      // An editor that shows none of the earlier pieces does not tell what it holds.
      const length = shown === 0 && typed > field.start ? null : shown
      // The app is in front again, so the rest can follow.
      if (hasLeft && !hasResumed && length && length < ofField.length) {
        hasResumed = true
        typed = field.start + length
        pieces.unshift(text.slice(typed, end))
        continue
      }
      if (length !== ofField.length)
        return {
          ok: false,
          reply,
          typed: length === null ? null : charactersIn(text.slice(0, field.start + length)),
        }
    }
    typed = end
    if (piece === '\t') field = { start: end, before: await readValue() }
  }
  return { ok: true }
}

export const typedPart = (typed: number | null): string =>
  typed === null
    ? 'an unknown part of the text was typed'
    : `only the first ${typed} characters of the text were typed`
