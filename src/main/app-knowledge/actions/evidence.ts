import type { AtlasEntry, RoleAndLabel } from '../../../shared/atlas/document.ts'
import type { ActionDesktop, ActionRow, FieldState } from './desktop.ts'

/** The state of an application before an action. */
export interface Snapshot {
  /** The application in which the action shows. */
  bundle: string
  /** The element of the landed check was there already, so it proves nothing. */
  matchedBefore: boolean
  windows: readonly number[]
  /** What the focused field says of each text that is to be filled in. */
  fields: readonly (FieldState | null)[]
}

export type Evidence = 'prefill' | 'new-row' | 'new-window'

const plain = (text: string) => text.trim().toLowerCase()

function landedIn(rows: readonly ActionRow[], check: RoleAndLabel): boolean {
  const [role, label] = [plain(check.role), plain(check.label)]
  return (
    label !== '' &&
    rows.some((row) => plain(row.tag).replace(/^ax/, '') === role && plain(row.label).includes(label))
  )
}

async function checkMatches(check: RoleAndLabel | null, bundle: string, desktop: ActionDesktop) {
  const pid = check ? await desktop.findPid(bundle) : 0
  const { rows, complete } = pid ? await desktop.read(pid) : { rows: [], complete: false }
  return { matches: check !== null && landedIn(rows, check), complete }
}

export async function snapshotBefore(
  { app, kind, landedCheck }: AtlasEntry,
  prefills: readonly string[],
  desktop: ActionDesktop,
): Promise<Snapshot> {
  // A route opens in the browser that is in front.
  const bundle = kind === 'webroute' ? await desktop.frontBundle() : app.bundleId
  const [check, windows, fields] = await Promise.all([
    checkMatches(landedCheck, bundle, desktop),
    desktop.windowIds(bundle),
    Promise.all(prefills.map(desktop.focusedField)),
  ])
  return { bundle, matchedBefore: check.matches, windows, fields }
}

/** Whether the focused field holds the text now and did not before. */
function fieldGained(before: FieldState | null, now: FieldState | null): boolean {
  if (now?.match !== 'contains' || !before || before.match === 'unreadable') return false
  return (
    before.match === 'absent' || (now.occurrences ?? 0) > (before.occurrences ?? Number.POSITIVE_INFINITY)
  )
}

export interface Reading {
  evidence?: Evidence
  /** The element that the action should have brought up could be looked for, so missing evidence is a failure. */
  conclusive: boolean
}

/** Reads what has changed since the snapshot. */
export async function landedEvidence(
  before: Snapshot,
  { prefills, check }: { prefills: readonly string[]; check: RoleAndLabel | null },
  desktop: ActionDesktop,
): Promise<Reading> {
  const { bundle, matchedBefore, windows } = before
  const fields = await Promise.all(prefills.map(desktop.focusedField))
  if (fields.some((field, at) => fieldGained(before.fields[at]!, field)))
    return { evidence: 'prefill', conclusive: true }
  const { matches, complete } = await checkMatches(check, bundle, desktop)
  if (matches && !matchedBefore) return { evidence: 'new-row', conclusive: true }
  if ((await desktop.windowIds(bundle)).some((id) => !windows.includes(id)))
    return { evidence: 'new-window', conclusive: true }
  // The focus may be in another field than the one that was filled in.
  return { conclusive: check !== null && complete && !matchedBefore }
}
