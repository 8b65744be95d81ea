/*
 * Decides whether the screen contradicts the place or person that an action expects. Expected and
 * observed texts first lose their case and accents, and the patterns and word sets rely on that
 * lowercase form. Hosts are compared before titles, because a page chooses its own title. Single
 * names are the last resort, and only for a loose destination.
 */
import { trimChars } from '../../../../shared/util/trim-chars.ts'
import { HOST_LIKE_RE, hostsAlign, isLoopbackHost, normalizeHostname, parseHost } from './hosts.ts'
import type { GateDestination } from './vocabulary.ts'

/**
 * Looked up by words of free text. A Map gives undefined for a word such as "constructor", where a
 * plain object would return an inherited function.
 */
const KNOWN_SERVICE_HOSTS: ReadonlyMap<string, readonly string[]> = new Map(
  Object.entries({
    gmail: ['mail.google.com', 'gmail.com'],
    outlook: ['outlook.com', 'outlook.live.com', 'outlook.office.com', 'outlook.office365.com'],
    slack: ['slack.com'],
    discord: ['discord.com'],
    github: ['github.com'],
    gitlab: ['gitlab.com'],
    twitter: ['x.com', 'twitter.com'],
    linkedin: ['linkedin.com'],
    facebook: ['facebook.com', 'messenger.com'],
    instagram: ['instagram.com'],
    reddit: ['reddit.com'],
    whatsapp: ['whatsapp.com'],
    notion: ['notion.so', 'notion.com'],
    paypal: ['paypal.com'],
  }),
)
const BILLING_PORTAL_HOSTS = ['billing.stripe.com', 'checkout.stripe.com', 'customer-portal.paddle.com']
const BILLING_INTENT_RE = /\b(?:billing|subscription|plan|invoices?|payment|membership)\b/
/**
 * Words that don't tell which one is meant. "The chat" leaves no name at all, so a loose check
 * finds nothing to contradict.
 */
const LABEL_FILLER = new Set(
  `the and for with new her him them chat channel thread conversation message email page tab window app site website
  blog profile form group account`.split(/\s+/),
)
const SIGN_IN_WORDS = new Set(
  'login sign log signin account billing invoice payment pay checkout verify secure security support'.split(
    ' ',
  ),
)
/**
 * Labels that many hosts share. If "www" or "com" counted as a name, it would be found in the
 * hosts of unrelated pages.
 */
const HOST_FILLER = new Set('www com org net edu gov dev web mail'.split(' '))

const URL_HOST = /https?:\/\/(\[[\da-f:.]+\]|[a-z\d-]+(?:\.[a-z\d-]+)*)/g
const LEADING_HOST = /^(\[[\da-f:.]+\]|[a-z\d-]+(?:\.[a-z\d-]+)*)(?::\d+)?\//

const isHost = (text: string) =>
  HOST_LIKE_RE.test(normalizeHostname(text)) || isLoopbackHost(normalizeHostname(text))

function urlHostsIn(want: string): string[] {
  const hosts = [...want.matchAll(URL_HOST)].map(([, host]) => host!)
  const [, leading = ''] = LEADING_HOST.exec(want) ?? []
  // A leading part counts only if it ends in a dot and letters, or is a loopback host:
  // "bank.com/pay" gives "bank.com", but "and/or" gives nothing.
  return /\.[a-z]{2,}$/.test(leading) || isLoopbackHost(leading) ? [...hosts, leading] : hosts
}

const wordsOf = (want: string) => want.split(/[^\p{L}\p{N}._-]+/u).map((word) => trimChars(word, '._-'))
const hostsOfService = (word: string) => KNOWN_SERVICE_HOSTS.get(word.split('.')[0]!)

function namesOtherService(want: string, pageHost: string, loose: boolean): boolean {
  return wordsOf(want).some((word) => {
    const hosts = hostsOfService(word)
    const isOfService = (host: string) => !!hosts?.some((own) => hostsAlign(own, host, true))
    if (!hosts) return false
    // A dotted word is judged only if it really is a host of the service that its first label
    // names. A bare word, as in "ann on slack", contradicts a page of another site, such as
    // discord.com.
    return word.includes('.')
      ? isOfService(word) && !hostsAlign(word, pageHost, loose)
      : !isOfService(pageHost)
  })
}

