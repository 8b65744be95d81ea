/*
 * Maps the names of sites and web tools to addresses and recognises names that could be taken for
 * an app's. webDestinationOf cleans a name down to a bare lower-case key and looks it up in
 * WEB_TOOL_URLS, then in KNOWN_SITE_URLS. The lookup is exact, so a new key must have the form
 * that the cleaning leaves behind. CLAUDE_CLI_RE stops the lookup before it starts.
 */
import { oneLine } from '../../util/one-line.ts'
import { phrase } from '../../util/phrase-pattern.ts'
import { trimChars } from '../../util/trim-chars.ts'

/**
 * Keys are lower case and must not end in a word that webDestinationOf strips, such as "page" or
 * "app", or they would never be found. Two names may share an address, as "gmail" and "google
 * mail" do.
 */
export const KNOWN_SITE_URLS: Readonly<Record<string, string>> = {
  airbnb: 'https://www.airbnb.com',
  amazon: 'https://www.amazon.com',
  bbc: 'https://www.bbc.com',
  ebay: 'https://www.ebay.com',
  facebook: 'https://www.facebook.com',
  github: 'https://github.com',
  gitlab: 'https://gitlab.com',
  gmail: 'https://mail.google.com',
  google: 'https://www.google.com',
  'google calendar': 'https://calendar.google.com',
  'google docs': 'https://docs.google.com',
  'google drive': 'https://drive.google.com',
  'google mail': 'https://mail.google.com',
  'google maps': 'https://maps.google.com',
  'google meet': 'https://meet.google.com',
  'google photos': 'https://photos.google.com',
  'google sheets': 'https://sheets.google.com',
  'google slides': 'https://slides.google.com',
  'google translate': 'https://translate.google.com',
  'hacker news': 'https://news.ycombinator.com',
  imdb: 'https://www.imdb.com',
  instagram: 'https://www.instagram.com',
  linkedin: 'https://www.linkedin.com',
  netflix: 'https://www.netflix.com',
  'new york times': 'https://www.nytimes.com',
  pinterest: 'https://www.pinterest.com',
  'product hunt': 'https://www.producthunt.com',
  reddit: 'https://www.reddit.com',
  'stack overflow': 'https://stackoverflow.com',
  tiktok: 'https://www.tiktok.com',
  twitch: 'https://www.twitch.tv',
  twitter: 'https://x.com',
  wikipedia: 'https://www.wikipedia.org',
  youtube: 'https://www.youtube.com',
  'youtube music': 'https://music.youtube.com',
}

/** Where one works with a tool, which is often not its home page. */
export const WEB_TOOL_URLS: Readonly<Record<string, string>> = {
  airtable: 'https://airtable.com',
  asana: 'https://app.asana.com',
  aws: 'https://console.aws.amazon.com',
  canva: 'https://www.canva.com',
  chatgpt: 'https://chatgpt.com',
  claude: 'https://claude.ai',
  cloudflare: 'https://dash.cloudflare.com',
  figma: 'https://www.figma.com/files',
  firebase: 'https://console.firebase.google.com',
  gemini: 'https://gemini.google.com',
  'google analytics': 'https://analytics.google.com',
  'google cloud': 'https://console.cloud.google.com',
  hubspot: 'https://app.hubspot.com',
  linear: 'https://linear.app',
  netlify: 'https://app.netlify.com',
  notion: 'https://www.notion.so',
  perplexity: 'https://www.perplexity.ai',
  posthog: 'https://app.posthog.com',
  sentry: 'https://sentry.io',
  shopify: 'https://admin.shopify.com',
  stripe: 'https://dashboard.stripe.com',
  supabase: 'https://supabase.com/dashboard',
  trello: 'https://trello.com',
  vercel: 'https://vercel.com/dashboard',
}

/**
 * Ties a host to the pattern that spots its name in an ask. The patterns in SITE_IDENTITIES are
 * shared and carry the g flag, so test and exec remember lastIndex between calls; matchAll and
 * replace do not have that problem.
 */
export interface SiteIdentity {
  /**
   * A bare host name without scheme or path, unlike the values of the tables above.
   */
  host: string
  /** The words that name the site in an ask. */
  askRe: RegExp
}

/** Sites whose names contain the name of an app. */
export const SITE_IDENTITIES: readonly SiteIdentity[] = [
  { host: 'news.ycombinator.com', askRe: /\bhacker news\b/gi },
  { host: 'music.youtube.com', askRe: /\byt music\b/gi },
  { host: 'web.whatsapp.com', askRe: /\bwhatsapp web\b/gi },
  { host: 'web.telegram.org', askRe: /\btelegram web\b/gi },
  { host: 'outlook.live.com', askRe: /\boutlook (?:web|online|on the web)\b/gi },
  { host: 'office.com', askRe: /\b(?:word|excel|powerpoint) online\b/gi },
  { host: 'chromewebstore.google.com', askRe: /\bchrome web store\b/gi },
  { host: 'appstoreconnect.apple.com', askRe: /\bapp store connect\b/gi },
  { host: 'dailymail.co.uk', askRe: /\bdaily mail\b/gi },
]

/** A mention of the Claude Code command-line tool. */
export const CLAUDE_CLI_RE = phrase`\bclaude[ -]?(?:code|cli)\b`

const cleanAppName = (name: string) => trimChars(oneLine(name), ` "'“”.,!?`).replace(/^(?:the|my|our) /i, '')

/** Returns the address of a named web tool or well-known site, or "". */
export function webDestinationOf(target: string): string {
  if (CLAUDE_CLI_RE.test(target)) return ''
  // Lower case comes first because the two patterns after it have no i flag. "the Stripe
  // dashboard" loses its article, then becomes "stripe dashboard" and then "stripe". Each pattern
  // removes one word at most, so "stripe dashboard page" ends as "stripe dashboard" and finds
  // nothing.
  const name = cleanAppName(target)
    .toLowerCase()
    .replace(/^(?:app|site|website) /, '')
    .replace(/ (?:desktop|app|website|site|home ?page|page|dashboard)$/, '')
  // Tools come first, so a name in both tables would get its tool address. The own-key check keeps
  // inherited names such as "constructor" from returning a function.
  return [WEB_TOOL_URLS, KNOWN_SITE_URLS].find((table) => Object.hasOwn(table, name))?.[name] ?? ''
}
