// The places where Return edits or plays instead of submitting.

import { normalizeHostname } from './hosts.ts'
import { fieldOf, roleOf, TEXT_ROLES } from './roles.ts'
import type { GateControl, GateHost } from './vocabulary.ts'

const sites = (domains: string) =>
  new RegExp(`(?:^|\\.)(?:${domains.replaceAll('.', '\\.').split(/\s+/).join('|')})$`)

const EXTERNAL_PUBLISH_HOST_RE =
  sites(`slack.com discord.com x.com twitter.com facebook.com messenger.com instagram.com
  linkedin.com reddit.com whatsapp.com telegram.org mail.google.com chat.google.com outlook.com outlook.live.com
  outlook.office.com teams.microsoft.com github.com gitlab.com youtube.com twitch.tv bsky.app threads.net`)
const EXTERNAL_PUBLISH_APP_RE =
  /\b(?:slack|discord|messages|mail|outlook|teams|whatsapp|telegram|signal|messenger|zoom|chat)\b/i
const GAME_NON_PLAY_CONTROL_RE =
  /\b(?:chat|message|comment|reply|post|e-?mail|password|user ?name|feedback|review)\b/i
const WEB_GAME_URL_RE =
  /^https?:\/\/(?:www\.)?(?:nytimes\.com\/(?:games|puzzles|crosswords)|(?:chess\.com|lichess\.org)\/(?:puzzles|training))\b/i
