import type { FocusedElement } from '../../../../desktop/accessibility/focused-element.ts'
import { FOCUSED_VALUE_CAP, POLL_MS } from '../../keys/read-back.ts'

/** The focus is checked again after this many characters, so that a switch of apps ends the typing. */
const PIECE_CHARS = 24
const FIELD_READS = 8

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

/** Apps capitalise words and curl quotes as one types. */
const comparable = (text: string) => text.toLowerCase().replace(/[‘’]/g, "'").replace(/[“”]/g, '"')

/** How many of the text's characters the field holds. Null when it cannot be read. */
async function lengthInField(text: string, { focused, sleep }: FieldReader): Promise<number | null> {
  for (let reads = 1; ; reads++) {
    const value = (await focused())?.value
    if (value === undefined || value.length >= FOCUSED_VALUE_CAP) return null
    let length = text.length
    while (!comparable(value).includes(comparable(text.slice(0, length)))) length--
    if (length === text.length || reads === FIELD_READS) return length
    await sleep(POLL_MS)
  }
}

interface Typist<Reply> extends FieldReader {
  /** Why no more may be typed. The first piece has been checked with the whole text. */
  refusal(piece: string): Promise<Reply | null | undefined>
  type(piece: string): Promise<Reply>
}

interface BrokenOff<Reply> {
  ok: false
  reply: Reply
  /** How many characters arrived. Null when that is unknown. */
  typed: number | null
}

/** The user may switch apps, and a dialog may come up, while a long text is typed. */
export async function typeInPieces<Reply extends { ok: boolean; error?: string }>(
  text: string,
  typist: Typist<Reply>,
): Promise<{ ok: true } | BrokenOff<Reply>> {
  let typed = 0
  for (const piece of piecesOf(text)) {
    const refusal = typed > 0 ? await typist.refusal(piece) : null
    const reply = refusal ?? (await typist.type(piece))
    const end = typed + piece.length
    if (!reply.ok) {
      // On a busy computer, the helper's time may run out when some or all of the keys have arrived.
      const mayHaveTyped = !refusal && /\btimed out\b/.test(reply.error ?? '')
      const arrived = mayHaveTyped ? await lengthInField(text.slice(0, end), typist) : typed
      if (arrived !== end) return { ok: false, reply, typed: arrived }
    }
    typed = end
  }
  return { ok: true }
}

export const typedPart = (typed: number | null): string =>
  typed === null
    ? 'an unknown part of the text was typed'
    : `only the first ${typed} characters of the text were typed`
