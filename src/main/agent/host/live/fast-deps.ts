/*
 * Builds the dependencies of the fast starts out of the running application's own services. The
 * fast lane and the other members share two helpers, one for the names of applications and one for
 * the known world, and both read afresh at each call. `rollBack` undoes a first move: it closes
 * the opened tab, returns the focus and drops what was cached about the screen.
 */
import { pause } from '../../../../shared/util/pause.ts'
import { settledWithin } from '../../../../shared/util/settled-within.ts'
import type { Apps } from '../../../desktop/apps/install.ts'
import { createFastLane, type FastLaneDeps } from '../../fast-lane/fast-lane.ts'
import { instantWorldOf, type WorldFact } from '../../fast-lane/instant/world.ts'
import { probePort } from '../../fast-lane/probe-port.ts'
import type { FastDeps } from '../../fast-lane/turns/deps.ts'
import type { LoopOs } from '../../loop/os/loop-os.ts'
import type { Handles } from '../../names/handles.ts'
import { placeKey } from '../../names/url-key.ts'
import type { FocusDeps } from '../../tools/open/deps.ts'
import { focusHandle } from '../../tools/open/focus-handle.ts'

/** The first scan of the application folders can take seconds, and an ask does not wait for it. */
const INSTALLED_WAIT_MS = 100

interface LiveFastParams
  extends Pick<FastDeps, 'hasAttachments' | 'judgeAskClass'>,
    Pick<FastLaneDeps, 'judge'> {
  apps: Apps
  /** The music players and the place of the weather. */
  services: Partial<FastLaneDeps>
  loopOs: LoopOs
  focusDeps: FocusDeps
  handles: Handles
  world: { card(): string | undefined; facts(): WorldFact[]; defaultEditor(): string | undefined }
}

/** Connects the fast starts to the running application. */
export function createFastDeps({
  apps,
  services,
  loopOs,
  focusDeps,
  handles,
  world,
  judge,
  judgeAskClass,
  hasAttachments,
}: LiveFastParams): FastDeps {
  const instantWorld = () => instantWorldOf(world.facts(), world.defaultEditor())
  // When the scan takes longer than the wait, the list holds just the start app names. Names found
  // in both sources are not merged.
  const nativeApps = async () => [
    ...(await settledWithin(apps.installedAppsCached(), INSTALLED_WAIT_MS, [])),
    ...apps.startAppNames(),
  ]

  /** The tab is closed only while it is in front and still shows the page that was opened. */
  async function closeOpened({
    app,
    url,
  }: {
    app: string
    url: string
  }): Promise<'closed' | 'moved' | 'failed'> {
    // A failed read becomes an empty address instead of an error, so that `rollBack` still goes on
    // to the focus and the caches.
    const shown = await apps.frontmostBrowserUrl(app, { fresh: true }).catch(() => '')
    // `closeTab` is given no target, so both the page and the front application are checked right
    // before it. The address alone would not do, as it is asked of `app` even if another
    // application is in front.
    if (placeKey(shown) !== placeKey(url) || (await apps.getFrontmostAppInfo({ quiet: true })).name !== app)
      return 'moved'
    return (await loopOs.closeTab()) ? 'closed' : 'failed'
  }

  return {
    lane: createFastLane({
      ...services,
      now: Date.now,
      sleep: pause,
      judge,
      runningApps: async () => (await apps.runningAppsDetailed({ fresh: true })).map(({ name }) => name),
      instantInputs: async () => ({ installed: await nativeApps(), world: instantWorld() }),
    }),
    judgeAskClass,
    nativeApps,
    localProjects: () => instantWorld().folders.map(({ name }) => name),
    probe: probePort,
    hasUserCard: () => !!world.card(),
    hasAttachments,
    // The tab comes first: once the earlier window has the focus, the opened page may no longer be
    // in front and would count as moved.
    async rollBack(opened, frontWindow = '') {
      if (opened)
        console.log(`[jarn-loop] first move rolled back: ${opened.app} tab ${await closeOpened(opened)}`)
      const before = handles.get(frontWindow)
      if (before) await focusHandle(before, focusDeps)
      // Dropped even if no tab was closed, since the first move may have changed what these caches
      // describe.
      apps.invalidateInventory()
      apps.invalidateBrowserUrlCache()
    },
  }
}