const MULTI_PURPOSE_NON_GAME_URL_RE =
  /^https?:\/\/(?:(?:www\.)?nytimes\.com\b|[^?#]*\/(?:forums?|inbox|messages|account|settings|checkout)\b)/i
const WEB_GAME_HOST_RE = sites(
  'poki.com crazygames.com play2048.co sudoku.com monkeytype.com sporcle.com contexto.me',
)
const WEB_GAME_TITLE_RE = /^(?:wordle|quordle|spelling bee|sudoku|(?:the )?(?:mini )?crossword)\b/i
const CANVAS_WEB_APP_URL_RE =
  /^https?:\/\/(?:[\w-]+\.)*(?:figma\.com|excalidraw\.com|tldraw\.com|miro\.com|canva\.com|photopea\.com)(?:[/:?#]|$)/i
const NAME_BOX_OR_FORMULA_RE = /\b(?:name[ _-]?box|formula[ _-]?bar|cell[ _-]?(?:editor|input))\b/i
/** A lone cell name such as "B2" could as well be a chat message, so only ranges and formulas count. */
const CELL_RANGE_VALUE_RE = /^(?:\$?[A-Z]{1,3}\$?\d+:\$?[A-Z]{1,3}\$?\d+$|=[A-Z]{2,}\()/
const SPREADSHEET_APP_RE = /\b(?:excel|numbers|libreoffice calc)\b/i
const SPREADSHEET_HOST_RE = sites(
  'sheets.google.com excel.officeapps.live.com excel.cloud.microsoft airtable.com',
)
/** These apps send nothing from the text of a document. Notion is none of them: Return posts its comments. */
const DOCUMENT_APP_RE =
  /^(?:notes|stickies|textedit|notepad|wordpad|pages|(?:microsoft )?word|libreoffice|onenote|bear|obsidian|ulysses|ia writer|typora|scrivener)$/i
/** Pages whose text is a document. A form is none of them: Return submits it. */
const DOCUMENT_URL_RE =
  /^https?:\/\/(?:docs\.google\.com\/(?:a\/[^/]+\/)?(?:document|spreadsheets|presentation)\/|[\w-]+\.officeapps\.live\.com\/)/i
/** In their text fields Return names a file or adds an item, and reaches nobody. */
const ITEM_APP_RE =
  /^(?:finder|(?:file )?explorer|reminders|calendar|contacts|things(?: 3)?|omnifocus|todoist|ticktick|(?:microsoft )?to do)$/i
const FILE_NAME_LABEL_RE = /^(?:save as|export as|file name)\s*:?$/i
const MAIL_APP_RE = /^(?:mail|(?:microsoft )?outlook|thunderbird|spark|mimestream)$/i
const MAIL_HOST_RE = sites('mail.google.com outlook.com outlook.live.com outlook.office.com')
const REPLY_LABEL_RE =
  /^(?:reply(?: all| everyone| to(?: .+)?)?|(?:allen )?antworten|répondre(?: à .+)?|responder(?: a .+)?|rispondi(?: a .+)?|(?:allen )?beantwoorden)$/i
const FORWARD_LABEL_RE = /^(?:forward|weiterleiten|transférer|reenviar|encaminhar|inoltra|doorsturen)$/i
const MESSAGE_LABEL_RE = /\b(?:chat|message|comment|reply|post)\b/i
const CODE_SQL_APP_RE =
  /\b(?:xcode|vscode|visual studio|sublime|jetbrains|zed|bbedit|tableplus|dbeaver|datagrip)\b/i
const CODE_SQL_HOST_RE = sites('vscode.dev github.dev codepen.io codesandbox.io stackblitz.com jsfiddle.net')
const CODE_EDITOR_CONTROL_RE = /\b(?:monaco|codemirror|(?:code|sql|query|source) editor|editor content)\b/i

const appOf = ({ app = '', bundle = '' }: GateHost) => `${app} ${bundle}`
const namesOf = ({ identifier, subrole, label }: GateControl) => [identifier, subrole, label].join(' ')

/** Where a text goes out to other people. */
export const isPublishSurface = (host: GateHost = {}): boolean =>
  EXTERNAL_PUBLISH_HOST_RE.test(normalizeHostname(host.url_host || URL.parse(host.url ?? '')?.hostname)) ||
  EXTERNAL_PUBLISH_APP_RE.test(appOf(host))

const SETTINGS_APP_RE = /^(?:system (?:settings|preferences)|settings|calculator|clock|preview)$/i

/** Whether nothing that is written in the application reaches other people, except by a button that says so. */
export const isOwnApp = ({ app = '' }: GateHost = {}): boolean =>
  [ITEM_APP_RE, DOCUMENT_APP_RE, SETTINGS_APP_RE].some((names) => names.test(app.trim()))

/** A field without a name of its own is labelled with its text. */
const isMessageBox = ({ label = '', value }: GateControl = {}) =>
  label !== value && MESSAGE_LABEL_RE.test(label)

export function isWebGameSurface(control: GateControl | undefined, host: GateHost = {}): boolean {
  const { url = '', window } = host
  const label = control?.label ?? ''
  const site = normalizeHostname(host.url_host || URL.parse(url)?.hostname)
  if (fieldOf(control) === 'secure' || GAME_NON_PLAY_CONTROL_RE.test(label)) return false
  if (isPublishSurface(host)) return false
  if (WEB_GAME_URL_RE.test(url)) return true
  if (MULTI_PURPOSE_NON_GAME_URL_RE.test(url)) return false
  return WEB_GAME_HOST_RE.test(site) || WEB_GAME_TITLE_RE.test([window, label].filter(Boolean).join(' · '))
}

export function isCanvasOrWebGameSurface({ label = '', ...host }: GateHost & { label?: string }): boolean {
  if (isWebGameSurface({ role: 'AXWebArea', label }, host)) return true
  return !GAME_NON_PLAY_CONTROL_RE.test(label) && CANVAS_WEB_APP_URL_RE.test(host.url ?? '')
}

export function isSpreadsheetEditField(control: GateControl | undefined, host: GateHost = {}): boolean {
  if (!control) return false
  const role = roleOf(control)
  if (role === 'axcell' || NAME_BOX_OR_FORMULA_RE.test(namesOf(control))) return true
  // A formula may also be the draft of a message.
  if (isMessageBox(control) || isPublishSurface(host)) return false
  if (CELL_RANGE_VALUE_RE.test(control.value ?? '')) return true
  const inSpreadsheet =
    SPREADSHEET_APP_RE.test(appOf(host)) || SPREADSHEET_HOST_RE.test(normalizeHostname(host.url_host))
  return inSpreadsheet && (role === 'axtextfield' || role === 'axcombobox')
}

export function isCodeOrSqlEditorField(control: GateControl | undefined, host: GateHost = {}): boolean {
  const role = roleOf(control)
  if (!control || !(TEXT_ROLES.has(role) || role === 'axwebarea' || role === 'axgroup')) return false
  const site = normalizeHostname(host.url_host)
  if (fieldOf(control) === 'secure' || EXTERNAL_PUBLISH_HOST_RE.test(site)) return false
  return (
    CODE_SQL_APP_RE.test(appOf(host)) ||
    CODE_SQL_HOST_RE.test(site) ||
    CODE_EDITOR_CONTROL_RE.test(namesOf(control))
  )
}

/** Where Return breaks a line or ends an item of the user's own. */
export function isDocumentText(
  control: GateControl | undefined,
  { app = '', url = '' }: GateHost = {},
): boolean {
  const name = app.trim()
  const isLine = roleOf(control) === 'axtextarea' && DOCUMENT_APP_RE.test(name)
  const isFileName = FILE_NAME_LABEL_RE.test(control?.label?.trim() ?? '')
  const isOwn = isLine || isFileName || ITEM_APP_RE.test(name) || DOCUMENT_URL_RE.test(url)
  return isOwn && fieldOf(control) === 'text' && !isMessageBox(control)
}

export const isMailSurface = ({ app = '', url_host }: GateHost = {}): boolean =>
  MAIL_APP_RE.test(app.trim()) || MAIL_HOST_RE.test(normalizeHostname(url_host))

/** Where a text reaches other people in another way than by mail. */
export const isChatSurface = (host: GateHost): boolean => isPublishSurface(host) && !isMailSurface(host)

/** Many labels have an arrow, as in "↩ Reply". */
const withoutSigns = (label = '') => label.replace(/^[^\p{L}\p{N}]+|[^\p{L}\p{N}]+$/gu, '')

export const isReplyLabel = (label?: string): boolean => REPLY_LABEL_RE.test(withoutSigns(label))
export const isForwardLabel = (label?: string): boolean => FORWARD_LABEL_RE.test(withoutSigns(label))

/**
 * In a mail program, and on a page without a text, "Reply" opens a draft. Elsewhere it may post the text beside it, and
 * "Forward" needs none.
 */
export const opensReply = ({ label = '' }: GateControl, host?: GateHost, isPageEmpty = false): boolean =>
  isMailSurface(host) ? isReplyLabel(label) || isForwardLabel(label) : isPageEmpty && isReplyLabel(label)
