/*
 * Shows the three lists of the workspace editor: apps, tabs and terminals. None of them keeps the
 * draft. They draw the one they are given and send each change through dispatch, so a row changes
 * only when a new draft comes back. Only the text of the add fields and the terminal problem live
 * here. Before adding, both lists use the rules of draft.ts to find out whether the entry would be
 * accepted.
 */
import { useState } from 'react'
import { siteHost } from '../../../../shared/util/site-host.ts'
import { countOf } from '../../../../shared/util/words.ts'
import { TERMINAL_COMMANDS } from '../../../../shared/workspaces/terminals.ts'
import { looksLikeHost, useSiteFavicon } from '../../../shared/icons/favicon.ts'
import { Button } from '../../../ui/kit/controls/button.tsx'
import { Input } from '../../../ui/kit/forms/input.tsx'
import text from '../../controls/text.module.css'
import { AppTile } from '../entries/app-tile.tsx'
import { SettingsSelect } from '../rows/menu.tsx'
import { useFetched } from '../rows/use-fetched.ts'
import {
  type Direction,
  type EditorAction,
  editorReducer,
  newTerminalProblem,
  normalizeTabUrl,
  type WorkspaceDraft,
} from './draft.ts'
import styles from './editor.module.css'
import { EditorRowControls } from './editor-row-controls.tsx'

/**
 * All three lists take the same properties. While locked is true, their fields and buttons are
 * disabled.
 */
interface ListProps {
  draft: WorkspaceDraft
  locked: boolean
  dispatch(action: EditorAction): void
}

/**
 * The empty value stands for no command, the same value a new terminal starts with.
 */
const COMMAND_OPTIONS = [
  { value: '', label: 'No command' },
  ...TERMINAL_COMMANDS.map((command) => ({ value: command, label: command })),
]

/** The properties of a row's controls. */
const rowOf = (
  kind: 'app' | 'tab' | 'terminal',
  index: number,
  count: number,
  { locked, dispatch }: ListProps,
) => ({
  first: index === 0,
  last: index === count - 1,
  disabled: locked,
  // The action's name is put together from the kind, so each kind needs both a move and a remove
  // action in EditorAction. The type check fails if one is absent.
  onMove: (dir: Direction) => dispatch({ type: `move-${kind}`, index, dir }),
  onRemove: () => dispatch({ type: `remove-${kind}`, index }),
})

export function AppList(props: ListProps) {
  const { apps, tabs } = props.draft
  // Only browsers and terminals get a hint. A browser shows how many tabs carry its name, which
  // are tabs that go when it is removed.
  const hintOf = ({ name, role }: (typeof apps)[number]) => {
    if (role === 'browser') return countOf(tabs.filter(({ browser }) => browser === name).length, 'tab')
    return role === 'terminal' ? 'terminal' : ''
  }
  return (
    <ul className={styles.list} aria-label="Apps">
      {apps.map((app, index) => (
        <li key={`${app.name}:${app.bundle}`}>
          <AppTile iconKey={app.name} fallbackKey={app.bundle} label={app.name} size={20} />
          <span className={styles.name}>{app.name}</span>
          <small>{hintOf(app)}</small>
          <EditorRowControls label={app.name} {...rowOf('app', index, apps.length, props)} />
        </li>
      ))}
    </ul>
  )
}

interface AddFieldProps {
  label: string
  placeholder: string
  locked: boolean
  value: string
  /**
   * Governs only the button. The add functions of the lists check the entry again themselves.
   */
  canAdd: boolean
  onValueChange(value: string): void
  onAdd(): void
}

/** The field below a list, with which an entry is added. */
const AddField = ({ label, locked, canAdd, onAdd, ...field }: AddFieldProps) => (
  <form
    className={styles.add}
    onSubmit={(event) => {
      // Stops the browser's own submit, which would load the page anew.
      event.preventDefault()
      onAdd()
    }}
  >
    <Input className={styles.field} aria-label={label} spellCheck={false} disabled={locked} {...field} />
    <Button small type="submit" disabled={locked || !canAdd}>
      Add
    </Button>
  </form>
)

/**
 * A component of its own because it calls a hook, which may not run inside the loop over the tabs.
 * While the address has no plausible host, the hook gets undefined.
 */