const namesServiceOf = (want: string, pageHost: string) =>
  wordsOf(want).some((word) => hostsOfService(word)?.some((host) => hostsAlign(host, pageHost, true)))

function tellingLabels(dotted: string): string[] {
  const { isPrivate, publicSuffix } = parseHost(dotted)
  // On a shared suffix such as "github.io" only the part before it tells sites apart:
  // "ann.github.io" leaves "ann". The empty label after its dot falls to the length check in
  // `namesIn`.
  const own = isPrivate && publicSuffix ? dotted.slice(0, -publicSuffix.length) : dotted
  return own.split('.').filter((label) => !HOST_FILLER.has(label))
}

function namesIn(want: string): string[] {
  return want
    .split(/[^\p{L}\p{N}.@_-]+/u)
    .map((word) => trimChars(word, '.@_-'))
    .flatMap((word) => (word.includes('.') && !word.includes('@') ? [word, ...tellingLabels(word)] : word))
    .filter((name) => name.length >= 3 && !LABEL_FILLER.has(name))
}

/** A title such as "Slack integration fails" speaks of a service. One with fewer words may only pretend to be it. */
const SERVICE_TITLE_WORDS = 2
const isTitleOnScreen = (want: string, seen: string) =>
  seen.includes(want) &&
  namesIn(want).filter((name) => !hostsOfService(name) && !SIGN_IN_WORDS.has(name)).length >=
    SERVICE_TITLE_WORDS

/** "My wife" is on the screen under the name that her id has: "person:ann-lee". */
const namesInId = (id = '') =>
  namesIn(/^person:(.+)/.exec(withoutAccents(id))?.[1]?.replace(/[-_]/g, ' ') ?? '')

const isRecipient = ({ kind }: GateDestination) => kind === 'person' || kind === 'channel'

/** Whom a message is for, in place of the app or site that carries it. The gate checks the name against the screen. */
export const recipientOf = (destination: GateDestination = {}): string | undefined =>
  isRecipient(destination) ? destination.display : undefined

/** "Jose" is meant by "José García". */
export const withoutAccents = (text = '') => text.trim().toLowerCase().normalize('NFD').replace(/\p{M}/gu, '')

/** A site's pages may have any title, but all conversations of a web chat are on one site. */
function isOnTabsSite(destination: GateDestination): boolean {
  const { tab_url = '', url_host = '', loose } = destination
  const site = URL.parse(tab_url)?.hostname ?? ''
  return !isRecipient(destination) && hostsAlign(site, url_host, loose)
}

/** True only when the screen contradicts the expected destination; false whenever that cannot be told. */
export function destinationMismatch(destination: GateDestination = {}): boolean {
  const { loose = false } = destination
  const want = withoutAccents(destination.expect)
  const seen = withoutAccents(destination.observed)
  if (!want || !seen || isOnTabsSite(destination)) return false
  const pageHost = normalizeHostname(destination.url_host)
  const wantsHost = isHost(want)
  const wantedHosts = wantsHost ? [want] : urlHostsIn(want)
  const isName = wantedHosts.length === 0
  // A site may leave its billing to one of these portals, so a loose "my subscription" is no
  // mismatch there. The host must be equal; a subdomain is not enough.
  if (loose && isName && BILLING_PORTAL_HOSTS.includes(pageHost) && BILLING_INTENT_RE.test(want)) return false

  if (pageHost) {
    if (wantedHosts.some((host) => !hostsAlign(host, pageHost, loose))) return true
    const mayNameService = isName && !(loose && isLoopbackHost(pageHost)) && !isTitleOnScreen(want, seen)
    if (mayNameService && namesOtherService(want, pageHost, loose)) return true
  }
  if (wantsHost && isHost(seen) && !hostsAlign(want, seen, loose)) return true
  if (seen.includes(want) || (wantsHost && hostsAlign(want, pageHost, loose))) return false
  // A strict destination had to be on the screen as a whole, or be the page's host.
  if (!loose) return true
  if (isName && pageHost && namesServiceOf(want, pageHost)) return false
  const names = [...namesIn(want), ...namesInId(destination.id)]
  // Without a telling name nothing can be contradicted. Otherwise one name that shows is enough:
  // "Ann Lee" mismatches "Bob · Chat", but not a title with "Ann".
  return names.length > 0 && !names.some((name) => `${seen} ${pageHost}`.includes(name))
}
