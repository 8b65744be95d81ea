const PERCENT = /(?:%[\da-f]{2})+/gi
/** Host names and parameters split what they carry at dots and equal signs. */
const PACKED = /[\w+/.=-]{16,}/g
const HEX = /(?:[\da-f]{2}[\s:.,-]?){8,}/gi
/** Shorter runs come about by chance. */
const READABLE = /[\p{L}\p{N}\p{P}\p{Sc}\s]{11,}/gu
/** "84 104 101" are the codes of "The". */
const CODES = /(?<!\d)(?:(?:1[01]\d|12[0-6]|3[2-9]|[4-9]\d)(?:[^\p{L}\d]{1,3}|$)){8,}/gu
const MAX_DEPTH = 3

const ofHex = (digits: string) => Buffer.from(digits, 'hex').toString()
const ofCodes = (run: string) => String.fromCharCode(...(run.match(/\d+/g) ?? []).map(Number))
const readable = (text: string) => text.match(READABLE)?.join(' ') ?? ''

function decodedOnce(text: string): string[] {
  const packed = (text.match(PACKED) ?? []).join('').replace(/[.=]/g, '')
  const digits = (text.match(HEX) ?? []).join('').replace(/[^\da-f]/gi, '')
  return [
    text.replace(PERCENT, (run) => ofHex(run.replaceAll('%', ''))),
    text.replace(CODES, ofCodes),
    // A name or a cut before the encoded part shifts it.
    ...[0, 1, 2, 3].map((shift) => readable(Buffer.from(packed.slice(shift), 'base64').toString())),
    ...[0, 1].map((shift) => readable(ofHex(digits.slice(shift)))),
  ]
}

/** The text, and what it holds backwards, in percent-encoding, base64, hex or character codes, also one inside another. */
export function decodingsOf(text: string): string[] {
  const backwards = [...text].reverse().join('')
  const found = new Set([text, backwards])
  let latest = [text, backwards]
  for (let depth = 0; depth < MAX_DEPTH; depth++) {
    latest = latest.flatMap(decodedOnce).filter((decoded) => decoded && !found.has(decoded))
    for (const decoded of latest) found.add(decoded)
  }
  return [...found]
}
