import { VALUE_MAX } from '../../../../shared/desktop/helper/value-max.ts'
import { HIDDEN_SECRET, maskScreenSecrets } from '../../../../shared/redaction/scrub/screen.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import type { Outflow } from '../../../safety/outflow/outflow.ts'

/** Only the ends are compared: a line breaks elsewhere, and a picture has another name, in what was read. */
const END_LETTERS = 40

const GONE = 'Only if the user wants this text gone, give the step the effect "delete"'
const HIDDEN = `this text holds words that you may not read, and the new one would be written over them; nothing was pressed. Change only what stands around them, with keys. ${GONE}`
const NOT_READ = `you have read only the beginning of this text, and the new one would replace all of it; nothing was pressed. Look at the whole text first, with \`full\`, and write the new one then. ${GONE}`

const TOO_LONG = `this text is too long to be read whole, and the new one would replace all of it; nothing was pressed. Change only a part of it, with keys. ${GONE}`

const LETTER = /[\p{L}\p{N}]/u

/** Whether the text has the part, and not only within a longer word or number. */
function holdsPart(text: string, part: string): boolean {
  const [whole, wanted] = [text, part].map((each) => oneLine(each).toLowerCase()) as [string, string]
  for (let at = whole.indexOf(wanted); wanted && at >= 0; at = whole.indexOf(wanted, at + 1))
    if (!LETTER.test(whole[at - 1] ?? '') && !LETTER.test(whole[at + wanted.length] ?? '')) return true
  return !wanted
}

const lettersOf = (text: string) =>
  text
    .toLowerCase()
    .normalize('NFKC')
    .replace(/[^\p{L}\p{N}]/gu, '')

/** The parts of the text that are hidden from the planner. */
function hiddenParts(text: string): string[] {
  const [first = '', ...others] = maskScreenSecrets(text).split(HIDDEN_SECRET)
  let start = first.length
  return others.map((kept) => {
    const found = kept ? text.indexOf(kept, start) : text.length
    const end = found < 0 ? text.length : found
    const part = text.slice(start, end)
    start = end + kept.length
    return part
  })
}

/** Returns a function that tells why a step must not replace a text, if the ask has not read all of it. */
export function createUnreadTexts() {
  /** A picture or a link may be named otherwise in the field, so no ask is sent to look twice. */
  const sentToLook = new WeakSet<object>()

  return (outflow: Pick<Outflow, 'texts'>) =>
    function lossOf(value: string): string | undefined {
      const texts = outflow.texts().map(({ text }) => text)
      const isRead = (part: string) => texts.some((text) => holdsPart(text, part))
      if (!hiddenParts(value).every(isRead)) return HIDDEN
      const letters = lettersOf(value)
      const [hasBegun, hasEnded] = [letters.slice(0, END_LETTERS), letters.slice(-END_LETTERS)].map((end) =>
        texts.some((text) => lettersOf(text).includes(end)),
      )
      // What is behind the limit is in no reading.
      if (hasBegun && value.length >= VALUE_MAX) return TOO_LONG
      if (!hasBegun || hasEnded || sentToLook.has(outflow)) return undefined
      sentToLook.add(outflow)
      return NOT_READ
    }
}
