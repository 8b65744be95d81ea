/*
 * Builds the sentences that Jarn answers with when workspaces are listed, not found or saved. They
 * are pure functions of the saved data, and the longer replies are joined from optional parts,
 * where an empty string means that a part has nothing to say.
 */
import { countOf, listWords } from '../../../shared/util/words.ts'
import type { SavedWorkspace } from '../../../shared/workspaces/workspaces.ts'
import { partsLine } from './restore-summary.ts'

/**
 * Keeps the spoken sentence short when many screens are involved.
 */
const SCREENS_NAMED_MAX = 3

const namesOf = (workspaces: readonly SavedWorkspace[]) => listWords(workspaces.map(({ name }) => name))

export function listLine(saved: readonly SavedWorkspace[]): string {
  const [first] = saved
  if (!first) return 'No workspaces yet. Say "save this as a workspace" to make one.'
  return `You have ${countOf(saved.length, 'workspace')}: ${namesOf(saved)}. Say "open my ${first.name} workspace" to bring one back.`
}

/** The reply when no workspace matches what the user said. */
export function notFoundLine(query: string, saved: readonly SavedWorkspace[]): string {
  // With nothing saved, the hint on how to make a workspace is more use than a name that wasn't
  // found.
  if (saved.length === 0) return listLine(saved)
  const missing = query ? `I have no workspace called "${query}".` : 'Say which workspace you mean.'
  return `${missing} You have ${namesOf(saved)}.`
}

/** Warns of a workspace that needs more than one screen; empty for one that doesn't. */
function acrossScreensLine({ apps, displays }: SavedWorkspace): string {
  // A window counts under its display's key, or under the display number as text when it has no
  // key. The lookup below therefore accepts either form.
  const screens = new Set(
    apps.flatMap(({ windows }) => windows.map(({ displayKey, display }) => displayKey || String(display))),
  )
  if (screens.size < 2) return ''
  const names = displays
    .filter(({ key, id }) => (key && screens.has(key)) || screens.has(String(id)))
    .map(({ label }) => label.trim())
    .filter(Boolean)
  // Falls back to a count when fewer than two screens have a usable label. Two screens of which
  // one is unnamed give "2 screens", not a list of one.
  const which = names.length > 1 ? listWords(names.slice(0, SCREENS_NAMED_MAX)) : `${screens.size} screens`
  return ` It spans ${which}. If one of them is not connected when you open it, its windows come to the screen you have.`
}

export function savedLine(workspace: SavedWorkspace): string {
  const { name, apps, tabs, terminals, geometryCaptured } = workspace
  const parts = partsLine(apps.length, tabs.length, terminals.length)
  // Empty when there are no applications, tabs or terminals, so the layout and screen sentences
  // are left out too.
  if (!parts) return `Saved "${name}", but I could not see anything open to put in it.`
  const layout = geometryCaptured
    ? ' Window positions are in there too.'
    : ' I could not read window positions this time, so the layout will not come back.'
  return `Saved "${name}" with ${parts}.${layout}${acrossScreensLine(workspace)}`
}
