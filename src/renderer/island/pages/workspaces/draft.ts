/*
 * Holds the logic of the workspace editor as pure functions. draftFrom opens a saved workspace as
 * a draft, editorReducer applies one action at a time, draftProblem tells whether the result can
 * be saved, and draftPatch reduces it to the fields that differ. Text stays as typed in the draft
 * and takes its canonical form only when it is checked, added or compared. Lists are replaced and
 * not changed in place, since a draft shares them with the saved workspace.
 */
import { oneLine } from '../../../../shared/util/one-line.ts'
import { cleanTerminalCommand } from '../../../../shared/workspaces/terminals.ts'
import {
  MAX_NAME_LEN,
  MAX_TABS,
  MAX_TERMINALS,
  type SavedWorkspace,
  type WorkspaceApp,
  type WorkspacePatch,
  type WorkspaceTab,
  type WorkspaceTerminal,
} from '../../../../shared/workspaces/workspaces.ts'

/** A workspace while it is edited. The name and the addresses are as typed. */
export interface WorkspaceDraft {
  name: string
  apps: WorkspaceApp[]
  tabs: WorkspaceTab[]
  terminals: WorkspaceTerminal[]
}

export type Direction = -1 | 1

/**
 * An index is a place in the current draft, so it is out of date once an entry before it is
 * removed or moved.
 */
export type EditorAction =
  | { type: 'rename'; name: string }
  | { type: 'remove-app' | 'remove-tab' | 'remove-terminal'; index: number }
  | { type: 'move-app' | 'move-tab' | 'move-terminal'; index: number; dir: Direction }
  | { type: 'set-tab-url'; index: number; url: string }
  | { type: 'add-tab'; url: string }
  | { type: 'add-terminal'; cwd: string; command: string }
  | { type: 'set-terminal-command'; index: number; command: string }
  | { type: 'reset'; workspace: SavedWorkspace }

export const draftFrom = ({ name, apps, tabs, terminals }: SavedWorkspace): WorkspaceDraft => ({
  name,
  apps,
  tabs,
  terminals,
})

/**
 * Used for both the check and the patch, so a name that passes is the name that is sent.
 */
const normalizeName = (name: string) => oneLine(name, MAX_NAME_LEN)
export const sameName = (one: string, other: string) =>
  one.trim().toLowerCase() === other.trim().toLowerCase()

/** The canonical form of a typed link; empty when it is no web address. */
export function normalizeTabUrl(raw: string): string {
  const typed = raw.trim()
  // Adds https only when no scheme was typed. 'localhost:3000' therefore counts as having the
  // scheme 'localhost:' and is refused below. URL.parse gives null for a bad address instead of
  // throwing.
  const url = URL.parse(/^[a-z][a-z\d+.-]*:/i.test(typed) ? typed : `https://${typed}`)
  const isWeb =
    url && /^https?:$/.test(url.protocol) && (url.hostname.includes('.') || url.hostname === 'localhost')
  // The href adds the slash after the host and lowers its case, so different spellings of one
  // address compare as equal.
  return isWeb ? url.href : ''
}

/**
 * Looser than normalizeNewDir: a saved folder may hold spaces or start with a drive such as 'C:\',
 * though neither can be typed as a new one.
 */
const looksAbsolute = (folder: string) => /^(?:\/|[a-z]:[\\/])/i.test(folder)

/** A typed folder without its last slash; empty when it can't be added. */
function normalizeNewDir(typed: string): string {
  // Takes off the last slashes but keeps a lone '/', which the next line then refuses because no
  // folder name follows it.
  const folder = typed.trim().replace(/(?<=.)\/+$/, '')
  return /^(?:\/[\p{L}\p{N}._-]+)+$/u.test(folder) ? folder : ''
}

/** Empty for the browser that is open, or else the default one. */
const defaultTabBrowser = ({ apps, tabs }: WorkspaceDraft): string =>
  apps.find(({ role }) => role === 'browser')?.name ?? tabs[0]?.browser ?? ''

/**
 * A terminal app of the workspace comes first, then the app of its first terminal, then
 * 'Terminal'.
 */
const defaultTerminalApp = ({ apps, terminals }: WorkspaceDraft): string =>
  apps.find(({ role }) => role === 'terminal')?.name ?? terminals[0]?.app ?? 'Terminal'

const without = <Item>(list: Item[], index: number): Item[] => list.filter((_item, at) => at !== index)

function moved<Item>(list: Item[], index: number, dir: Direction): Item[] {
  // At either end of the list the neighbour is undefined, and the list comes back as it was.
  // Otherwise with() makes copies, so the old draft keeps its order.
  const [item, neighbour] = [list[index], list[index + dir]]
  return item && neighbour ? list.with(index, neighbour).with(index + dir, item) : list
}

/**
 * A browser takes its tabs along and a terminal app its terminals, matched by sameName. Any other
 * app leaves both lists alone, even if a name there matches.
 */
function withoutApp(draft: WorkspaceDraft, index: number): WorkspaceDraft {
  const app = draft.apps[index]
  if (!app) return draft
  const { apps, tabs, terminals } = draft
  return {
    ...draft,
    apps: without(apps, index),
    tabs: app.role === 'browser' ? tabs.filter(({ browser }) => !sameName(browser, app.name)) : tabs,
    terminals:
      app.role === 'terminal' ? terminals.filter((terminal) => !sameName(terminal.app, app.name)) : terminals,
  }
}

