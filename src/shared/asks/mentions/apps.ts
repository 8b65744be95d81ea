import { trimEndChars } from '../../util/trim-chars.ts'
import { hasOtherMeaning } from './other-meanings.ts'
import { CLAUDE_CLI_RE, SITE_IDENTITIES, type SiteIdentity } from './sites.ts'

export interface KnownAliasHit {
  alias: string
  app: string
}

interface QualifiedMention {
  /** The vendor word, or the words of the site's name. */
  by: string
  site: SiteIdentity | null
}

const listed = (names: string) => names.split(/,\s+/)

const APPLE_APPS = listed(
  `Safari, Finder, Mail, Notes, Calendar, Reminders, Messages, FaceTime, Music, Podcasts, Photos, Maps, Contacts,
  Preview, Keynote, Terminal, TextEdit, Calculator, Xcode, App Store, Activity Monitor, System Settings`,
)
const OTHER_APPS = listed(
  `Google Chrome, Firefox, Microsoft Edge, Slack, Discord, Telegram, WhatsApp, Spotify, Notion, Obsidian, Figma,
  Linear, Claude, ChatGPT, Cursor, Visual Studio Code, iTerm, Ghostty, Postman, Docker, Photoshop, Microsoft Word,
  Microsoft Excel, Microsoft PowerPoint, Microsoft Outlook, Microsoft Teams, File Explorer, Notepad, 1Password`,
)

/** Maps what people call an app to its name. Words that mostly mean something else ("word", "zoom") need more. */
export const APP_ALIASES: Readonly<Record<string, string>> = {
  ...Object.fromEntries([...APPLE_APPS, ...OTHER_APPS].map((app) => [app.toLowerCase(), app])),
  chrome: 'Google Chrome',
  'brave browser': 'Brave Browser',
  'arc browser': 'Arc',
  'vs code': 'Visual Studio Code',
  vscode: 'Visual Studio Code',
  iterm2: 'iTerm',
  imessage: 'Messages',
  'system preferences': 'System Settings',
  'ms word': 'Microsoft Word',
  excel: 'Microsoft Excel',
  powerpoint: 'Microsoft PowerPoint',
  outlook: 'Microsoft Outlook',
  teams: 'Microsoft Teams',
  'zoom app': 'zoom.us',
}

const APPLE_OWN_APPS = new Set(APPLE_APPS.map((app) => app.toLowerCase()))
const VENDOR_QUALIFIERS = new Set(
  'google apple microsoft amazon yahoo proton youtube facebook meta icloud outlook notion samsung zoho'.split(
    ' ',
  ),
)

/** A vendor word or a site's name reaches no further than this from the mention. */
const CONTEXT_CHARS = 60

/** Tells whether the mention at offset `at` names something other than the app, as in "Google Calendar". */
function qualifiedAppMention(
  text: string,
  mention: string,
  at: number,
  appName = mention,
): QualifiedMention | null {
  const said = mention.toLowerCase().trim()
  if (!said || at < 0 || at + said.length > text.length) return null
  const app = appName.toLowerCase().trim() || said
  const from = Math.max(0, at - CONTEXT_CHARS)

  const before = trimEndChars(text.slice(from, at).toLowerCase(), ' ,').replace(/['’]s$/, '')
  const word = /\b([a-z][a-z\d+-]*)\.?$/.exec(before)?.[1] ?? ''
  const isOwn = `${app} ${said}`.split(/[ .]/).includes(word) || (word === 'apple' && APPLE_OWN_APPS.has(app))
  if (VENDOR_QUALIFIERS.has(word) && !isOwn) return { by: word, site: null }

  const around = text.slice(from, at + said.length + CONTEXT_CHARS)
  for (const site of SITE_IDENTITIES) {
    for (const { 0: name, index } of around.matchAll(site.askRe)) {
      const covers = from + index <= at && from + index + name.length >= at + said.length
      if (covers && ![said, app].includes(name.toLowerCase())) return { by: name, site }
    }
  }
  return null
}

/** Looking further into a text that repeats a qualified name gains nothing. */
const MAX_OCCURRENCES = 20

function occursUnqualified(padded: string, alias: string, app: string): boolean {
  let at = padded.indexOf(` ${alias} `)
  for (let seen = 0; at >= 0 && seen < MAX_OCCURRENCES; seen++) {
    if (!qualifiedAppMention(padded, alias, at + 1, app)) return true
    at = padded.indexOf(` ${alias} `, at + 1)
  }
  return false
}

/** Returns the longest app alias that an ask names. */
export function scanKnownAlias(text: string): KnownAliasHit | null {
  const padded = ` ${text
    .toLowerCase()
    .replace(/[.,!?]/g, '')
    .replace(/\s+/g, ' ')} `
  const skipped = CLAUDE_CLI_RE.test(text) ? ['claude', 'terminal'] : []
  let best: KnownAliasHit | null = null
  for (const [alias, app] of Object.entries(APP_ALIASES)) {
    if (alias.length <= (best?.alias.length ?? 0) || skipped.includes(alias)) continue
    if (occursUnqualified(padded, alias, app) && !hasOtherMeaning(alias, text)) best = { alias, app }
  }
  return best
}
