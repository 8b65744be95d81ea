import { trimEndChars } from '../../../../shared/util/trim-chars.ts'

const CREATES_AND_REDIRECTS =
  /^(?:https?:\/\/)?(?:meet\.google\.com\/new|(?:[\w-]+\.)?zoom\.us\/start|docs\.google\.com\/(?:document|spreadsheets|presentation|forms)\/create|(?:docs|sheets|slides|forms|sites|notion|figma|linear|repo|github|meet|cal)\.new)\b/i

/** Whether the address creates a document or meeting and then redirects to it. */
export const redirectsAtOnce = (address: string): boolean => CREATES_AND_REDIRECTS.test(address.trim())

const keyOf = (address: string) =>
  trimEndChars(address.trim().replace(/^https?:\/\//i, ''), '/#?').toLowerCase()

/** Reads where the browser landed. Only an address that redirects at once is read more than once. */
export async function readLandedUrl(
  read: () => Promise<string | null | undefined>,
  asked: string,
  sleep: (ms: number) => Promise<unknown>,
  { tries = 18, everyMs = 300, beforeUrl = '' } = {},
): Promise<string | null> {
  const reads = redirectsAtOnce(asked) ? tries : 1
  let lastSeen: string | null = null
  for (let count = 1; count <= reads; count++) {
    const url = await read().catch(() => null)
    if (url && !url.startsWith('about:')) {
      lastSeen = url
      if (!redirectsAtOnce(url) && ![keyOf(asked), keyOf(beforeUrl)].includes(keyOf(url))) break
    } else if (!lastSeen && count >= 2) break
    if (count < reads) await sleep(everyMs)
  }
  return lastSeen
}
