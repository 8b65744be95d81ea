import { isAscii, isUtf8 } from 'node:buffer'
import { analyse } from 'chardet'
import iconv from 'iconv-lite'

interface Usual {
  encoding: string
  /** The letters outside ASCII with which the language is written. */
  letters: RegExp
}

const usual = (encoding: string, letters: RegExp): Usual => ({ encoding, letters })
const CYRILLIC = usual('windows-1251', /\p{Script=Cyrillic}/u)
const ARABIC = usual('windows-1256', /\p{Script=Arabic}/u)
const WESTERN = 'windows-1252'
const NORWEGIAN = usual(WESTERN, /[æøåéèêòóô]/i)

/**
 * What programs on a system of this language write when they don't write Unicode. Of any other it is Western, which the
 * statistics recognise there by few words.
 */
const USUAL_BY_LANGUAGE: Readonly<Record<string, Usual>> = {
  ru: CYRILLIC,
  uk: CYRILLIC,
  be: CYRILLIC,
  bg: CYRILLIC,
  sr: CYRILLIC,
  pl: usual('windows-1250', /[ąćęłńóśźż]/i),
  cs: usual('windows-1250', /[áčďéěíňóřšťúůýž]/i),
  sk: usual('windows-1250', /[áäčďéíĺľňóôŕšťúýž]/i),
  hu: usual('windows-1250', /[áéíóöőúüű]/i),
  ro: usual('windows-1250', /[ăâîşţ]/i),
  hr: usual('windows-1250', /[čćđšž]/i),
  sl: usual('windows-1250', /[čšž]/i),
  et: usual('windows-1257', /[äõöüšž]/i),
  lv: usual('windows-1257', /[āčēģīķļņšūž]/i),
  lt: usual('windows-1257', /[ąčęėįšųūž]/i),
  el: usual('windows-1253', /\p{Script=Greek}/u),
  tr: usual('windows-1254', /[âçğıîöşüûİ]/i),
  he: usual('windows-1255', /\p{Script=Hebrew}/u),
  ar: ARABIC,
  fa: ARABIC,
  vi: usual('windows-1258', /[àáâãèéêìíòóôõùúýăđĩũơư]|\p{M}/iu),
  th: usual('windows-874', /\p{Script=Thai}/u),
  ja: usual('shift_jis', /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}ー]/u),
  ko: usual('euc-kr', /\p{Script=Hangul}/u),
  zh: usual('gb18030', /\p{Script=Han}/u),
  it: usual(WESTERN, /[àèéìòù]/i),
  pt: usual(WESTERN, /[àáâãçéêíóôõúü]/i),
  da: usual(WESTERN, /[æøåé]/i),
  nb: NORWEGIAN,
  nn: NORWEGIAN,
  no: NORWEGIAN,
}
const TRADITIONAL = usual('big5', /\p{Script=Han}/u)
const TRADITIONAL_CHINESE = /^zh-(?:Hant|TW|HK|MO)/i

/** Windows' encodings hold all letters of these, and are what programs mean by them. */
const WIDER: Readonly<Record<string, string>> = {
  'iso-8859-1': WESTERN,
  'iso-8859-8': 'windows-1255',
  'iso-8859-9': 'windows-1254',
}
const GREEK = 'windows-1253'
/** It differs from Windows' in "Ά" alone, which is "¶" there. */
const OLD_GREEK = 'iso-8859-7'
const CENTRAL = 'windows-1250'
const OLD_CENTRAL = 'iso-8859-2'
/** The older encoding of the same letters, in which a few have another byte. */
const OLDER = new Map([
  [GREEK, OLD_GREEK],
  [CENTRAL, OLD_CENTRAL],
])
/** Languages written with these have few letters outside ASCII. */
const LATIN = /^(?:windows-125[02478]|iso-8859-2)$/
/** Languages written with these have hardly any letters in ASCII. */
const OTHER_LETTERS = /^(?:windows-(?:125[1356]|874)|iso-8859-[56]|koi8-r)$/

const EAST_ASIAN = /^(?:shift_jis|euc-|gb|big5|iso-2022-)/

/** What DOS and the first Macs wrote, which the statistics don't know. */
const OLD = ['cp850', 'macintosh', 'cp866']
/** Without a small letter, it can also be a few characters of Japanese. */
const DOS_RUSSIAN = /^(?=.*[а-я])[\0-\x7f№\p{Script=Cyrillic}]+$/su
/** A sign or a capital inside a word, as in "Stra§e" or "prŽnom", but no apostrophe or dash. */
const MISFIT =
  /\ufffd|(?<=\p{L})[^\0-\x7f\p{L}\p{M}\p{P}](?=\p{L})|(?<=\p{L})[§¶†‡‰‹›¡¿‚„](?=\p{L})|(?<=\p{Ll})[^\0-\x7f\P{Lu}](?=\p{Ll})/gu
