/*
 * Turns the JSON text of Slack's state into a checked, sorted list of workspaces and the id of the
 * selected one. Unreadable text, or text without a workspaces object, gives null, while a single
 * bad entry is just dropped. Member ids come from a separate webapp section, joined by team id.
 */
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { asObject, parseJson, textOr } from '../../../../shared/util/json.ts'

export const TEAM_ID = /^[TE][A-Z\d]{4,20}$/
const MEMBER_ID = /^[UW][A-Z\d]{4,20}$/
const LAST_IN_ORDER = 999

export interface SlackWorkspace {
  id: string
  name: string
  domain: string
  url: string
  /** The user's member id there; empty when unknown. */
  self_id: string
  order: number
}

/** The workspaces in the state file of Slack's desktop app, in the sidebar's order. */
export function parseSlackState(text: string): { workspaces: SlackWorkspace[]; selected: string } | null {
  const state = asObject(parseJson(text))
  const listed = asObject(state?.workspaces)
  if (!state || !listed) return null
  const teams = asObject(asObject(state.webapp)?.teams)
  const workspaces = Object.entries(listed).flatMap(([key, value]) => {
    const raw = asObject(value)
    const id = textOr(raw?.id, key)
    if (!raw || !TEAM_ID.test(id)) return []
    const member = textOr(asObject(teams?.[id])?.userId, '')
    // A missing order becomes 999, and so does one like "abc", whose NaN would make the sort
    // inconsistent.
    const order = Number(raw.order ?? LAST_IN_ORDER)
    return {
      id,
      name: trimmedText(raw.name),
      domain: trimmedText(raw.domain),
      url: trimmedText(raw.url),
      self_id: MEMBER_ID.test(member) ? member : '',
      order: Number.isFinite(order) ? order : LAST_IN_ORDER,
    }
  })
  workspaces.sort((a, b) => a.order - b.order || a.id.localeCompare(b.id))
  const selected = asObject(state.workspacesMeta)?.selectedWorkspaceId
  // An id that was dropped or never listed gives an empty string, so a non-empty selection is in
  // the list.
  return { workspaces, selected: workspaces.find(({ id }) => id === selected)?.id ?? '' }
}
