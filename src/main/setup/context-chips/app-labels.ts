/*
 * Sorts an app name into one of four kinds and gives the short name that fits in a sentence.
 * Browsers are recognised by a shared helper, and the other kinds by exact lookup in the tables
 * below. An app found in neither place gives null.
 */
import { canonicalBrowserApp } from '../../desktop/focus/browsers.ts'

/** The names by which chips call an app, by its name in lower case. */
const EDITOR_LABELS = new Map([
  ['android studio', 'Android Studio'],
  ['code', 'VS Code'],
  ['cursor', 'Cursor'],
  ['intellij idea', 'IntelliJ'],
  ['nova', 'Nova'],
  ['pycharm', 'PyCharm'],
  ['sublime text', 'Sublime Text'],
  ['visual studio code', 'VS Code'],
  ['webstorm', 'WebStorm'],
  ['windsurf', 'Windsurf'],
  ['xcode', 'Xcode'],
  ['zed', 'Zed'],
])

/**
 * Apple's app maps to the lower-case 'notes' because the label reads as a common noun: 'Tidy up my
 * notes'.
 */
const NOTES_LABELS = new Map([
  ['apple notes', 'notes'],
  ['bear', 'Bear'],
  ['craft', 'Craft'],
  ['evernote', 'Evernote'],
  ['microsoft onenote', 'OneNote'],
  ['notes', 'notes'],
  ['notion', 'Notion'],
  ['obsidian', 'Obsidian'],
  ['onenote', 'OneNote'],
])

/**
 * Keys must be lower case, or the lookup never finds them. 'messages' maps to the singular so that
 * 'Draft a message reply' reads well.
 */
const COMMS_LABELS = new Map([
  ['chat', 'chat'],
  ['discord', 'Discord'],
  ['mail', 'mail'],
  ['messages', 'message'],
  ['microsoft outlook', 'Outlook'],
  ['microsoft teams', 'Teams'],
  ['outlook', 'Outlook'],
  ['signal', 'Signal'],
  ['slack', 'Slack'],
  ['spark', 'Spark'],
  ['superhuman', 'Superhuman'],
  ['telegram', 'Telegram'],
  ['whatsapp', 'WhatsApp'],
])

export type AppKind = 'browser' | 'editor' | 'notes' | 'comms'

/** Returns what kind of app it is, and its short name; null for any other app. */
export function appLabel(app: string): { kind: AppKind; short: string } | null {
  const browser = canonicalBrowserApp(app)
  // Cuts one vendor prefix or one ' Browser' ending: 'Google Chrome' becomes 'Chrome'.
  if (browser) return { kind: 'browser', short: browser.replace(/^(?:Google|Microsoft) | Browser$/, '') }
  const name = app.trim().toLowerCase()
  for (const [kind, labels] of [
    ['editor', EDITOR_LABELS],
    ['notes', NOTES_LABELS],
    ['comms', COMMS_LABELS],
  ] as const) {
    // The whole name must match, so a longer variant such as 'Xcode Beta' gets no label.
    const short = labels.get(name)
    if (short) return { kind, short }
  }
  return null
}