function TabTile({ host, label }: { host: string; label: string }) {
  const favicon = useSiteFavicon(looksLikeHost(host) ? host : undefined)
  return <AppTile iconKey="" favicon={favicon} label={label} size={18} />
}

export function TabList(props: ListProps) {
  const { draft, locked, dispatch } = props
  const [typed, setTyped] = useState('')

  function add(): void {
    const action = { type: 'add-tab', url: typed } as const
    // Tries the action on the draft first. If the very same object comes back, the link is
    // invalid, already there or over the limit, and the typed text stays in the field. This relies
    // on withTab returning its input unchanged when it refuses.
    if (editorReducer(draft, action) === draft) return
    dispatch(action)
    setTyped('')
  }

  return (
    <>
      <ul className={styles.list} aria-label="Tabs">
        {draft.tabs.map(({ url }, index) => {
          // The host follows the typing. An address without one is called by its place, such as
          // 'tab 1' for the first.
          const host = siteHost(normalizeTabUrl(url))
          const label = host || `tab ${index + 1}`
          return (
            // biome-ignore lint/suspicious/noArrayIndexKey: the address changes while it is typed
            <li key={index}>
              <TabTile host={host} label={label} />
              <Input
                className={styles.field}
                aria-label={`Tab ${index + 1} link`}
                spellCheck={false}
                disabled={locked}
                value={url}
                onValueChange={(value) => dispatch({ type: 'set-tab-url', index, url: value })}
              />
              <EditorRowControls label={label} {...rowOf('tab', index, draft.tabs.length, props)} />
            </li>
          )
        })}
      </ul>
      <AddField
        label="New tab link"
        placeholder="Add a link"
        locked={locked}
        value={typed}
        canAdd={normalizeTabUrl(typed) !== ''}
        onValueChange={setTyped}
        onAdd={add}
      />
    </>
  )
}

/**
 * Adds folders in two ways, typed or picked from the known projects. Unlike the tab list, it lets
 * any text that isn't blank be submitted, so that the reason for a refusal can be shown.
 */
export function TerminalList(props: ListProps) {
  const { draft, locked, dispatch } = props
  const { value: projects } = useFetched(window.jarnIsland.getBackgroundProjects, [])
  const [typed, setTyped] = useState('')
  const [problem, setProblem] = useState('')
  // Offers just the projects that could be added now. A project leaves the row once its folder is
  // in the draft, and all of them go when the limit is reached.
  const offered = projects.filter(({ projectPath }) => !newTerminalProblem(projectPath, draft))

  function add(): void {
    const found = newTerminalProblem(typed, draft)
    // Set even when it is empty, which clears an older message. With a problem, the typed folder
    // stays so that it can be corrected.
    setProblem(found)
    if (found) return
    // Sends the folder as typed, since the reducer takes off the last slash. The command is chosen
    // afterwards in the new row.
    dispatch({ type: 'add-terminal', cwd: typed, command: '' })
    setTyped('')
  }

  return (
    <>
      <ul className={styles.list} aria-label="Terminals">
        {draft.terminals.map(({ cwd, command }, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: two terminals may have the same folder
          <li key={index}>
            <span className={styles.folder} title={cwd}>
              <bdi>{cwd}</bdi>
            </span>
            <SettingsSelect
              label={`Command in ${cwd}`}
              value={command}
              options={COMMAND_OPTIONS}
              disabled={locked}
              onChange={(value) => dispatch({ type: 'set-terminal-command', index, command: value })}
            />
            <EditorRowControls label={cwd} {...rowOf('terminal', index, draft.terminals.length, props)} />
          </li>
        ))}
      </ul>
      <AddField
        label="New terminal folder"
        placeholder="Add a folder"
        locked={locked}
        value={typed}
        canAdd={typed.trim() !== ''}
        onValueChange={(value) => {
          setTyped(value)
          // The message was about the former text, so it goes with the first change.
          setProblem('')
        }}
        onAdd={add}
      />
      {offered.length > 0 && (
        <div className={styles.projects}>
          {offered.map(({ projectPath, projectName }) => (
            <Button
              key={projectPath}
              small
              title={projectPath}
              disabled={locked}
              onClick={() => dispatch({ type: 'add-terminal', cwd: projectPath, command: '' })}
            >
              + {projectName}
            </Button>
          ))}
        </div>
      )}
      <p className={text.note} data-tone="danger" role="status">
        {problem}
      </p>
    </>
  )
}
