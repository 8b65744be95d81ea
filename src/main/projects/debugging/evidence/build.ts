import { existsSync } from 'node:fs'
import { isAbsolute, join, relative } from 'node:path'
import { redactSecretShapes } from '../../../../shared/redaction/scrub/shapes.ts'
import { asObject } from '../../../../shared/util/json.ts'
import { detectPackageManager, readProjectJson } from '../../../desktop/toolchain/tasks/package-manager.ts'
import type { BuildError } from '../build-errors/build-error.ts'
import { parseFirstBuildError } from '../build-errors/parse-build-error.ts'
import { errorInOldLogs, OUTPUT_MAX_CHARS } from './old-logs.ts'
import type { RunCommand } from './run-command.ts'

const TIMEOUT_MS = 4 * 60_000

export interface BuildEvidence {
  /** Absent when nothing was run. */
  ok?: boolean
  /** Such as "npm run build". */
  command?: string
  firstError?: BuildError
  /** The old log that the error comes from. */
  logFile?: string
  note?: string
}

export interface BuildRun {
  command: string
  ok: boolean
  out: string
}

const hasEntries = (value: unknown): boolean => Object.keys(asObject(value) ?? {}).length > 0

/** An error whose file is named relative to the project, where it lies in it. */
function inProject(folder: string, error: BuildError | null): BuildError | null {
  const file = error?.file && isAbsolute(error.file) ? relative(folder, error.file) : error?.file
  return error && file ? { ...error, file, message: error.message.replaceAll(error.file!, file) } : error
}

/** The script of package.json that builds the project, or at least checks its types. */
function buildScriptOf(folder: string): string | undefined {
  const scripts = asObject(readProjectJson(folder, 'package.json').scripts)
  return ['build', 'typecheck'].find((name) => typeof scripts?.[name] === 'string')
}

/** Runs the projects' builds. Two requests for one folder share a build. */
export function createBuilds(run: RunCommand) {
  const running = new Map<string, Promise<BuildRun | null>>()
  const listeners = new Map<string, Set<() => void>>()

  async function start(folder: string, signal?: AbortSignal): Promise<BuildRun | null> {
    const script = buildScriptOf(folder)
    if (!script) return null
    const { manager } = detectPackageManager(folder)
    const { ok, out } = await run(manager, ['run', script], {
      cwd: folder,
      timeoutMs: TIMEOUT_MS,
      signal,
      // Some tools take warnings for errors on a build server.
      environment: { CI: 'false' },
      onOutput() {
        for (const listener of listeners.get(folder) ?? []) listener()
      },
    })
    signal?.throwIfAborted()
    const output = redactSecretShapes(out.slice(0, OUTPUT_MAX_CHARS))
    return { command: `${manager} run ${script}`, ok, out: output }
  }

  /** Null when the project defines neither a build nor a type check. */
  function sharedBuild(folder: string, signal?: AbortSignal): Promise<BuildRun | null> {
    const build = running.get(folder) ?? start(folder, signal).finally(() => running.delete(folder))
    running.set(folder, build)
    return build
  }

  /**
   * Builds the files as they are now: a build that runs already may have read older ones. Rejects when the signal has
   * ended the build.
   */
  async function runBuild(folder: string, signal?: AbortSignal): Promise<BuildRun | null> {
    await running.get(folder)?.catch(() => {})
    return sharedBuild(folder, signal)
  }

  /** `onOutput` is called whenever the build prints something, so that the caller sees that it still runs. */
  async function collect(folder: string, onOutput = () => {}): Promise<BuildEvidence> {
    const old = await errorInOldLogs(folder)
    const { dependencies, devDependencies } = readProjectJson(folder, 'package.json')
    const needsPackages = hasEntries(dependencies) || hasEntries(devDependencies)
    if (needsPackages && !existsSync(join(folder, 'node_modules')))
      return {
        ok: false,
        note: `Dependencies are not installed. Run ${detectPackageManager(folder).manager} install first, then the build.`,
        firstError: {
          kind: 'missing-module',
          message: 'node_modules is missing (dependencies were never installed)',
        },
      }
    const waiting = listeners.get(folder) ?? new Set()
    listeners.set(folder, waiting.add(onOutput))
    const build = await sharedBuild(folder).finally(() => {
      waiting.delete(onOutput)
      if (waiting.size === 0) listeners.delete(folder)
    })
    if (!build) {
      const earlier = old
        ? ` ${old.file} shows an earlier error, but I could not run a build to confirm it: ${old.error.message}.`
        : ''
      return { note: `No build or typecheck script is defined for this project.${earlier}` }
    }
    const { command, ok, out } = build
    if (ok)
      return {
        ok,
        command,
        ...(old && {
          note: `The build passes now, but ${old.file} still shows an earlier error: ${old.error.message}.`,
        }),
      }
    const firstError = inProject(folder, parseFirstBuildError(out))
    if (firstError) return { ok, command, firstError }
    return old
      ? { ok, command, firstError: old.error, logFile: old.file }
      : { ok, command, note: 'The build failed, but I could not pinpoint a first error line.' }
  }

  return { runBuild, collect, hasBuild: (folder: string) => buildScriptOf(folder) !== undefined }
}

export type Builds = ReturnType<typeof createBuilds>
