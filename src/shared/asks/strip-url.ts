import { trimEndChars } from '../util/trim-chars.ts'

const URL_CAP = 200

/** The pages that only a query value identifies. */
const KEPT_QUERIES = [
  { page: /^news\.ycombinator\.com\/item$/, name: 'id', value: /^\d{1,12}$/ },
  { page: /^(?:www\.|m\.)?youtube\.com\/watch$/, name: 'v', value: /^[\w-]{6,20}$/ },
]

/** The form in which an address is stored and shown to a model: without credentials, query and fragment. */
export function stripUrl(raw: string): string {
  const text = raw.trim()
  const url = URL.parse(text)
  // "localhost:3000/x" parses as an address with the scheme "localhost".
  if (!url || !text.includes('://'))
    return text
      .replace(/[#?].*/s, '')
      .trim()
      .slice(0, URL_CAP)
  const page = url.host.toLowerCase() + trimEndChars(url.pathname, '/')
  const kept = KEPT_QUERIES.find((rule) => rule.page.test(page))
  const value = kept ? (url.searchParams.get(kept.name) ?? '') : ''
  const query = kept?.value.test(value) ? `?${kept.name}=${value}` : ''
  return trimEndChars(`${url.protocol}//${page}${query}`.slice(0, URL_CAP), '/')
}
