import { MINUTE_MS, type WorldReader } from './reader.ts'

const codeState = (folder: string) => `${folder}/User/globalStorage/state.vscdb`

/** `state` is a file in the application data folder that the editor writes while it is used. */
const EDITORS: { app: string; state?: string }[] = [
  { app: 'Cursor', state: codeState('Cursor') },
  { app: 'Visual Studio Code', state: codeState('Code') },
  { app: 'Windsurf', state: codeState('Windsurf') },
  { app: 'VSCodium', state: codeState('VSCodium') },
  { app: 'Zed', state: 'Zed/db/0-stable/db.sqlite' },
  { app: 'Sublime Text', state: 'Sublime Text/Local/Session.sublime_session' },
  ...['WebStorm', 'IntelliJ IDEA', 'PyCharm', 'Nova', 'BBEdit', 'Xcode'].map((app) => ({ app })),
]

interface EditorDeps {
  installed(): Promise<readonly string[] | null>
  running(): Promise<readonly string[] | null>
  stateMtime(state: string): Promise<number>
}

/** The installed code editors. The default is one that is running, else the one used last. */
export const editorReader = (deps: EditorDeps): WorldReader => ({
  source: 'apps',
  ttlMs: 5 * MINUTE_MS,
  async read() {
    const [installed, running] = await Promise.all([deps.installed(), deps.running().catch(() => null)])
    if (!installed) return null
    const editors = await Promise.all(
      EDITORS.filter(({ app }) => installed.includes(app)).map(async ({ app, state }) => ({
        app,
        running: running?.includes(app) ? 1 : 0,
        usedAt: state ? await deps.stateMtime(state).catch(() => 0) : 0,
      })),
    )
    const [first] = editors.toSorted((a, b) => b.running - a.running || b.usedAt - a.usedAt)
    if (!first) return []
    return [
      ...editors.map(({ app }) => ({
        id: `app:${app.replace(/\s+/g, '_')}`,
        kind: 'app',
        attrs: { name: app, role: 'editor' },
      })),
      { id: 'default:editor', kind: 'default', attrs: { app: first.app } },
    ]
  },
})

export const defaultBrowserReader = (defaultBrowser: () => string): WorldReader => ({
  source: 'default-browser',
  ttlMs: 5 * MINUTE_MS,
  async read() {
    const app = defaultBrowser()
    return app ? [{ id: 'default:browser', kind: 'default', attrs: { app } }] : null
  },
})
