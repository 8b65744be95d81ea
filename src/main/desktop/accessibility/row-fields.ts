import { pctOf } from '../../../shared/desktop/accessibility-view.ts'
import { AX_TEXT_TAGS, type ElementFacts } from '../../../shared/desktop/guide-element.ts'
import type { HelperElement } from '../../../shared/desktop/helper/commands.ts'
import { mayKeepContent } from '../../../shared/safety/password-fields.ts'
import { oneLine } from '../../../shared/util/one-line.ts'

const AX_URL_MAX = 300
const AX_VALUE_MAX = 1000
const AX_KEYS_MAX = 40

/** An element as the native helper prints it. Its texts come from other apps and are untrusted. */
export type AxDumpRow = Partial<HelperElement>

export interface AxDumpWindow {
  role: string
  pid?: number
  rows: number
  status: string
  partial: boolean
  modal?: true
  blocked?: true
  /** The window's handle on Windows. */
  id?: number
  /** It belongs to the window in front, even when another process has it. */
  owned?: boolean
}

const WEB_SCHEME = /^https?:\/\//i
/** Internal pages of browsers and systems, which reveal nothing about the user. */
const SAFE_APP_URL_SCHEME = /^(?:about|brave|chrome|edge|ms-settings|x-apple\.systempreferences):[\w./:-]*$/i

/** Returns a row's address without credentials, query or fragment. */
export function axRowUrl(row: AxDumpRow): string | undefined {
  if (typeof row.url !== 'string' || !mayKeepContent(row)) return undefined
  const address = row.url.replace(/\p{Cc}/gu, '').trim()
  if (!WEB_SCHEME.test(address))
    return SAFE_APP_URL_SCHEME.test(address) ? address.slice(0, AX_URL_MAX) : undefined
  const url = URL.parse(address)
  return url ? `${url.origin}${url.pathname}`.slice(0, AX_URL_MAX) : undefined
}

/** Returns a control's value. A text's content is already its label. */
function axRowValue(row: AxDumpRow): string | undefined {
  if (typeof row.value !== 'string' || AX_TEXT_TAGS.has(row.tag ?? '') || !mayKeepContent(row))
    return undefined
  return oneLine(row.value, AX_VALUE_MAX) || undefined
}

/** "1" for on, "0" for off and "2" for mixed, as macOS reports its own controls. */
function toggleCode({ tag, checked, selected }: AxDumpRow): string | undefined {
  if (checked === 'mixed') return '2'
  const on = checked ?? (tag === 'radio' ? selected : undefined)
  return typeof on === 'boolean' ? String(Number(on)) : undefined
}

function scrollOf({ scroll }: AxDumpRow): ElementFacts['scroll'] {
  const [v, h] = [pctOf(scroll?.v), pctOf(scroll?.h)]
  if (v === undefined && h === undefined) return undefined
  return { ...(v !== undefined && { v }), ...(h !== undefined && { h }) }
}

function stateOf(row: AxDumpRow): ElementFacts | undefined {
  const { role, subrole, isDefault, expanded, selected, keys, blocked } = row
  const ax: ElementFacts = {}
  if (role) ax.role = role
  if (subrole) ax.subrole = subrole
  if (isDefault === true) ax.isDefault = true
  if (typeof expanded === 'boolean') ax.expanded = expanded
  if (selected === true) ax.selected = true
  const scroll = row.scroll && scrollOf(row)
  if (scroll) ax.scroll = scroll
  const shortcut = typeof keys === 'string' && keys.replace(/\s/g, '').toLowerCase().slice(0, AX_KEYS_MAX)
  if (shortcut) ax.keys = shortcut
  if (blocked === true) ax.blocked = true
  const url = axRowUrl(row)
  if (url) ax.url = url
  return role || Object.keys(ax).length > 0 ? ax : undefined
}

/** Returns an element's value and state; each is absent when empty. */
export function axWinRowFields(row: AxDumpRow): { value?: string; ax?: ElementFacts } {
  const fields: { value?: string; ax?: ElementFacts } = {}
  const toggle = toggleCode(row)
  const value = axRowValue(row) ?? (toggle && mayKeepContent(row) ? toggle : undefined)
  if (value) fields.value = value
  const ax = stateOf(row)
  if (ax) fields.ax = ax
  return fields
}

/** Returns "app" for a row in another application's window and "jarn" for one in Jarn's own. */
export function axRowElsewhere(
  row: AxDumpRow,
  windows: readonly AxDumpWindow[] | undefined,
  ownPid?: number,
): 'app' | 'jarn' | undefined {
  if (!windows?.length) return undefined
  const index = Number.isInteger(row.win) && row.win! >= 0 ? row.win! : 0
  const window = windows[index]
  if (!window) return 'app'
  if (ownPid !== undefined && window.pid === ownPid) return 'jarn'
  const front = windows[0]!.pid
  if (index === 0 || window.owned || !window.pid || !front) return undefined
  return window.pid === front ? undefined : 'app'
}
