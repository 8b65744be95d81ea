/*
 * Turns the error code and detail of a failed op into one sentence for the user. Codes with a
 * sentence of their own are tested first, and what is left falls through to a general line that
 * carries the detail.
 */
import { cutCharsSafe } from '../../../shared/util/cut-text.ts'
import { accessOffText, automationLabel } from './access/off-text.ts'
import type { LocalFailure } from './helper.ts'

const MAX_DETAIL_CHARS = 160
const UNCONFIRMED = '_unconfirmed'
const ACCESS_OFF = new Map([
  ['calendar_off', 'calendar'],
  ['reminders_off', 'reminders'],
  ['contacts_off', 'contacts'],
])
const FAILURES = new Map([
  ['not_found', 'Not found'],
  ['bad_input', 'That input was not usable'],
  ['read_only', 'That calendar or list cannot be changed'],
])
const ACCESS_KINDS = ['notes', 'messages', 'mail', 'music', 'spotify', 'full_disk_access', 'obsidian']

/** A tool's name begins with what it works on: "notes_search". */
const partOf = (tool: string) => tool.split('_', 1)[0]!

/**
 * The detail wins when it names a known kind. Otherwise the tool's prefix decides, and without a
 * tool it is notes.
 */
function appAccessText(detail: string, tool: string | undefined): string {
  if (detail.endsWith(UNCONFIRMED)) {
    // "music_unconfirmed" is cut to "music" before the label is looked up.
    const app = automationLabel(detail.slice(0, -UNCONFIRMED.length))
    return `Jarn could not confirm it may control ${app}. Turn the source off and on again in Connections.`
  }
  if (ACCESS_KINDS.includes(detail)) return accessOffText(detail)
  return accessOffText(tool ? partOf(tool) : 'notes')
}

/** The line to say for a failed op of the Mac's own sources. `tool` is the tool that ran it. */
export function helperErrorText({ error, detail: given = '' }: LocalFailure, tool?: string): string {
  // A final full stop goes because the last line adds its own: "Disk is full." ends as "The Mac
  // could not do that: Disk is full."
  const detail = cutCharsSafe(given, MAX_DETAIL_CHARS).replace(/\.$/, '')
  if (error === 'no_helper') return 'This Mac source is not available right now.'
  if (error === 'privacy_gate') return "Reading other apps is off in Jarn's Privacy settings."
  const off = ACCESS_OFF.get(error)
  if (off) return accessOffText(off)
  if (error === 'access_off') return appAccessText(detail, tool)
  if (error === 'failed' && detail === 'not_installed')
    return `${automationLabel(tool ? partOf(tool) : '')} is not installed on this Mac.`
  if (error === 'failed' && detail === 'exists') return 'A note already exists at that path.'
  return `${FAILURES.get(error) ?? 'The Mac could not do that'}${detail ? `: ${detail}` : ''}.`
}
