import { escapeRegExp } from '../../../../shared/util/phrase-pattern.ts'
import { trimEndChars } from '../../../../shared/util/trim-chars.ts'

const UUID = /^[\da-f]{8}-?(?:[\da-f]{4}-?){3}[\da-f]{12}$/
const MIN_SEGMENT_CHARS = 6
const SHORT_NUMBER = /^\d{1,5}$/

/** The form in which ids and names of containers are compared. */
export function canon(value: string): string {
  const text = trimEndChars(value.trim().toLowerCase().replace(/^#/, ''), '/')
  return UUID.test(text) ? text.replaceAll('-', '') : text
}

const isAddress = (text: string) => /^https?:/.test(text)

/** Whether the address of an item holds its id: "…/issues/7" and "…/Plan-0f3a…" do. */
function addressHolds(address: string, id: string): boolean {
  const path = address.replace(/[?#].*$/, '')
  if (path.endsWith(`/${id}`)) return true
  return id.length >= MIN_SEGMENT_CHARS && new RegExp(`[/-]${escapeRegExp(id)}(?:/|$)`).test(path)
}

export function idMatches(id: string, value: string): boolean {
  const [one, other] = [canon(id), canon(value)]
  if (!one || !other) return false
  if (one === other) return true
  if (isAddress(one) === isAddress(other)) return false
  return isAddress(one) ? addressHolds(one, other) : addressHolds(other, one)
}

/** Whether a line of text holds the id as a word. A short number counts only as "#7" or at the end of an address. */
export function idInText(id: string, line: string): boolean {
  const wanted = canon(id)
  if (!wanted) return false
  const before = SHORT_NUMBER.test(wanted) ? '[#/]' : '(?<![\\p{L}\\p{N}])'
  const form = UUID.test(wanted)
    ? wanted.replace(/^(.{8})(.{4})(.{4})(.{4})(.{12})$/, '$1-?$2-?$3-?$4-?$5')
    : escapeRegExp(wanted)
  return new RegExp(`${before}${form}(?![\\p{L}\\p{N}])`, 'u').test(line.toLowerCase())
}
