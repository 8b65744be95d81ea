/*
 * Lets pages start background tasks and find the window of the running ask. A start first
 * validates the chosen skills and, for tasks that are not run by a command-line agent, checks that
 * each is unchanged and can run now. It then adds the attached files and binds the window to the
 * application that was observed. The attached files are cleared only after the task has started,
 * so a failure at an earlier step keeps them for the next try. The facts for the skill check come
 * from a reader that is built separately.
 */
import { z } from 'zod'
import type { MessageEndpoint } from '../../platform/messages.ts'
import type { Power } from '../../platform/power.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import type { PermissionState } from '../../shared/ipc/permissions.ts'
import type {
  BackgroundTaskStartInput,
  HandoffOffer,
  PageStartInput,
  StartedTask,
} from '../../shared/tasks/start-input.ts'
import { isCommandLineAgent } from '../../shared/tasks/states.ts'
import type { SupabaseAuth } from '../account/auth-client.ts'
import { registerDomainOp } from '../ipc/domain-channels.ts'
import { TASK_PAGES } from '../ipc/own-pages.ts'
import { goalWithFiles } from './inputs/goal-with-files.ts'
import { PageStart } from './page-start-input.ts'

type PageWindow = NonNullable<PageStartInput['window']>

/** The runtime facts that skills depend on. */
interface SkillRuntimeFacts {
  authenticated: boolean
  online: boolean
  /**
   * False while the computer is locked.
   */
  desktopAvailable: boolean
  /**
   * `missing` marks a service that needs a new sign-in. A service without an entry is not
   * connected, or the connections could not be read.
   */
  connections: Record<string, 'connected' | 'missing'>
  /**
   * Names only what is granted; a denied permission is simply absent.
   */
  permissions: string[]
  desktopControlAvailable: boolean
  foregroundBrowserAvailable: boolean
}

interface SkillRuntimeDeps {
  auth: Pick<SupabaseAuth, 'getCurrentSession'>
  power: Pick<Power, 'isLocked'>
  readConnections(): Promise<{ service: string; needsReauth?: boolean }[]>
  getPermissionState(): PermissionState
  online(): boolean
  /** The native helper's program, or null. */
  axBinaryPath(): string | null
  /** Whether some application opens secure web addresses. */
  browserAvailable(): boolean
}

/** Returns a reader of the skill runtime facts. */
export function createSkillRuntimeReader(deps: SkillRuntimeDeps) {
  return async function readSkillRuntime(): Promise<SkillRuntimeFacts> {
    // The two reads run together, and each handles its own failure: an unreadable session counts
    // as signed out, and unreadable connections as none. Without these handlers one failure would
    // reject the whole reading.
    const [session, connections] = await Promise.all([
      deps.auth.getCurrentSession().catch(() => null),
      deps.readConnections().catch(() => []),
    ])
    const granted = Object.entries(deps.getPermissionState()).filter(([, value]) => value === 'granted')
    return {
      authenticated: session !== null,
      online: deps.online(),
      desktopAvailable: !deps.power.isLocked(),
      connections: Object.fromEntries(
        connections.map(({ service, needsReauth }) => [service, needsReauth ? 'missing' : 'connected']),
      ),
      permissions: granted.map(([name]) => name),
      desktopControlAvailable: deps.axBinaryPath() !== null,
      foregroundBrowserAvailable: deps.browserAvailable(),
    }
  }
}

export interface SkillSelection {
  skills: { id: string; version: string }[]
}

/**
 * `Runtime` is passed from `inspectSkillRuntime` to `skillAvailability` unread, and of a skill
 * only `version` is used here.
 */
