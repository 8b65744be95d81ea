import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { connect } from 'node:net'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { connectPeer, type Peer } from '../src/platform/chromium/peer.ts'
import type { PersonCalls } from '../src/platform/chromium/protocol.ts'
import type { BeyondMac } from './mac/helper/beyond.ts'

/** A simulated person at the practice Mac. */
export type Person = Peer<PersonCalls>

const START_TIMEOUT_MS = 180_000
const POLL_MS = 50

/** For the practice world and its Jarn. With Node's defaults, which suit small programs, they collect garbage far more often. */
export const NODE_FLAGS = ['--min-semi-space-size=8', '--initial-old-space-size=200']

/**
 * For the same two processes: large memory pages. They start faster, and so does each process that they start, since
 * Linux copies their memory map for it.
 */
export const MEMORY_SETTINGS = { GLIBC_TUNABLES: 'glibc.malloc.hugetlb=1' }

/** Connects to the practice Mac that runs in the folder. Returns undefined when none does. */
export async function sitDown(folder: string): Promise<Person | undefined> {
  const socket = connect(join(folder, 'practice.sock'))
  try {
    await once(socket, 'connect')
  } catch {
    return undefined
  }
  return connectPeer<object, PersonCalls>(socket, {})
}

export interface PracticeOptions {
  folder: string
  /** The command that starts Jarn. */
  jarn: string
  /** For the first Jarn. */
  jarnArguments?: string[]
  headless?: boolean
  /** Draws fewer frames, so that several worlds can run at once. */
  savePower?: boolean
  /** The user prefers reduced motion. */
  reduceMotion?: boolean
  /** Grants the permissions and signs a practice account in. */
  ready?: boolean
  /** Jarn meets a new user, whom it leads through the setup. */
  firstRun?: boolean
  /** Starts the practice voice service, so that Jarn speaks. */
  voice?: boolean
  /** What the practice Mac's native helper can do beyond that of a real Mac; nothing by default. */
  beyond?: readonly BeyondMac[] | undefined
  /** The practice Mac is set to German. */
  german?: boolean | undefined
  /** 0 takes a free one. */
  servicePort?: number
  /** Jarn is launched only after the world's process was sent a message: it is still being built. */
  waitForBuild?: boolean
}

interface SpawnOptions extends PracticeOptions {
  environment?: NodeJS.ProcessEnv
  /** An open file for what the world and Jarn print; otherwise it goes where this process prints. */
  output?: number
}

function commandLine(options: PracticeOptions): string[] {
  const { folder, jarn, jarnArguments = [], servicePort } = options
  const args = [join(import.meta.dirname, 'start.ts'), '--folder', folder, '--jarn', jarn]
  if (options.headless) args.push('--headless')
  if (options.savePower) args.push('--save-power')
  if (options.reduceMotion) args.push('--reduce-motion')
  if (options.ready) args.push('--ready')
  if (options.firstRun) args.push('--first-run')
  if (options.voice) args.push('--voice')
  if (options.german) args.push('--german')
  if (options.beyond?.length) args.push('--beyond', options.beyond.join())
  if (options.waitForBuild) args.push('--wait-for-build')
  if (servicePort !== undefined) args.push('--service-port', String(servicePort))
  return [...args, '--', ...jarnArguments]
}

/** Starts a practice world in its own process. It ends on `shutDown`, on a signal, and with this process. */
export function startPractice(options: SpawnOptions): ChildProcess {
  const { environment, output = 'inherit' } = options
  return spawn(process.execPath, [...NODE_FLAGS, ...commandLine(options)], {
    stdio: ['ignore', output, output, 'ipc'],
    env: { ...process.env, ...MEMORY_SETTINGS, ...environment },
  })
}

/** Waits until a page of Jarn's shows something. */
export async function untilPainted(person: Person, page: string): Promise<void> {
  const shown = 'document.querySelector("#root")?.childElementCount > 0'
  const deadline = Date.now() + START_TIMEOUT_MS
  while (!(await person.call('runInPage', { page, script: shown }).catch(() => false))) {
    if (Date.now() > deadline) throw new Error(`Jarn's page ${page} shows nothing.`)
    await sleep(POLL_MS)
  }
}

/** Connects as soon as the newly started world accepts connections. */
export async function sitDownWhenReady(folder: string, world: ChildProcess): Promise<Person> {
  const deadline = Date.now() + START_TIMEOUT_MS
  while (world.exitCode === null && Date.now() < deadline) {
    const person = await sitDown(folder)
    if (person) return person
    await sleep(POLL_MS)
  }
  world.kill()
  throw new Error('The practice Mac did not start.')
}
