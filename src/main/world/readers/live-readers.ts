import { join } from 'node:path'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { toolOutput } from '../../../platform/tool-output.ts'
import type { Apps } from '../../desktop/apps/install.ts'
import type { FolderReader } from '../../desktop/folder-reader.ts'
import { claudeProjectFolders } from '../../desktop/terminals/agent-files/claude/project-folders.ts'
import type { RunGh } from '../../desktop/toolchain/github/run-gh.ts'
import { isDir, modifiedAt, readText } from '../../storage/read-files.ts'
import type { BrowserHistory } from '../history/browser-history.ts'
import { historyReader } from '../history/reader.ts'
import { type Connection, servicesReader, signinReader } from './accounts.ts'
import type { AppDirs } from './app-folders.ts'
import { defaultBrowserReader, editorReader } from './apps.ts'
import { type GhApi, ghLoginReader, ghOrgsReader } from './github/accounts.ts'
import { ghAppsReader } from './github/apps.ts'
import { linearReader, type ServiceRead } from './linear.ts'
import { projectDescriptor } from './projects/description.ts'
import { gitInfo } from './projects/git-info.ts'
import { registryReader } from './projects/registry.ts'
import { reposReader } from './projects/repos.ts'
import type { WorldReader } from './reader.ts'
import { shortcutsReader } from './shortcuts.ts'
import { slackReader, slackSelfName } from './slack/reader.ts'
import { readSlackSelf } from './slack/self-names.ts'

const FULL_NAME_TIMEOUT_MS = 2000
const GH_TIMEOUT_MS = 30_000
const SLACK_STATE = 'Slack/storage/root-state.json'

export interface ReaderSources {
  apps: Pick<Apps, 'installedAppsCached' | 'runningAppsDetailed' | 'desktopInventory'>
  connectors: {
    connections(): Promise<readonly Connection[]>
    catalogName(service: string): string | undefined
    serviceRead: ServiceRead
  }
}

interface LiveReaderDeps extends ReaderSources {
  os: OperatingSystem
  dirs: AppDirs
  /** The folder of the Slack self-name file. */
  dir: string
  history: BrowserHistory
  runGh: RunGh
  profile(): Promise<{ id: string; email?: string } | null>
  defaultBrowser(): string
  isBlocked(path: string): boolean
  folders: FolderReader
  readRegistry(): Promise<string | null>
  /** The project folders of the coding sessions that are running now. */
  sessionFolders(): string[]
}

/** Every reader, connected to the real sources. */
export function liveReaders(deps: LiveReaderDeps): WorldReader[] {
  const { os, dirs, apps, connectors, isBlocked } = deps
  const isOpen = deps.folders.mayRead
  const home = os.homeFolder
  const readUnblocked = async (path: string, limit?: number) =>
    isBlocked(path) ? null : readText(path, limit)

  const ghFolder = os.name === 'win32' ? join(dirs.roaming, 'GitHub CLI') : join(home, '.config', 'gh')
  // Without its folder the tool has no sign-in, and looking for the tool would start a login shell.
  const ghApi: GhApi = async (path, filter, signal) => {
    if (!(await isDir(ghFolder))) return null
    const { out, failure } = await deps.runGh(['api', path, '--jq', filter], {
      signal,
      timeoutMs: GH_TIMEOUT_MS,
    })
    return failure ? null : out
  }

  const slack = {
    // The App Store's edition keeps its data where macOS asks the user before another application may look.
    readState: () => readUnblocked(join(dirs.roaming, SLACK_STATE)),
    selfNames: () => readSlackSelf(deps.dir),
    async windowTitles() {
      const windows = (await apps.desktopInventory())?.windows ?? []
      return windows
        .filter(({ app }) => app.toLowerCase() === 'slack')
        .sort((a, b) => a.z - b.z)
        .map(({ title }) => title)
    },
  }
  const macFullName = async () =>
    os.name === 'darwin' ? toolOutput(os, '/usr/bin/id', ['-F'], { timeoutMs: FULL_NAME_TIMEOUT_MS }) : ''
  const projects = {
    os,
    isBlocked,
    describe: async (folder: string) => ((await isOpen(folder)) ? projectDescriptor(folder) : {}),
  }

  return [
    signinReader(deps.profile, [macFullName, () => slackSelfName(slack)]),
    defaultBrowserReader(deps.defaultBrowser),
    editorReader({
      // An empty list means that the scan failed.
      installed: () => apps.installedAppsCached().then((names) => (names.length > 0 ? names : null)),
      running: async () => (await apps.runningAppsDetailed()).map(({ name }) => name),
      stateMtime: (state) => modifiedAt(join(dirs.roaming, state)),
    }),
    slackReader(slack),
    ghLoginReader(() => readUnblocked(join(ghFolder, 'hosts.yml'), 64_000)),
    ghOrgsReader(ghApi),
    servicesReader({ connections: connectors.connections, nameOf: connectors.catalogName }),
    reposReader({
      ...projects,
      git: async (folder) => ((await isOpen(folder)) ? gitInfo(folder) : {}),
      folders: async () => [
        ...(await claudeProjectFolders(home)),
        ...deps.sessionFolders().map((path) => ({ path, at: Date.now() })),
      ],
    }),
    registryReader(deps.readRegistry, projects),
    historyReader(deps.history.rowsOfAll),
    ghAppsReader(ghApi),
    linearReader(connectors.serviceRead),
    shortcutsReader(os, deps.folders),
  ]
}
