import { trimEndChars } from '../../../../shared/util/trim-chars.ts'

const ADDRESS = /https?:\/\/[^\s<>"']+/gi
const OPEN_ONLY = /^(?:please )?(?:open|go to|visit|pull up) <link>[.,!?]*(?: please)?[.!?]*$/i

/** The one web address in an ask, and whether the ask does nothing but open it. */
export function namedLink(said: string): { url: string; openOnly: boolean } | undefined {
  const [address, ...others] = said.match(ADDRESS) ?? []
  const url = trimEndChars(address ?? '', '.,;:!?)]')
  if (others.length > 0 || !URL.canParse(url)) return undefined
  return { url, openOnly: OPEN_ONLY.test(said.replace(url, '<link>').trim().replace(/\s+/g, ' ')) }
}
