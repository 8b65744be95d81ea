/*
 * Turns an untrusted patch into a new version of one stored workspace row. The patch is parsed for
 * its shape, its name is normalized, and then the whole of it is checked before anything is built,
 * so an error at any point leaves the store untouched. Fields absent from the patch keep their
 * stored value. Reading, checking and writing happen synchronously in one call, which keeps
 * another change from slipping in between.
 */
import { z } from 'zod'
import { oneLine } from '../../../shared/util/one-line.ts'
import { sanitizeWorkspaceUrl } from '../../../shared/workspaces/address.ts'
import { cleanTerminalCommand, safeAbsoluteDir, terminalAppOf } from '../../../shared/workspaces/terminals.ts'
import {
  MAX_NAME_LEN,
  MAX_TABS,
  MAX_TERMINALS,
  type SavedWorkspace,
  type WorkspaceReply,
} from '../../../shared/workspaces/workspaces.ts'
import { isSameName } from '../apps/app-names.ts'
import { toWorkspace } from './workspace-records.ts'
import type { WorkspaceStore } from './workspace-store.ts'

/**
 * A missing field means "leave as it is", while an empty list means "remove them all". Zod drops
 * keys that are not listed here, so a patch can't set `id` or `createdAt`.
 */
const Patch = z.object({
  name: z.string().optional(),
  apps: z.array(z.string()).optional(),
  tabs: z.array(z.object({ browser: z.string(), url: z.string() })).optional(),
  terminals: z
    .array(z.object({ app: z.string(), cwd: z.string(), command: z.string(), window: z.number().optional() }))
    .optional(),
})
type Patch = z.output<typeof Patch>

/**
 * Returns the first problem found, or undefined. The building step in `updateWorkspace` relies on
 * these checks, so a check removed here must be made there.
 */
function problemOf(
  { name, apps, tabs, terminals }: Patch,
  workspace: SavedWorkspace,
  others: SavedWorkspace[],
) {
  // The lists as they would be after the edit, for the "empty" check. With one application and one
  // tab, `{ apps: [] }` leaves 0 + 1 + 0 and passes; without the tab the sum is 0 and it is
  // refused.
  const kept = { ...workspace, ...(apps && { apps }), ...(tabs && { tabs }), ...(terminals && { terminals }) }
  if (name === '') return 'no name'
  if (name !== undefined && others.some((other) => isSameName(other.name, name))) return 'name taken'
  if (apps?.some((app) => !workspace.apps.some((member) => isSameName(member.name, app))))
    return 'unknown app'
  if (kept.apps.length + kept.tabs.length + kept.terminals.length === 0) return 'empty'
  if (tabs && tabs.length > MAX_TABS) return 'too many tabs'
  if (tabs?.some(({ url }) => !sanitizeWorkspaceUrl(url))) return 'bad url'
  if (terminals && terminals.length > MAX_TERMINALS) return 'too many terminals'
  if (terminals?.some(({ cwd }) => !safeAbsoluteDir(cwd))) return 'bad folder'
  // An empty command is fine: the terminal then has only its folder.
  if (terminals?.some(({ command }) => command && !cleanTerminalCommand(command))) return 'bad command'
  return undefined
}

/** Applies the user's edits to a workspace. Changes nothing if any edit is invalid. */
export function updateWorkspace(store: WorkspaceStore, id: string, changes: unknown): WorkspaceReply {
  // The raw row is kept beside the parsed workspace, because spreading it below carries over
  // top-level fields that the schema doesn't know.
  const row = store.findRawRow(id)
  const workspace = toWorkspace(row)
  if (!row || !workspace) return { ok: false, error: 'unknown workspace' }
  const patch = Patch.safeParse(changes).data
  if (!patch) return { ok: false, error: 'bad change' }
  // Must come before the checks, so that they see the name as it will be stored.
  if (patch.name !== undefined) patch.name = oneLine(patch.name, MAX_NAME_LEN)
  // Without the workspace itself, so it can keep its own name or change only its case.
  const others = store.readAll().filter((other) => other.id !== id)
  const error = problemOf(patch, workspace, others)
  if (error) return { ok: false, error }

  const { name, apps, tabs, terminals } = patch
  // Applications are given by name but stored as the saved entries, which keep their windows. The
  // `!` holds because `problemOf` refused unknown names. The Set removes repeats, since "Notes"
  // given twice finds the same object twice.
  const changed = {
    ...row,
    ...(name && { name }),
    ...(apps && {
      apps: [...new Set(apps.map((app) => workspace.apps.find(({ name }) => isSameName(name, app))!))],
    }),
    ...(tabs && { tabs: tabs.map(({ browser, url }) => ({ browser, url: sanitizeWorkspaceUrl(url) })) }),
    ...(terminals && {
      terminals: terminals.map(({ app, cwd, command, window }) => ({
        app: terminalAppOf(app),
        cwd,
        command: cleanTerminalCommand(command),
        ...(window !== undefined && { window }),
      })),
    }),
    updatedAt: Date.now(),
  }
  if (!store.writeRow(changed)) return { ok: false, error: 'store write failed' }
  return { ok: true, workspace: toWorkspace(changed)! }
}
