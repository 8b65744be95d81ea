import { getDomainWithoutSuffix } from 'tldts'

const LABEL = /^(?=.*[a-z])[a-z\d-]{1,40}$/
const MICROSOFT_APP_HOST = /^([^.]{2,})\.cloud\.microsoft$/
const OUTLOOK_HOST = /^outlook\.(?:(?:office|office365|live)\.com|cloud\.microsoft)$/

/** Products that share a domain but that the user thinks of as separate sites. */
const SERVICE_HOSTS: Record<string, string> = {
  'mail.google.com': 'Gmail',
  'calendar.google.com': 'Google Calendar',
  'docs.google.com': 'Google Docs',
  'drive.google.com': 'Google Drive',
  'meet.google.com': 'Google Meet',
  'maps.google.com': 'Google Maps',
  'gemini.google.com': 'Gemini',
  'console.cloud.google.com': 'Google Cloud',
  'console.aws.amazon.com': 'AWS',
  'teams.microsoft.com': 'Microsoft Teams',
  'music.youtube.com': 'YouTube Music',
  'news.ycombinator.com': 'Hacker News',
}

/** Names of sites for money, health, passwords, dating and adults, beside those that say it in their name. */
const SENSITIVE_SITES = [
  'chase|wellsfargo|bankofamerica|citi|capitalone|americanexpress|fidelity|schwab|vanguard|paypal|venmo|coinbase|revolut',
  'barclays|hsbc|natwest|santander|lloydsbank|monzo|wise|klarna|n26|bunq|ing|dkb|comdirect|traderepublic|raiffeisen|erstegroup',
  'postfinance|ubs|bnpparibas|credit-agricole|societegenerale|bbva|robinhood|binance|kraken|irs|elster|doctolib|zocdoc|betterhelp',
  '1password|bitwarden|lastpass|dashlane|tinder|bumble|grindr|parship|onlyfans|xvideos|xhamster|xnxx',
].join('|')
const SENSITIVE_HOST = new RegExp(
  String.raw`bank(?:ing)?[.-]|banque|sparkasse|porn|xxx|mychart|(?:^|\.)(?:${SENSITIVE_SITES})\.[a-z.]{2,6}$`,
)
const SHORTENER_HOST =
  /^(?:t\.co|bit\.ly|goo\.gl|tinyurl\.com|ow\.ly|buff\.ly|lnkd\.in|is\.gd|l\.facebook\.com)$/
const SIGN_IN_HOST =
  /^(?:accounts?|appleid|auth|id|idmsa|login|oauth|signin|sso)\.[^.]+\.|\.(?:okta|auth0|onelogin)\.com$/
const WEB_MAIL_HOST = /^(?:web)?mail\.[^.]+\.|^app\.(?:fastmail|hey)\.com$/
const SEARCH_ENGINE_HOST =
  /^(?:www\.)?(?:google\.[a-z.]{2,6}|(?:bing|duckduckgo|kagi|baidu|yandex|startpage)\.com|ecosia\.org)$|^search\./

/** The word by which a host's site is known ("github"); empty for a local name or an IP address. */
export function siteLabel(hostname: string): string {
  const host = hostname.toLowerCase().replace(/\.$/, '')
  if (OUTLOOK_HOST.test(host)) return 'outlook'
  // Some public suffixes, such as "gov.uk", are sites themselves.
  const own = getDomainWithoutSuffix(host)?.replace(/^www$/, () => host.split('.')[1]!)
  const label = MICROSOFT_APP_HOST.exec(host)?.[1] ?? own ?? ''
  return LABEL.test(label) ? label : ''
}

/** `key` groups the hosts of one site. */
export function siteIdentity(host: string): { key: string; name?: string } | null {
  const service = Object.keys(SERVICE_HOSTS).find((each) => host === each || host.endsWith(`.${each}`))
  if (service) return { key: service, name: SERVICE_HOSTS[service] }
  const key = siteLabel(host)
  return key ? { key } : null
}

export const isExcludedHost = (host: string): boolean =>
  SENSITIVE_HOST.test(host) || SHORTENER_HOST.test(host) || SIGN_IN_HOST.test(host)

export const isMailPage = ({ hostname, pathname }: URL): boolean =>
  WEB_MAIL_HOST.test(hostname) || (OUTLOOK_HOST.test(hostname) && /^\/(?:mail|owa)(?:\/|$)/i.test(pathname))

export const isSearchEngine = (host: string): boolean => SEARCH_ENGINE_HOST.test(host)
