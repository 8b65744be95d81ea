import { isUtf8 } from 'node:buffer'
import { analyse } from 'chardet'
import iconv from 'iconv-lite'

/** What programs on a system of this language write when they don't write Unicode. Of any other it is Western. */
const USUAL_BY_LANGUAGE: Readonly<Record<string, string>> = {
  ru: 'windows-1251',
  uk: 'windows-1251',
  be: 'windows-1251',
  bg: 'windows-1251',
  sr: 'windows-1251',
  pl: 'windows-1250',
  cs: 'windows-1250',
  sk: 'windows-1250',
  hu: 'windows-1250',
  ro: 'windows-1250',
  hr: 'windows-1250',
  sl: 'windows-1250',
  et: 'windows-1257',
  lv: 'windows-1257',
  lt: 'windows-1257',
  el: 'windows-1253',
  tr: 'windows-1254',
  he: 'windows-1255',
  ar: 'windows-1256',
  fa: 'windows-1256',
  vi: 'windows-1258',
  th: 'windows-874',
  ja: 'shift_jis',
  ko: 'euc-kr',
  zh: 'gb18030',
}
const WESTERN = 'windows-1252'
const TRADITIONAL_CHINESE = /^zh-(?:Hant|TW|HK|MO)/i

/** Windows' encodings hold all letters of these, and are what programs mean by them. */
const WIDER: Readonly<Record<string, string>> = {
  'iso-8859-1': WESTERN,
  'iso-8859-7': 'windows-1253',
  'iso-8859-8': 'windows-1255',
  'iso-8859-9': 'windows-1254',
}
/** Languages written with these have few letters outside ASCII. */
const LATIN = /^(?:windows-125[02478]|iso-8859-2)$/
/** Languages written with these have hardly any letters in ASCII. */
const OTHER_LETTERS = /^(?:windows-(?:125[1356]|874)|iso-8859-[56]|koi8-r)$/

/** What DOS and the first Macs wrote, which the statistics don't know. */
const OLD = ['cp850', 'macintosh', 'cp866']
/** A sign or a capital inside a word, as in "Stra§e" or "prŽnom", but no apostrophe or dash. */
const MISFIT =
  /\ufffd|(?<=\p{L})[^\0-\x7f\p{L}\p{M}\p{P}](?=\p{L})|(?<=\p{L})[§¶†‡‰‹›¡¿‚„](?=\p{L})|(?<=\p{Ll})[^\0-\x7f\P{Lu}](?=\p{Ll})/gu
const MISFITS_MIN = 2

const SAMPLE_BYTES = 65_536
const SURE = 60
const CLEAR_LEAD = 15

function usualEncoding(language: string): string {
  if (TRADITIONAL_CHINESE.test(language)) return 'big5'
  return USUAL_BY_LANGUAGE[language.split('-')[0]!.toLowerCase()] ?? WESTERN
}

/** Decodes a text in parts. It keeps a byte order mark. */
export const decoderOf = (encoding: string) => iconv.getDecoder(encoding, { stripBOM: false })

function decoded(bytes: Buffer, encoding: string, isCut: boolean): string {
  const decoder = decoderOf(encoding)
  return decoder.write(bytes) + (isCut ? '' : (decoder.end() ?? ''))
}

const countOf = (text: string, letters: RegExp): number => text.match(letters)?.length ?? 0

/** The old encoding in which the words have no signs inside, if they have some in the one that was guessed. */
function orOlder(guess: string, bytes: Buffer, isCut: boolean): string {
  const misfitsIn = (encoding: string) => countOf(decoded(bytes, encoding, isCut), MISFIT)
  if (misfitsIn(guess) < MISFITS_MIN) return guess
  return OLD.find((encoding) => misfitsIn(encoding) === 0) ?? guess
}

/** The encoding of a text that isn't Unicode. The statistics guess wildly on a few words, so the language then decides. */
function guessEncoding(bytes: Buffer, isCut: boolean, language: string): string {
  const plain = bytes.toString('latin1')
  const others = countOf(plain, /[\x80-\xff]/g)
  const isOtherScript = others > countOf(plain, /[a-z]/gi)
  const isPlausible = (name: string) =>
    !(isOtherScript ? LATIN : OTHER_LETTERS).test(name) && !decoded(bytes, name, isCut).includes('\ufffd')

  const guesses = new Map<string, number>()
  for (const { name, confidence } of analyse(bytes)) {
    const lower = name.toLowerCase()
    const encoding = WIDER[lower] ?? lower
    if (iconv.encodingExists(encoding) && !/^(?:ascii|utf)/.test(encoding) && isPlausible(encoding))
      guesses.set(encoding, Math.max(confidence, guesses.get(encoding) ?? 0))
  }
  const [best, next] = [...guesses].sort(([, a], [, b]) => b - a)
  if (best && (best[1] >= SURE || best[1] - (next?.[1] ?? 0) >= CLEAR_LEAD)) return best[0]
  const usual = usualEncoding(language)
  if (isPlausible(usual)) return usual
  return isOtherScript && best ? best[0] : WESTERN
}

interface EncodingOptions {
  /** The bytes are the beginning of a file, and may end inside a character. */
  isCut?: boolean
  /** Of the system. */
  language?: string
}

/** A log can hold a broken character. */
function isNearlyUtf8(bytes: Buffer, isCut: boolean): boolean {
  if (isUtf8(bytes)) return true
  const text = new TextDecoder().decode(bytes, { stream: isCut })
  return countOf(text, /\ufffd/g) * 10 <= countOf(text, /[^\0-\x7f\ufffd]/g)
}

/** The encoding of a text file, recognised by its first bytes; null for a file that is no text. */
export function encodingOf(
  head: Buffer,
  { isCut = false, language = Intl.DateTimeFormat().resolvedOptions().locale }: EncodingOptions = {},
): string | null {
  const bytes = head.subarray(0, SAMPLE_BYTES)
  const mark = bytes.subarray(0, 2).toString('hex')
  if (mark === 'fffe' || mark === 'feff') return mark === 'fffe' ? 'utf-16le' : 'utf-16be'
  if (bytes.includes(0)) return null
  const isSample = isCut || head.length > SAMPLE_BYTES
  if (isNearlyUtf8(bytes, isSample)) return 'utf-8'
  return orOlder(guessEncoding(bytes, isSample, language), bytes, isSample)
}

/** The text of a file without its byte order mark; null for a file that is no text. */
export function decodeText(bytes: Buffer, options: EncodingOptions = {}): string | null {
  const encoding = encodingOf(bytes, options)
  return encoding && decoded(bytes, encoding, options.isCut === true).replace(/^\ufeff/, '')
}

/** Null when the encoding lacks a character of the text. */
export function encodeText(text: string, encoding: string): Buffer | null {
  const bytes = Buffer.from(iconv.encode(text, encoding))
  return iconv.decode(bytes, encoding, { stripBOM: false }) === text ? bytes : null
}

/** A text with its byte order mark, and the encoding to write it back in. */
export interface ExactText {
  text: string
  encoding: string
}

/** Null for a file that would not come out byte for byte the same. */
export function exactText(bytes: Buffer): ExactText | null {
  const encoding = encodingOf(bytes)
  if (!encoding) return null
  const text = iconv.decode(bytes, encoding, { stripBOM: false })
  return encodeText(text, encoding)?.equals(bytes) ? { text, encoding } : null
}
