import type { Platform } from '../../../platform/platform.ts'
import { createChromiumLauncher } from '../../browsers/own-browser/launch-chromium.ts'
import { createRunGh } from '../../desktop/toolchain/github/run-gh.ts'
import type { Toolchain } from '../../desktop/toolchain/toolchain.ts'
import { guardedFetch } from '../../network/guarded-fetch.ts'
import { snapshotBefore } from '../doctor/safety-points.ts'
import type { Projects } from '../install.ts'
import { createBuilds } from './evidence/build.ts'
import { collectDebugEvidence, type DebugSubject, type Symptom } from './evidence/evidence.ts'
import { createRenderPage } from './evidence/render-page.ts'
import { createRunCommand } from './evidence/run-command.ts'
import { createImportFixes } from './import-fixes/import-fixes.ts'

/** The library's own build is there once a background task has used a browser. */
const CHANNELS = ['chromium', 'chrome', 'msedge']

interface DebuggingDeps {
  platform: Pick<Platform, 'os' | 'network'>
  /** The folder of the files as they were before a repair. */
  snapshots: string
  toolchain: Toolchain
  projects: Pick<Projects, 'git' | 'doctor'>
  /** What is known of the project in a folder. */
  subjectOf(folder: string): Promise<DebugSubject>
}

export type Debugging = ReturnType<typeof createDebugging>

/** Finds out why a project is broken, and repairs imports of missing files. */
export function createDebugging({ platform, snapshots, toolchain, projects, subjectOf }: DebuggingDeps) {
  const { os, network } = platform
  const { git, doctor } = projects
  const run = createRunCommand({ os, toolchain })
  const builds = createBuilds(run)
  const launchers = CHANNELS.map((channel) =>
    createChromiumLauncher({
      settings: process.env,
      environment: toolchain.backgroundEnvironment,
      channel,
      install: async () => {
        throw new Error('A look at a page downloads no browser.')
      },
    }),
  )
  const deps = {
    run,
    runGh: createRunGh({ os, toolchain, env: process.env }),
    builds,
    fetchPublic: guardedFetch(network, { allowHttp: true }),
    renderPage: createRenderPage(launchers),
    readChanges: (folder: string) => git.readChanges(folder, ''),
  }

  return {
    hasBuild: builds.hasBuild,
    /** `onProgress` is called while a build prints. */
    explain: async (folder: string, symptom: Symptom, onProgress?: () => void) =>
      collectDebugEvidence(symptom, await subjectOf(folder), deps, onProgress),
    /** For a project without a folder on this computer. */
    explainHosted: (subject: DebugSubject, symptom: Symptom) => collectDebugEvidence(symptom, subject, deps),
    importFixes: createImportFixes({
      store: snapshots,
      runBuild: builds.runBuild,
      snapshotBefore: async (root) => (await snapshotBefore(doctor.git, root))?.ref,
    }),
  }
}
