/*
 * Chooses the collectors that suit a symptom, runs them side by side and returns their findings
 * under their names. The choice depends on the symptom and on whether the project has a folder. A
 * collector whose input is absent is left out, so a result may mix findings, errors and absent
 * keys.
 */
import type { GitSince } from '../../../../shared/ipc/project-git.ts'
import type { SYMPTOMS } from '../../../../shared/loop/plan/tools/projects.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'
import type { RunGh } from '../../../desktop/toolchain/github/run-gh.ts'
import type { BuildEvidence, Builds } from './build.ts'
import { collectDeploy, type DeployEvidence } from './deploy.ts'
import { collectEnv, type EnvEvidence } from './env-files.ts'
import type { RunCommand } from './run-command.ts'
import { collectSite, type SiteDeps, type SiteEvidence } from './site.ts'

export type Symptom = (typeof SYMPTOMS)[number]

/** The project that is broken. */
export interface DebugSubject {
  /**
   * Without it the hosted plans apply, and only the site and the deployment can be looked at.
   */
  folder?: string
  /** Where it is deployed, such as "vercel". */
  host?: string
  liveUrl?: string
  repoUrl?: string
  /** Its name at the host. */
  name?: string
}

const ERROR_CHARS = 160
/**
 * The type parameter hides the built-in Record within this line.
 */
type Collected<Record> = Record | { error: string }

export interface DebugEvidence {
  site?: Collected<SiteEvidence>
  build?: Collected<BuildEvidence>
  deploy?: Collected<DeployEvidence>
  env?: Collected<EnvEvidence>
  whatChanged?: Collected<GitSince>
}
type Collector = keyof DebugEvidence

/**
 * The order in a plan sets the order of the keys in the result, not that of the work, as all
 * collectors start together.
 */
const PLANS: Record<Symptom, readonly Collector[]> = {
  'white-screen': ['site', 'build', 'env', 'whatChanged'],
  'build-fail': ['build', 'env', 'whatChanged'],
  'deploy-fail': ['deploy', 'whatChanged'],
  'localhost-down': ['build', 'whatChanged'],
  regression: ['whatChanged', 'build'],
  migration: ['env', 'build', 'whatChanged'],
  other: ['site', 'whatChanged', 'build'],
}
/**
 * For a subject without a folder; a symptom that is not listed gets deploy alone.
 */
const HOSTED_PLANS: Partial<Record<Symptom, readonly Collector[]>> = {
  'white-screen': ['site', 'deploy'],
  'localhost-down': ['site'],
  other: ['site', 'deploy'],
}

export interface EvidenceDeps extends SiteDeps {
  run: RunCommand
  runGh: RunGh
  builds: Builds
  readChanges(folder: string): Promise<GitSince>
}

/** Gathers what explains the symptom. A collector that fails leaves its error, and the others go on. */
export async function collectDebugEvidence(
  symptom: Symptom,
  subject: DebugSubject,
  deps: EvidenceDeps,
  onProgress?: () => void,
): Promise<DebugEvidence> {
  const { folder, liveUrl } = subject
  const plan = folder ? PLANS[symptom] : (HOSTED_PLANS[symptom] ?? ['deploy'])
  // A plan may name a collector that is undefined here, such as site for a white screen without a
  // liveUrl. It then yields no record and is filtered out at the end.
  const collectors: Record<Collector, (() => Promise<unknown>) | undefined> = {
    site: liveUrl ? () => collectSite(liveUrl, deps) : undefined,
    build: folder ? () => deps.builds.collect(folder, onProgress) : undefined,
    deploy: () => collectDeploy(subject, deps),
    env: folder ? () => collectEnv(folder) : undefined,
    whatChanged: folder ? () => deps.readChanges(folder) : undefined,
  }
  const collected = await Promise.all(
    plan.map(async (name) => {
      // Caught here, a rejection becomes a record of its own; left to Promise.all it would discard
      // what the others found.
      const record = await collectors[name]?.().catch((error) => ({
        error: messageOf(error).slice(0, ERROR_CHARS),
      }))
      return [name, record] as const
    }),
  )
  return Object.fromEntries(collected.filter(([, record]) => record !== undefined))
}
