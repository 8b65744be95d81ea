/*
 * Answers the task pages' questions about the front application, the running ones and the user's
 * idle time. Each handler passes a request to the injected reads and turns most failures into an
 * empty value, so a page needn't tell an unreadable system from one with nothing to report. The
 * answers that concern the user prefer the application from before Jarn took the focus, while
 * `jarn:frontmostApp` reports the front as it is.
 */
import type { MessageEndpoint } from '../../../platform/messages.ts'
import type { Power } from '../../../platform/power.ts'
import type { FrontmostAppInfo } from '../../../shared/ipc/apps.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { registerDomainOp } from '../../ipc/domain-channels.ts'
import { TASK_PAGES } from '../../ipc/own-pages.ts'
import { handlePlainChannel } from '../../ipc/plain-channels.ts'
import type { RunningApp } from './running-apps.ts'
import type { UserIdle } from './user-idle.ts'

/**
 * Passed with every registration below, which limits the callers to the task pages.
 */
const fromTask = { callers: TASK_PAGES }

/** What the desktop area knows of the applications that run. */
interface AppReads {
  /** Never rejects. `fromStore` allows the latest cached value. */
  getFrontmostAppInfo(options?: { quiet?: boolean; fromStore?: boolean }): Promise<FrontmostAppInfo>
  /** The one that the user worked in before Jarn's own windows took the focus. */
  resolveUserFrontmostApp(): Promise<Partial<FrontmostAppInfo> | null>
  /**
   * Synchronous, unlike its neighbours: it returns what is already known, or null.
   */
  getLastUserFrontmostApp(): FrontmostAppInfo | null
  /** The address in the application's front tab; empty when it is no browser. */
  frontmostBrowserUrl(app: string): Promise<string>
  runningApps(): Promise<string[]>
  runningAppsDetailed(options?: { fresh: boolean }): Promise<RunningApp[]>
  isJarnApp(name: string, bundle: string): boolean
  isTerminalTarget(name: string, bundle: string): boolean
}

interface FrontAppDeps {
  messages: MessageEndpoint
  power: Pick<Power, 'idleSeconds'>
  apps: Omit<AppReads, 'isTerminalTarget'>
  userInputIdle: UserIdle
}

const NO_APP: FrontmostAppInfo = { name: '', bundle: '', appKey: '' }

/** Registers the ops for the running applications, the front one and the user's idle time. */
export function registerFrontApp({ messages, power, apps, userInputIdle }: FrontAppDeps): void {
  // Null stands for a value that can't be used: a throw, a negative number, NaN or infinity. Zero
  // is valid and means input just now.
  function osIdleSeconds(): number | null {
    try {
      const seconds = power.idleSeconds()
      return Number.isFinite(seconds) && seconds >= 0 ? seconds : null
    } catch {
      return null
    }
  }

  async function frontmostAppInfo(): Promise<FrontmostAppInfo> {
    const own = await apps.resolveUserFrontmostApp()
    // An empty name counts as no answer and falls through to the system's front application.
    // Missing fields are filled in, so { name: 'Mail' } becomes a full record with an empty bundle
    // and key.
    if (own?.name) return { name: own.name, bundle: own.bundle ?? '', appKey: own.appKey ?? '' }
    const front = await apps.getFrontmostAppInfo()
    // Reached when the user's own application is unknown. Jarn in front says nothing about the
    // user's work, so the page gets the empty record.
    return apps.isJarnApp(front.name, front.bundle) ? NO_APP : front
  }

  async function userFocusTarget(): Promise<{ name: string; url: string } | null> {
    const name = (await apps.resolveUserFrontmostApp())?.name
    // A failed address read is caught here, so that the name survives. A failure to resolve the
    // application rejects and becomes null at the registration.
    return name ? { name, url: await apps.frontmostBrowserUrl(name).catch(() => '') } : null
  }

  handlePlainChannel(messages, 'jarn:frontmostApp', fromTask, async () => {
    // Accepts the stored value, which spares a system read, and doesn't filter out Jarn, so the
    // page may receive Jarn's own name.
    const front = await apps.getFrontmostAppInfo({ quiet: true, fromStore: true }).catch(() => NO_APP)
    return front.name
  })
  const { loop } = IPC_DOMAIN
  registerDomainOp(messages, loop, 'jarn:frontmostAppInfo', fromTask, () =>
    frontmostAppInfo().catch(() => NO_APP),
  )
  registerDomainOp(
    messages,
    loop,
    'jarn:lastUserFrontmostApp',
    fromTask,
    () => apps.getLastUserFrontmostApp()?.name ?? '',
  )
  registerDomainOp(messages, loop, 'jarn:userFocusTarget', fromTask, () =>
    userFocusTarget().catch(() => null),
  )
  registerDomainOp(messages, loop, 'jarn:runningApps', fromTask, () => apps.runningApps().catch(() => []))
  registerDomainOp(messages, loop, 'jarn:runningAppsDetailed', fromTask, () =>
    apps.runningAppsDetailed().catch(() => []),
  )
  // The page gets -1 for an unknown time. `??` rather than `||` keeps a true 0 from turning into
  // -1.
  registerDomainOp(messages, loop, 'jarn:systemIdleSeconds', fromTask, () => osIdleSeconds() ?? -1)
  registerDomainOp(messages, loop, 'jarn:userInputIdle', fromTask, userInputIdle)
}
