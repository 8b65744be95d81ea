import type { SendPlace } from '../../../shared/backend/protocol/order-kinds.ts'
import { wholeWords } from '../../../shared/util/phrase-pattern.ts'
import {
  domainOf,
  isMapSite,
  isSearchSite,
  isTranslator,
  placeOf,
  SHARED_DOMAINS,
  sites,
  webAddress,
} from './places.ts'

/** The sites that the user means without naming them. */
const SITES: Readonly<Record<Exclude<SendPlace, 'here'>, (url: URL) => boolean>> = {
  search: isSearchSite,
  map: isMapSite,
  stay: sites(
    'booking.com airbnb.com hotels.com expedia.com tripadvisor.com yelp.com opentable.com thefork.com',
  ),
  translate: isTranslator,
  assistant: sites('gemini.google.com copilot.microsoft.com'),
  message:
    sites(`mail.google.com outlook.com outlook.live.com outlook.office.com outlook.office365.com mail.yahoo.com
    mail.proton.me icloud.com/mail app.fastmail.com slack.com discord.com whatsapp.com wa.me telegram.org t.me messenger.com
    teams.microsoft.com chat.google.com`),
  post: sites(`x.com twitter.com linkedin.com facebook.com instagram.com reddit.com bsky.app threads.net
    news.ycombinator.com`),
  document:
    sites(`docs.google.com/(?:document|spreadsheets|presentation) sheets.google.com keep.google.com notion.so
    notion.com airtable.com coda.io officeapps.live.com office.com sharepoint.com excel.cloud.microsoft evernote.com
    miro.com`),
  calendar: sites(
    'calendar.google.com outlook.live.com/calendar outlook.office.com/calendar icloud.com/calendar',
  ),
  issue:
    sites(`github.com gitlab.com bitbucket.org linear.app atlassian.net trello.com app.asana.com todoist.com
    clickup.com monday.com`),
  meeting: sites(
    'zoom.us meet.google.com teams.microsoft.com teams.live.com webex.com whereby.com meet.jit.si',
  ),
}
const isSitesWord = (word: string): word is keyof typeof SITES => Object.hasOwn(SITES, word)

const MIN_NAME = 3

function namesOf(to: string): string[] {
  const url = webAddress(to)
  if (!url) return [to]
  const domain = domainOf(url)
  // "My Google calendar" names no form that somebody else has made there.
  if (SHARED_DOMAINS.includes(domain)) return []
  const name = domain.split('.', 1)[0]!
  return [domain, name, name.replaceAll('-', ' ')]
}

/** Whether a reading's word means this place, given by its address or name. `page` is the address of the page in front. */
export function meansPlace(word: string, to: string, page?: string): boolean {
  const url = webAddress(to)
  if (word === 'here') return !!url && !!page && placeOf(page) === placeOf(to)
  if (isSitesWord(word)) return !!url && SITES[word](url)
  if (word.length < MIN_NAME) return false
  // "Claude" is enough for "Claude Code", but a site's name may only begin like that of another one.
  return (
    namesOf(to).some((name) => name.length >= MIN_NAME && wholeWords(name).test(word)) ||
    (!url && wholeWords(word).test(to))
  )
}