export interface TaskStartDeps<Skill extends { version: string }, Runtime> {
  messages: MessageEndpoint
  readSkillRuntime(): Promise<SkillRuntimeFacts>
  inspectSkillRuntime(facts: SkillRuntimeFacts): Promise<Runtime>
  /** Throws when the selection is malformed. */
  validatedSkillSelection(value: unknown): SkillSelection | undefined
  skillById(id: string): Skill | undefined
  /**
   * Only the status `available-now` lets a task start. With any other, `nextStep` becomes the
   * error that the page gets.
   */
  skillAvailability(
    skill: Skill,
    runtime: Runtime,
    place: 'isolated-background',
  ): { status: string; nextStep: string }
  /** Returns the application that owned the observed window, and whether the observation is still current. */
  observedOwner(observationId: string): { token: string; owner: { pid: number; windowId?: number } } | null
  /** Finds the window in which the running ask works. `began` is the application in which it began. */
  handoffWindow(began: string): Promise<HandoffOffer>
  startTask(input: BackgroundTaskStartInput): Promise<StartedTask>
  /** The files that the user has attached in the island for their next ask. */
  attached: { paths(): string[]; clear(): void }
}

/** Starts background tasks for pages. */
export function registerTaskStart<Skill extends { version: string }, Runtime>(
  deps: TaskStartDeps<Skill, Runtime>,
): void {
  // Reads the facts once for all skills and throws at the first skill that fails, so later ones
  // are not looked at.
  async function checkSkills({ skills }: SkillSelection): Promise<void> {
    const runtime = await deps.inspectSkillRuntime(await deps.readSkillRuntime())
    for (const { id, version } of skills) {
      const skill = deps.skillById(id)
      // An unknown skill gives undefined, which differs from any version, so a removed skill is
      // refused in the same way as a changed one.
      if (skill?.version !== version) {
        throw new Error('This procedure changed. Start the task again to use the current version.')
      }
      const { status, nextStep } = deps.skillAvailability(skill, runtime, 'isolated-background')
      if (status !== 'available-now') throw new Error(nextStep)
    }
  }

  // Passes on the owner only while the observation is current. With a stale or unknown one the
  // task still starts, but knows just the application and `front`; an old process or window id
  // could by then belong to something else.
  function windowOf({ app, front, observationId }: PageWindow): BackgroundTaskStartInput['window'] {
    const seen = observationId ? deps.observedOwner(observationId) : null
    return {
      app,
      ...(front !== undefined && { front }),
      ...(seen?.token === 'current' && { observed: seen.owner }),
    }
  }

  // The text is trimmed before its length is checked, so spaces around a name of 120 characters do
  // not refuse it.
  registerDomainOp(
    deps.messages,
    IPC_DOMAIN.background,
    'jarn:backgroundTasks:handoffWindow',
    { callers: ['character'], args: [z.string().trim().max(120)] },
    (_event, began) => deps.handoffWindow(began),
  )
  registerDomainOp(
    deps.messages,
    IPC_DOMAIN.background,
    'jarn:backgroundTasks:start',
    { callers: TASK_PAGES, args: [PageStart] },
    async (_event, { window, skillSelection, ...input }) => {
      // Comes first, so a malformed selection throws before any file or window is looked at.
      const selection = deps.validatedSkillSelection(skillSelection)
      // The command-line agents bring skills of their own.
      if (selection && selection.skills.length > 0 && !isCommandLineAgent({ provider: 'jarn', ...input }))
        await checkSkills(selection)
      // An ask that goes on in the background began before they were attached.
      const attached = input.handoff || window ? [] : deps.attached.paths()
      // The provider in the input replaces the default, so a start that names none counts as
      // `jarn`.
      const isAgent = isCommandLineAgent({ provider: 'jarn', ...input })
      // A command-line agent gets the attached files through its goal instead. Sources that came
      // with the input are kept for either kind of task, after the attached ones.
      const sources = [
        ...(isAgent ? [] : attached.map((path) => ({ path, attached: true as const }))),
        ...(input.sources ?? []),
      ]
      // `window` and `skillSelection` were taken out of `input` above, so their raw forms cannot
      // slip through the spread; the checked forms are added here. The new goal must follow the
      // spread to replace the old one.
      const started = await deps.startTask({
        ...input,
        ...(isAgent && { goal: goalWithFiles(input.goal, attached) }),
        ...(sources.length > 0 && { sources }),
        ...(selection && { skillSelection: selection }),
        ...(window && { window: windowOf(window) }),
      })
      // Reached only when the start succeeded. For a handoff or a task with a window `attached` is
      // empty, so files that the user attached meanwhile stay for the next ask.
      if (attached.length > 0) deps.attached.clear()
      return started
    },
  )
}
