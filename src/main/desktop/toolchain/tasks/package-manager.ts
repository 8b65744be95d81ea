/*
 * Reads a project's package.json and lockfiles to decide which package manager it uses, and
 * classifies command lines by whether they install and how long they may run. The declared manager
 * wins over the nearest lockfile, and npm is the last resort; the resulting plan carries argument
 * lists without the manager's own name. The command checks work on the text of a command alone and
 * touch no files.
 */
import { existsSync } from 'node:fs'
import { basename, dirname, join, relative } from 'node:path'
import { asObject, type JsonObject, parseJson, textOr } from '../../../../shared/util/json.ts'
import { readRegularFileSync } from '../read-regular-file.ts'

const MANAGERS = ['npm', 'pnpm', 'yarn', 'bun'] as const
type Manager = (typeof MANAGERS)[number]

/**
 * Order matters where one folder holds several lockfiles: the first match wins, so pnpm-lock.yaml
 * beside package-lock.json means pnpm.
 */
const LOCKS: readonly [file: string, manager: Manager][] = [
  ['pnpm-lock.yaml', 'pnpm'],
  ['yarn.lock', 'yarn'],
  ['bun.lockb', 'bun'],
  ['bun.lock', 'bun'],
  ['package-lock.json', 'npm'],
  ['npm-shrinkwrap.json', 'npm'],
]
const TEST_ARGUMENTS = {
  npm: ['run', 'test', '--'],
  pnpm: ['test', '--'],
  yarn: ['run', 'test'],
  bun: ['run', 'test'],
}
/**
 * Options that take the next argument as their value. Without this list, "npm --prefix install run
 * build" would be taken for an install.
 */
const VALUE_OPTION = /^(?:--(?:prefix|dir|cwd|filter|workspace|registry|loglevel)|-[CFw])$/
const SHARED_VERB = /^(?:i|install|add|update|up|remove|rm|uninstall|prune|rebuild|dedupe)$/
const SLOW_TOOL = /^(?:npm|pnpm|yarn|bun|npx|bunx|xcodebuild|swift|cargo|go|make|gradlew?|pod)$/
const BUILD_TIMEOUT_MS = 20 * 60_000
const COMMAND_TIMEOUT_MS = 2 * 60_000

export interface PackageManagerPlan {
  manager: Manager
  /** Why it is this manager. */
  source: string
  /** Neither package.json nor a lockfile says which one it is. */
  isGuess: boolean
  install: string[]
  run(script: string): string[]
  test(file: string): string[]
}

/** Empty for a file that is missing, malformed or not a regular file. */
export const readProjectJson = (root: string, name: string): JsonObject =>
  asObject(parseJson(readRegularFileSync(join(root, name)) ?? '')) ?? {}

/**
 * Walks up from root and returns the first lock entry found, or undefined. With root /r/b/c and
 * stop /r it looks in c, b and r, then ends because the parent of r is ".." relative to stop. When
 * stop is left out it equals root, so one folder is searched.
 */
function nearestLock(root: string, stop = root) {
  for (let folder = root; ; folder = dirname(folder)) {
    const lock = LOCKS.find(([file]) => existsSync(join(folder, file)))
    if (lock || folder === dirname(folder) || /^\.\.(?:[\\/]|$)/.test(relative(stop, dirname(folder))))
      return lock
  }
}

/** Whether a file of this name holds the exact versions of a project's packages. */
export const isLockfile = (name: string): boolean => LOCKS.some(([file]) => file === name)

/**
 * Looks in this one folder and not in its parents, unlike detectPackageManager with a stop.
 */
export const hasLockfile = (folder: string): boolean => LOCKS.some(([file]) => existsSync(join(folder, file)))

/** Looks for lockfiles from `root` upward, as far as `stop`. */
export function detectPackageManager(root: string, stop?: string): PackageManagerPlan {
  // "pnpm@9" gives "pnpm". A name outside MANAGERS is ignored, and the lockfile decides instead.
  const named = textOr(readProjectJson(root, 'package.json').packageManager, '').split('@')[0]
  const declared = MANAGERS.find((each) => each === named)
  const [lockfile, lockManager] = nearestLock(root, stop) ?? []
  // The install arguments below also look at lockManager: "npm ci" refuses to run without a
  // lockfile of npm's own, so any other case gets a plain install.
  const manager = declared ?? lockManager ?? 'npm'
  const frozen = manager === 'pnpm' && lockfile ? ['--frozen-lockfile'] : []
  return {
    manager,
    isGuess: !declared && !lockfile,
    source: declared ? 'packageManager in package.json' : (lockfile ?? 'no lockfile, npm by default'),
    install: manager === 'npm' && lockManager === 'npm' ? ['ci'] : ['install', ...frozen],
    run: (script) => ['run', script],
    test: (file) => [...TEST_ARGUMENTS[manager], file],
  }
}

/** Whether the command installs, updates or removes dependencies. */
export function isInstallCommand(command: string, args: readonly string[]): boolean {
  const name = basename(command)
  // Unwraps a manager started through corepack or npx: "npx pnpm@9 add left-pad" is judged as
  // "pnpm add left-pad". "npx expo install" does not match here and is handled by the last line.
  const started = /^(?:corepack|npx)$/.test(name) && /^(npm|pnpm|yarn|bun)(?:@|$)/.exec(args[0] ?? '')?.[1]
  if (started) return isInstallCommand(started, args.slice(1))
  // The verb is the first argument that is neither an option nor the value of one. If there is
  // none, the index is -1 and the verb is empty, which matches no installing verb.
  const at = args.findIndex((arg, index) => !arg.startsWith('-') && !VALUE_OPTION.test(args[index - 1] ?? ''))
  const verb = args[at] ?? ''
  if (name === 'npm') return SHARED_VERB.test(verb) || verb === 'ci' || verb === 'un'
  // Yarn without arguments installs, so the missing verb must not count as harmless here.
  if (name === 'yarn' && args.length === 0) return true
  if (/^(?:pnpm|yarn|bun)$/.test(name))
    return SHARED_VERB.test(verb) || verb === 'upgrade' || verb === 'import'
  return /^(?:npx|bunx) (?:expo|@expo\/cli) (?:install|prebuild)$/.test(`${name} ${verb} ${args[at + 1]}`)
}

/**
 * A version query must be the whole argument list to get the short limit: "cargo --version" gets 2
 * minutes, "./gradlew assemble" 20.
 */
export const commandTimeoutMs = (command: string, args: readonly string[]): number =>
  SLOW_TOOL.test(basename(command)) && !/^(?:--version|-v)$/.test(args.join(' '))
    ? BUILD_TIMEOUT_MS
    : COMMAND_TIMEOUT_MS
