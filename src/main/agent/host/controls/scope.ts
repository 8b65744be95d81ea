/*
 * Reads what the loop can see at this moment and reduces it to what the island may show. The front
 * app, the running apps and the connections are read together, then narrowed by the privacy gate,
 * by what the system has granted and by whether the screen is sensitive. Nothing is kept between
 * calls, so each scope reflects the state at its own time.
 */
import type { LoopScope } from '../../../../shared/loop/controls.ts'
import type { TurnFront } from '../../../../shared/loop/planner.ts'
import { maskScreenSecrets } from '../../../../shared/redaction/scrub/screen.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import { timelineUrl } from '../../../desktop/perception/timeline/ring.ts'
import { readPrivacyGate } from '../../../storage/privacy-gate.ts'

/**
 * One service can have several of these, for example one per account.
 */
export interface ServiceConnection {
  service: string
  /** The service's name in the catalog. */
  name?: string
  needsSignIn?: boolean
  canWrite: boolean
}

export interface ScopeDeps {
  /** The app that the user works in, looking past Jarn's own windows. */
  userFront(): Promise<TurnFront | null>
  runningApps(): Promise<readonly { name: string; bundle?: string }[]>
  connections(): Promise<readonly ServiceConnection[]>
  sensitiveScreen(front: TurnFront): boolean
  isJarnApp(name: string, bundle: string): boolean
  /** What the operating system has granted. */
  granted(): LoopScope['sensors']
  blockedFoldersCount(): number
}

/**
 * Masks before it cuts. The other way round, a secret that crosses the limit would be cut in two
 * and might no longer be recognised.
 */
export const maskedText = (text: string, max: number): string => maskScreenSecrets(text).slice(0, max)

/**
 * Gives one entry per service. The first connection that needs no sign-in supplies both name and
 * write access, so a later one that can write does not change `write`.
 */
function hotConnectorsOf(connections: readonly ServiceConnection[]): LoopScope['hotConnectors'] {
  const usable = connections.filter(({ needsSignIn }) => !needsSignIn)
  return usable
    .filter(({ service }, index) => usable.findIndex((other) => other.service === service) === index)
    .map(({ service, name, canWrite }) => ({ id: service, name: name || service, write: canWrite }))
}

/** What the loop can see and use right now. A read that fails counts as empty. */
export async function readScope(deps: ScopeDeps): Promise<LoopScope> {
  // Each read has its own catch, so one failure does not empty the other two.
  const [front, apps, connections] = await Promise.all([
    deps.userFront().catch(() => null),
    deps.runningApps().catch(() => []),
    deps.connections().catch(() => []),
  ])
  const { screenCapture, axControl } = readPrivacyGate()
  const granted = deps.granted()
  // On a sensitive screen both the address and the title go, but the app's name stays.
  const visible = front && !deps.sensitiveScreen(front) ? front : undefined
  // The front app is left out by name, so a second process of that name does not count as another
  // app.
  const others = apps.filter(({ name, bundle = '' }) => name !== front?.app && !deps.isJarnApp(name, bundle))
  return {
    frontApp: maskedText(front?.app ?? '', 80),
    ...presentFields({
      frontUrl: timelineUrl(visible?.url),
      frontTitle: screenCapture ? maskedText(visible?.title ?? '', 120) : '',
    }),
    otherAppsCount: new Set(others.map(({ name }) => name)).size,
    sensors: { screen: screenCapture && granted.screen, ax: axControl && granted.ax, mic: granted.mic },
    screenSightPaused: !screenCapture,
    blockedFoldersCount: deps.blockedFoldersCount(),
    hotConnectors: hotConnectorsOf(connections),
  }
}
