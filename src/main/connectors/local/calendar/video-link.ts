import { type JsonObject, textOr } from '../../../../shared/util/json.ts'
import { trimEndChars } from '../../../../shared/util/trim-chars.ts'

const PROVIDERS: [provider: string, host: RegExp][] = [
  ['Zoom', /(?:^|\.)zoom\.us$/],
  ['Google Meet', /^meet\.google\.com$/],
  ['Microsoft Teams', /^teams\.(?:microsoft|live)\.com$/],
  ['Webex', /(?:^|\.)webex\.com$/],
  ['FaceTime', /^facetime\.apple\.com$/],
  ['Whereby', /(?:^|\.)whereby\.com$/],
]
/** Invitations also link to help, to earlier recordings, to a chat and to lists of phone numbers. */
const OTHER_HOST = /^(?:support|help|blog)\./
const OTHER_PAGE =
  /^\/(?:$|(?:rec|u|download|support|meetingOptions|l\/(?:chat|channel|message))(?:\/|$))|recording/i
const ADDRESS = /https:\/\/[^\s<>"')\]]+/gi

/** The first video meeting that an event's address, place or notes link to. */
export function findVideoLink({
  url,
  location,
  notes,
}: JsonObject): { provider: string; url: string } | null {
  for (const text of [url, location, notes]) {
    for (const [found] of textOr(text, '').matchAll(ADDRESS)) {
      const address = trimEndChars(found, '.,;')
      const { hostname: host = '', pathname = '' } = URL.parse(address) ?? {}
      if (OTHER_HOST.test(host) || OTHER_PAGE.test(pathname)) continue
      const provider = PROVIDERS.find(([, hosts]) => hosts.test(host))?.[0]
      if (provider) return { provider, url: address }
    }
  }
  return null
}