const MISFITS_MIN = 2
const NO_TEXT = /[\ufffd\x80-\x9f\p{Co}\p{Cn}]/u
/** Bytes that the encoding doesn't define. */
const UNDEFINED = /[\ufffd\x80-\x9f]/
/** As in "рТЙЧЕФ" and "Ј", which are "Привет" and "£" in other encodings. */
const ODD_CAPITAL = /\p{Ll}\p{Lu}|^\p{Lu}$/u

/** Of an XML declaration, or of a page's `meta` element. */
const NAMED = /<(?:\?xml\s[^>]*\bencoding|meta\s[^>]*\bcharset)\s*=\s*["']?\s*([\w.:-]+)/i
const NAME_BYTES = 1024

/** As much of a file as `encodingOf` needs. */
export const HEAD_BYTES = 1024 * 1024
const SAMPLE_BYTES = 65_536
const STEP_BYTES = 8192
/** Of bytes outside ASCII. With so many, the statistics make no mistake. */
const MANY = 300
const SURE = 60
const CLEAR_LEAD = 15

const usualOf = (language: string): Usual | undefined =>
  TRADITIONAL_CHINESE.test(language) ? TRADITIONAL : USUAL_BY_LANGUAGE[language.split('-')[0]!.toLowerCase()]

/** Decodes a text in parts. It keeps a byte order mark. */
export const decoderOf = (encoding: string) => iconv.getDecoder(encoding, { stripBOM: false })

function decoded(bytes: Buffer, encoding: string, isCut: boolean): string {
  const decoder = decoderOf(encoding)
  return decoder.write(bytes) + (isCut ? '' : (decoder.end() ?? ''))
}

const countOf = (text: string, letters: RegExp): number => text.match(letters)?.length ?? 0

/**
 * Whether a text is in Windows' encoding of Central Europe and not in the older one, which shares most letters. Names from
 * elsewhere confuse the statistics, but only the right one has the other letters of the system's language.
 */
function isWindowsCentral(bytes: Buffer, isCut: boolean, own: Usual | undefined): boolean {
  const [text, older] = [decoded(bytes, CENTRAL, isCut), decoded(bytes, OLD_CENTRAL, isCut)]
  if (text === older) return true
  if (own?.encoding !== CENTRAL || !bytes.includes('\r\n')) return false
  const ownIn = (read: string) => [...read].filter((letter) => own.letters.test(letter)).length
  return ownIn(text) >= ownIn(older)
}

/** The old encoding in which the words have no signs inside, if they have some in the one that was guessed. */
function orOlder(guess: string, bytes: Buffer, isCut: boolean, language: string): string {
  const misfitsIn = (encoding: string) => countOf(decoded(bytes, encoding, isCut), MISFIT)
  // Only programs for old Macs, and Excel's text for them, end lines with a carriage return alone.
  const isForOldMac = bytes.includes('\r') && !bytes.includes('\n')
  if (isForOldMac && guess === WESTERN && misfitsIn('macintosh') === 0) return 'macintosh'
  if (guess === GREEK && /¶\p{L}/u.test(decoded(bytes, guess, isCut))) return OLD_GREEK
  if (guess === OLD_CENTRAL && isWindowsCentral(bytes, isCut, usualOf(language))) return CENTRAL
  if (misfitsIn(guess) < MISFITS_MIN) return guess
  return OLD.find((encoding) => misfitsIn(encoding) === 0) ?? guess
}

/** Whether a decoded text has signs inside words, as one has that was read in the wrong encoding. */
export const hasMisfits = (text: string): boolean => countOf(text, MISFIT) >= MISFITS_MIN

/** Whether a text is in the language, as far as its letters tell. It is not when it was read in the wrong encoding. */
function isWrittenIn(text: string, { encoding, letters }: Usual): boolean {
  const others = text.match(/[^\0-\x7f\P{L}]|\p{M}/gu) ?? []
  if (NO_TEXT.test(text) || countOf(text, MISFIT) > 0 || !others.every((letter) => letters.test(letter)))
    return false
  const words = text.match(/(?<![\p{L}\p{M}])[\p{L}\p{M}]*(?:[^\0-\x7f\P{L}]|\p{M})[\p{L}\p{M}]*/gu) ?? []
  const isMixed = (word: string) => !LATIN.test(encoding) && /[a-z]/i.test(word)
  return words.filter((word) => ODD_CAPITAL.test(word) || isMixed(word)).length * 3 <= words.length
}

/** The encoding that a text names for itself, as iconv knows it; null for none, or for one of Unicode. */
export function namedEncoding(text: string): string | null {
  const name = NAMED.exec(text.slice(0, NAME_BYTES))?.[1]?.toLowerCase()
  if (!name || /^(?:utf|ucs|cesu|unicode)/.test(name) || !iconv.encodingExists(name)) return null
  // iconv also knows base64 and the like, and encodings without ASCII.
  return iconv.decode(Buffer.from('<a>'), name) === '<a>' ? (WIDER[name] ?? name) : null
}

/**
 * Whether the language is written in other letters than Latin ones. Most text of an export can be mail addresses and
 * links, so the words that hold bytes outside ASCII also count alone: in Latin ones, letters of ASCII are the most.
 */
function isInOtherScript(plain: string): boolean {
  if (countOf(plain, /[\x80-\xff]/g) > countOf(plain, /[a-z]/gi)) return true
  const words = (plain.match(/(?<![a-z\x80-\xff])[a-z\x80-\xff]*[\x80-\xff][a-z\x80-\xff]*/gi) ?? []).join(
    ' ',
  )
  return (words.match(/[\xc0-\xff]{2,}/g) ?? []).join('').length > countOf(words, /[a-z]/gi)
}

/**
 * Whether most words with Chinese, Japanese or Korean characters have a single one before a Latin letter, as in
 * "R闚nikowej". Of the words in those languages, few do: "LED灯", "用户ID".
 */
function isMixedWithLatin(text: string): boolean {
  const words = text.match(/(?<![a-z])[a-z]*[^\0-\x7f\P{L}][\p{L}\p{M}]*/giu) ?? []
  const isMixed = (word: string) => /(?<![^\0-\x7f])[^\0-\x7f][a-z]/iu.test(word)
  return words.filter(isMixed).length * 2 > words.length
}

/** The encoding of a text that isn't Unicode. The statistics guess wildly on a few words, where the language tells more. */
function guessEncoding(bytes: Buffer, isCut: boolean, language: string): string {
  const plain = bytes.toString('latin1')
  const others = countOf(plain, /[\x80-\xff]/g)
  const own = usualOf(language)
  if (own && others < MANY && isWrittenIn(decoded(bytes, own.encoding, isCut), own)) return own.encoding
  const isOtherScript = isInOtherScript(plain)
  const isPlausible = (name: string) => {
    if ((isOtherScript ? LATIN : OTHER_LETTERS).test(name)) return false
    const text = decoded(bytes, name, isCut)
    return !UNDEFINED.test(text) && !(EAST_ASIAN.test(name) && isMixedWithLatin(text))
  }

  const guesses = new Map<string, number>()
  for (const { name, confidence } of analyse(bytes)) {
    const lower = name.toLowerCase()
    const encoding = lower === OLD_GREEK ? GREEK : (WIDER[lower] ?? lower)
    if (iconv.encodingExists(encoding) && !/^(?:ascii|utf)/.test(encoding) && isPlausible(encoding))
      guesses.set(encoding, Math.max(confidence, guesses.get(encoding) ?? 0))
  }
  const [best, next] = [...guesses].sort(([, a], [, b]) => b - a)
  if (best && best[1] >= SURE) return best[0]
  // A table in which a few words occur again and again looks like another language to the statistics.
  if (own && EAST_ASIAN.test(own.encoding) && isWrittenIn(decoded(bytes, own.encoding, isCut), own))
    return own.encoding
  if (best && best[1] - (next?.[1] ?? 0) >= CLEAR_LEAD) return best[0]
  if (own && isPlausible(own.encoding)) return own.encoding
  if (!isOtherScript || !best) return WESTERN
  const asDos = decoded(bytes, 'cp866', isCut)
  return DOS_RUSSIAN.test(asDos) && isWrittenIn(asDos, CYRILLIC) ? 'cp866' : best[0]
}

const systemLanguage = () => Intl.DateTimeFormat().resolvedOptions().locale

interface EncodingOptions {
  /** The bytes are the beginning of a file, and may end inside a character. */
  isCut?: boolean
  /** Of the system. */
  language?: string
}

/** The part with the first bytes outside ASCII, before which an export can have thousands of lines. */
function sampleOf(head: Buffer): Buffer {
  let start = 0
  const isLong = head.length > SAMPLE_BYTES
  while (isLong && start + STEP_BYTES < head.length && isAscii(head.subarray(start, start + STEP_BYTES)))
    start += STEP_BYTES
  return head.subarray(start, start + SAMPLE_BYTES)
}

/** A log can hold a broken character. */
function isNearlyUtf8(bytes: Buffer, isCut: boolean): boolean {
  if (isUtf8(bytes)) return true
  const text = new TextDecoder().decode(bytes, { stream: isCut })
  return countOf(text, /\ufffd/g) * 10 <= countOf(text, /[^\0-\x7f\ufffd]/g)
}

/** The encoding of a text file, recognised by its first `HEAD_BYTES`; null for a file that is no text. */
export function encodingOf(
  head: Buffer,
  { isCut = false, language = systemLanguage() }: EncodingOptions = {},
): string | null {
  const mark = head.subarray(0, 2).toString('hex')
  if (mark === 'fffe' || mark === 'feff') return mark === 'fffe' ? 'utf-16le' : 'utf-16be'
  if (head.subarray(0, SAMPLE_BYTES).includes(0)) return null
  const bytes = sampleOf(head)
  const isSample = isCut || head.length > SAMPLE_BYTES
  if (isNearlyUtf8(bytes, isSample)) return 'utf-8'
  const named = namedEncoding(head.toString('latin1', 0, NAME_BYTES))
  // Templates of pages name the Western encoding, whatever the text is in.
  const isTemplate = named === WESTERN && isInOtherScript(bytes.toString('latin1'))
  if (named && !isTemplate && !UNDEFINED.test(decoded(bytes, named, isSample))) return named
  return orOlder(guessEncoding(bytes, isSample, language), bytes, isSample, language)
}

/** The text of a file without its byte order mark; null for a file that is no text. */
export function decodeText(bytes: Buffer, options: EncodingOptions = {}): string | null {
  const encoding = encodingOf(bytes, options)
  return encoding && decoded(bytes, encoding, options.isCut === true).replace(/^\ufeff/, '')
}

/** Null when the encoding lacks a character of the text. */
function encodeText(text: string, encoding: string): Buffer | null {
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

/**
 * Whether a text was probably read in the wrong encoding: the letters that are new in `after` are foreign to it, but in the
 * usual encoding of their language, it is written in that language too.
 */
export function isMisread({ text, encoding }: ExactText, after: string): boolean {
  const known = new Set(text)
  const added = [...new Set(after)].filter((letter) => /[^\0-\x7f\P{L}]/u.test(letter) && !known.has(letter))
  if (added.length === 0 || encoding.startsWith('utf')) return false
  const bytes = sampleOf(Buffer.from(iconv.encode(text, encoding)))
  const read = decoded(bytes, encoding, true)
  const own = usualOf(systemLanguage())
  if (own?.encoding === encoding && isWrittenIn(read, own)) return false

  const lacking = added.filter((letter) => !encodeText(letter, encoding))
  const foreign = lacking.length > 0 ? lacking : added
  const plain = bytes.toString('latin1')
  const implausible = isInOtherScript(plain) ? LATIN : OTHER_LETTERS
  return [...Object.values(USUAL_BY_LANGUAGE), TRADITIONAL].some((usual) => {
    const { encoding: other, letters } = usual
    const isForeign = lacking.length > 0 || !letters.test(read)
    if (other === encoding || implausible.test(other) || !isForeign) return false
    if (!foreign.every((letter) => letters.test(letter))) return false
    const reread = decoded(bytes, other, true)
    // A Spanish file can have "ñ" alone, which is "ń" in a Polish one.
    const changed = new Set([...reread].filter((letter, at) => letter !== read[at]))
    return changed.size >= MISFITS_MIN && isWrittenIn(reread, usual)
  })
}

/** Whether a text reads the same in an older encoding, in which a letter of `after` has another byte. */
function isByteUnclear({ text, encoding }: ExactText, after: string): boolean {
  const older = OLDER.get(encoding)
  // Lines that end with "\r\n" come from Windows, whose programs write its own encodings.
  if (!older || text.includes('\r\n') || namedEncoding(text)) return false
  const isSameInBoth = (part: string) =>
    Buffer.from(iconv.encode(part, encoding)).equals(iconv.encode(part, older))
  return isSameInBoth(text) && !isSameInBoth((after.match(/\p{L}/gu) ?? []).join(''))
}

/** Null when the encoding of the file lacks a character of `after`, or it isn't clear which byte one has there. */
export const encodeLike = (before: ExactText, after: string): Buffer | null =>
  isByteUnclear(before, after) ? null : encodeText(after, before.encoding)

/** The text in the encoding of the one that it changes or continues. Null when it doesn't fit that. */
export const encodeInto = (before: ExactText, text: string): Buffer | null =>
  isMisread(before, text) ? null : encodeLike(before, text)