function withTab(draft: WorkspaceDraft, typed: string): WorkspaceDraft {
  const url = normalizeTabUrl(typed)
  const { tabs } = draft
  if (!url || tabs.length >= MAX_TABS || tabs.some((tab) => normalizeTabUrl(tab.url) === url)) return draft
  return { ...draft, tabs: [...tabs, { browser: defaultTabBrowser(draft), url }] }
}

function withTerminal(draft: WorkspaceDraft, typed: string, command: string): WorkspaceDraft {
  // The check ensures that the folder has a canonical form, so cwd below can't be empty.
  if (newTerminalProblem(typed, draft)) return draft
  // The new terminal takes the window of the last one. Without such a value the key is left out
  // altogether.
  const window = draft.terminals.at(-1)?.window
  const terminal = {
    app: defaultTerminalApp(draft),
    cwd: normalizeNewDir(typed),
    command: cleanTerminalCommand(command),
    ...(window !== undefined && { window }),
  }
  return { ...draft, terminals: [...draft.terminals, terminal] }
}

/** Applies one change. A change that can't be applied returns the same draft. */
export function editorReducer(draft: WorkspaceDraft, action: EditorAction): WorkspaceDraft {
  const { apps, tabs, terminals } = draft
  switch (action.type) {
    case 'rename':
      return { ...draft, name: action.name }
    case 'remove-app':
      return withoutApp(draft, action.index)
    case 'move-app':
      return { ...draft, apps: moved(apps, action.index, action.dir) }
    // Stores any text, since an address is mostly invalid while it is being typed. draftProblem
    // stops it before saving.
    case 'set-tab-url':
      return {
        ...draft,
        tabs: tabs.map((tab, at) => (at === action.index ? { ...tab, url: action.url } : tab)),
      }
    case 'add-tab':
      return withTab(draft, action.url)
    case 'remove-tab':
      return { ...draft, tabs: without(tabs, action.index) }
    case 'move-tab':
      return { ...draft, tabs: moved(tabs, action.index, action.dir) }
    case 'add-terminal':
      return withTerminal(draft, action.cwd, action.command)
    case 'set-terminal-command': {
      const command = cleanTerminalCommand(action.command)
      return {
        ...draft,
        terminals: terminals.map((terminal, at) =>
          at === action.index ? { ...terminal, command } : terminal,
        ),
      }
    }
    case 'remove-terminal':
      return { ...draft, terminals: without(terminals, action.index) }
    case 'move-terminal':
      return { ...draft, terminals: moved(terminals, action.index, action.dir) }
    case 'reset':
      return draftFrom(action.workspace)
    default:
      return draft
  }
}

/** Why a folder can't be added; empty when it can. */
export function newTerminalProblem(cwd: string, { terminals }: WorkspaceDraft): string {
  const folder = normalizeNewDir(cwd)
  if (!folder) return 'Type an absolute folder path, letters, digits, dots and dashes only.'
  if (terminals.length >= MAX_TERMINALS) return `Up to ${MAX_TERMINALS} terminals.`
  // A new folder has lost its last slash by now, while saved ones are compared exactly as stored.
  return terminals.some((terminal) => terminal.cwd === folder) ? 'That folder is already here.' : ''
}

/** Why the draft can't be saved; empty when it can. */
export function draftProblem({ name, apps, tabs, terminals }: WorkspaceDraft): string {
  // The first problem found is the one told, so the order here is the order in which the user
  // meets them.
  if (!normalizeName(name)) return 'Give it a name.'
  if (apps.length + tabs.length + terminals.length === 0) return 'Keep at least one app, tab or terminal.'
  if (tabs.some(({ url }) => !normalizeTabUrl(url))) return 'One of the tab links is not a web address.'
  if (terminals.some(({ cwd }) => !looksAbsolute(cwd))) return 'One of the folders is not an absolute path.'
  return ''
}

/**
 * Gives a draft the shape of a patch, with apps as bare names. The order of the keys matters
 * because draftPatch compares JSON text. An address that can't be normalized is kept as it is, not
 * emptied.
 */
const patchFields = ({ name, apps, tabs, terminals }: WorkspaceDraft) => ({
  name: normalizeName(name),
  apps: apps.map((app) => app.name),
  tabs: tabs.map(({ browser, url }) => ({ browser, url: normalizeTabUrl(url) || url })),
  terminals: terminals.map(({ app, cwd, command, window }) => ({
    app,
    cwd,
    command,
    ...(window !== undefined && { window }),
  })),
})

/** What has changed, and the names of the fields that did. */
export function draftPatch(workspace: SavedWorkspace, draft: WorkspaceDraft) {
  // Both sides go through patchFields, so a tab that differs only in spelling is no change. The
  // stored name is the exception and is compared raw.
  const stored = { ...patchFields(draftFrom(workspace)), name: workspace.name }
  const edited = patchFields(draft)
  // The order of a list counts: swapping two apps puts 'apps' among the fields, and the patch then
  // holds the whole new list.
  const fields = (['name', 'apps', 'tabs', 'terminals'] as const).filter(
    (field) => JSON.stringify(stored[field]) !== JSON.stringify(edited[field]),
  )
  const patch: WorkspacePatch = Object.fromEntries(fields.map((field) => [field, edited[field]]))
  return { patch, fields }
}
