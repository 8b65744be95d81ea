import type {
  SavedWindow,
  SavedWorkspace,
  WorkspaceGeometryReport,
} from '../../../shared/workspaces/workspaces.ts'
import type { CommandHost, HeldQuestion, WorkspacesBridge } from './command-host.ts'

export const testWindow: SavedWindow = { x: 0, y: 0, w: 500, h: 400, display: 1 }

export const testWorkspace = (name: string, more: Partial<SavedWorkspace> = {}): SavedWorkspace => ({
  id: name.toLowerCase(),
  name,
  createdAt: 1,
  updatedAt: 1,
  apps: [],
  tabs: [],
  terminals: [],
  geometryCaptured: true,
  displays: [],
  ...more,
})

export const testReport = (more: Partial<WorkspaceGeometryReport> = {}): WorkspaceGeometryReport => ({
  available: true,
  wanted: 2,
  applied: 2,
  missing: [],
  otherSpace: [],
  imprecise: [],
  displaysMissing: [],
  displaysMissingWindows: 0,
  adapted: 0,
  leftFullscreen: [],
  windowless: [],
  ...more,
})

/** A host that records its steps and lines. The steps succeed unless a test changes them. */
export function hostForTests(more: Partial<CommandHost> = {}) {
  const steps: string[] = []
  const told: string[] = []
  const questions: HeldQuestion[] = []
  const step = (what: string) => {
    steps.push(what)
    return Promise.resolve({ ok: true })
  }
  const host: CommandHost = {
    platform: 'darwin',
    stale: () => false,
    islandShow() {},
    narrate() {},
    voice: (line) => told.push(line),
    finish: (message) => told.push(message),
    askQuestion: (question) => questions.push(question),
    openApp: (name) => step(`app ${name}`),
    openUrl: (url, app, { newWindow }) => step(`${newWindow ? 'window' : 'tab'} ${url} in ${app}`),
    inputType: (text) => step(`type ${text}`),
    inputKey: (chord) => step(chord),
    frontmostApp: async () => 'Terminal',
    ...more,
  }
  return { host, steps, told, questions }
}

/** A fake main process that stores workspaces and finds every folder. */
export function bridgeForTests(saved: SavedWorkspace[], more: WorkspacesBridge = {}): WorkspacesBridge {
  return {
    workspacesList: async () => [...saved],
    async workspacesDelete(id) {
      saved.splice(
        saved.findIndex((workspace) => workspace.id === id),
        1,
      )
      return { ok: true }
    },
    workspacesFolders: async (id) =>
      saved.find((workspace) => workspace.id === id)?.terminals.map(({ cwd }) => cwd) ?? [],
    workspacesVisibleWindows: async (apps) => Object.fromEntries(apps.map((app) => [app, 0])),
    ...more,
  }
}
