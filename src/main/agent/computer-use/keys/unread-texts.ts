import { VALUE_MAX } from '../../../../shared/desktop/helper/value-max.ts'
import { HIDDEN_SECRET, maskScreenSecrets } from '../../../../shared/redaction/scrub/screen.ts'
import { clamp } from '../../../../shared/util/clamp.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import type { Outflow } from '../../../safety/outflow/outflow.ts'

const PART_LETTERS_MIN = 5
const PART_LETTERS_MAX = 40
/** Stands for a picture in what was read. The field itself has no word for it. */
const PICTURE = /\[icon\]/gi

const GONE = 'Only if the user wants this text gone, give the step the effect "delete"'
const HIDDEN = `this text holds words that you may not read, and the new one would be written over them; nothing was pressed. Change only what stands around them, with keys. ${GONE}`
const NOT_READ = `you know only a part of this text, or the user has gone on writing, and the new one would replace all of it; nothing was pressed. Look at the whole text now, with \`full\`, and write the new one from that. If this happens to the same text once more, leave it to the user and say so. ${GONE}`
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
    .replace(PICTURE, '')
    .toLowerCase()
    .normalize('NFKC')
    .replace(/[^\p{L}\p{N}]/gu, '')

/** The letters of the whole text, in parts that overlap. */
function partsOf(text: string): string[] {
  const letters = lettersOf(text)
  const length = clamp(Math.ceil(letters.length / 4), PART_LETTERS_MIN, PART_LETTERS_MAX)
  const last = Math.max(letters.length - length, 0)
  const step = Math.floor(length / 2)
  const starts = Array.from({ length: Math.ceil(last / step) }, (_, at) => at * step)
  return [...starts, last].map((start) => letters.slice(start, start + length))
}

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
  /**
   * The texts that each ask was sent to look at, with the number of its reads until then. If one is still the same after
   * another read, only a link in it was read by another name.
   */
  const sentToLook = new WeakMap<object, Map<string, number>>()

  return (outflow: Pick<Outflow, 'texts' | 'outsideReads'>) =>
    function lossOf(value: string): string | undefined {
      const texts = outflow.texts().map(({ text }) => text)
      const isRead = (part: string) => texts.some((text) => holdsPart(text, part))
      if (!hiddenParts(value).every(isRead)) return HIDDEN
      // Two readings that follow each other may be two parts of this text.
      const read = lettersOf(texts.join(' '))
      const hasPart = (part: string) => read.includes(part)
      // The text was read without its passwords, also without one that the user has said.
      const versions = [value, maskScreenSecrets(value)].map(partsOf)
      // What is behind the limit is in no reading.
      if (value.length >= VALUE_MAX && versions.some(([first = '']) => hasPart(first))) return TOO_LONG
      const isKnown = versions.some((parts) => [parts[0]!, parts.at(-1)!].some(hasPart))
      if (!isKnown || versions.some((parts) => parts.every(hasPart))) return undefined
      const sent = sentToLook.get(outflow) ?? new Map<string, number>()
      sentToLook.set(outflow, sent)
      const readsBefore = sent.get(oneLine(value))
      if (readsBefore !== undefined && outflow.outsideReads() > readsBefore) return undefined
      sent.set(oneLine(value), outflow.outsideReads())
      return NOT_READ
    }
}
