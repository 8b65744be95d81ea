/*
 * Opens a window in a running Firefox, records and leases it for one worker, moves it into the
 * worker's tile and wraps it in a session. The session can later call `renew`, which swaps the
 * window for a new one when it no longer takes an address. A window is held through its registry
 * record, its lease and the tile, and each way out has to give back what was claimed up to then.
 * Failures of the first opening come back as a `SessionOpening`, while `renew` throws.
 */
import { asObject, numberOr, textOr } from '../../../../shared/util/json.ts'
import type { OpeningDeps } from '../apple-events/open-session.ts'
import type { SessionOpening, UserBrowserSession, WorkerSurface } from '../contract.ts'
import { watchingFront } from '../front-change.ts'
import { claimSurface, claimTile } from '../place.ts'
import { errorOf, type FirefoxAx, isWindowGone } from './helper.ts'
import { createFirefoxSession, type FirefoxPlace } from './session.ts'

/** The helper's waits for a new window add up to 9 seconds. */
const OPEN_TIMEOUT_MS = 15_000
const COMMAND_TIMEOUT_MS = 6000
const PLACE_TIMEOUT_MS = 4000
/** A fresh window only proves that it takes the address; the session reads the page. */
const FRESH_CAP_MS = 2000

interface FirefoxOpeningDeps
  extends Pick<
    OpeningDeps,
    'os' | 'runningApps' | 'frontApp' | 'registry' | 'leases' | 'pageActsEnabled' | 'validateNavigationUrl'
  > {
  ax: FirefoxAx
}

const log = (line: string) => console.log(`[jarn-user-browser] ${line}`)
const failed = (detail: string): SessionOpening => ({ ok: false, reason: 'window-failed', detail })

/** Opens windows for workers in a Firefox that the user runs. */
export function createFirefoxOpening(deps: FirefoxOpeningDeps) {
  const { ax, frontApp, registry, leases } = deps
  /** Firefox came in front of the user's work with a new window, which the helper has closed. */
  let comesForward = false

  return async (surface: WorkerSurface, app: string, pid: number): Promise<SessionOpening> => {
    // A function, because the sentence needs the app's name and is used both before an attempt and
    // after one that failed.
    const refused = () =>
      failed(`${app} comes to the front with each new window, so Jarn opens none there until its next start.`)
    // The flag belongs to the opening and not to a worker, so one bad window stops new ones for
    // all workers that share it.
    if (comesForward) return refused()
    const { workerId, crewId } = surface.link
    const closeWindow = (windowId: number) => ax('close', { pid, windowId }, COMMAND_TIMEOUT_MS)

    /** Registers a new window and leases it, or closes it and throws why. */
    async function take(windowId: number): Promise<FirefoxPlace> {
      const window = { app, family: 'firefox', pid, windowId } as const
      // The record comes before the lease and goes only after the window was told to close, so
      // there is a record of the window for as long as it may be open.
      const registered = registry.add({ ...window, crewId, workerId, openedAt: Date.now(), tabs: [] })
      const lease = claimSurface(leases, `browser-window:${app}:${windowId}`, surface)
      if (!lease.ok) {
        await closeWindow(windowId)
        registered.remove()
        throw new Error(lease.line)
      }
      return {
        window,
        isHeld: registered.isHeld,
        // Crash recovery needs this address: it leaves a window open when none was recorded.
        recordUrl: (url) => registered.update({ url }),
        // Gives up the claims but leaves the window itself alone; closing it is the caller's part.
        release() {
          registered.remove()
          lease.release()
        },
      }
    }

    // Claimed once and kept through a replacement, so the new window lands where the first one
    // stood.
    const tile = claimTile(surface)
    async function putInTile(windowId: number): Promise<void> {
      // Without a tile the window stays where Firefox put it.
      if (!tile.tile) return
      const { x, y, w, h } = tile.tile.rect
      const frame = { x: Math.round(x), y: Math.round(y), w: Math.round(w), h: Math.round(h) }
      const reply = await watchingFront(frontApp, `placing ${workerId}'s ${app} window`, () =>
        ax('place', { pid, windowId, ...frame }, PLACE_TIMEOUT_MS),
      )
      // A window in the wrong place still works, so this is logged and the session goes on.
      if (!reply.ok) log(`${workerId}'s ${app} window could not be placed (${errorOf(reply)})`)
    }
    const withTile = (place: FirefoxPlace): FirefoxPlace => ({
      ...place,
      release() {
        place.release()
        tile.release()
      },
    })

    /** Replaces the worker's window by a new one that has Firefox's keys, and so takes the address. */
    async function renew(first: FirefoxPlace, url: string) {
      const opened = await ax('open', { pid }, OPEN_TIMEOUT_MS)
      // A reply without a number gives 0, which the next check treats as a failure.
      const windowId = numberOr(opened.windowId, 0)
      if (!opened.ok || windowId <= 0) throw new Error(textOr(opened.error, 'no-new-window'))
      // Checked before `take` and without closing anything, because the window belongs to someone
      // else.
      if (registry.ownWindow({ app, windowId })) throw new Error('held-by-another-worker')
      const place = await take(windowId)
      // Undoes `take` for the new window only. The first window is still open and claimed at this
      // point, so the worker keeps it.
      async function drop(why: string): Promise<never> {
        await closeWindow(windowId)
        place.release()
        throw new Error(why)
      }
      if (opened.key !== true) await drop(`the fresh window is not ${app}'s focused window either`)
      // The helper is told to wait 2 seconds at most, well within the 6 seconds after which the
      // command is given up, so a slow page gives an answer and not a timeout.
      const reply = await ax('navigate', { pid, windowId, url, capMs: FRESH_CAP_MS }, COMMAND_TIMEOUT_MS)
      // `not-navigated` is let through: the page may just be slow, and the reply then says that it
      // is loading.
      if (!reply.ok && errorOf(reply) !== 'not-navigated') await drop(errorOf(reply))
      // The first window closes only now that the new one has taken the address; any earlier and a
      // failure would leave the worker with none.
      const closed = await closeWindow(first.window.windowId)
      if (!closed.ok && !isWindowGone(closed))
        log(`${workerId}'s first ${app} window was left open (${errorOf(closed)})`)
      first.release()
      await putInTile(windowId)
      return { place: withTile(place), reply: reply.ok ? reply : { ok: true, loading: true } }
    }

    surface.watch?.noteAction({ workerId, tool: 'browser', action: 'open-window' })
    const opened = await ax('open', { pid }, OPEN_TIMEOUT_MS)
    const windowId = numberOr(opened.windowId, 0)
    // Every failure from here on must pass through this, or the tile would stay claimed without a
    // window.
    const giveUp = (opening: SessionOpening): SessionOpening => {
      tile.release()
      return opening
    }
    if (!opened.ok || windowId <= 0) {
      const error = errorOf(opened)
      if (error === 'accessibility-denied') {
        const detail = `Jarn is not allowed to use Accessibility, which drives ${app}.`
        return giveUp({ ok: false, reason: 'automation-denied', detail })
      }
      if (error === 'came-forward') {
        // Set before `refused` is called, so this worker and later ones get the same sentence.
        comesForward = true
        return giveUp(refused())
      }
      return giveUp(
        failed(
          error === 'firefox-front'
            ? `${app} is the app in front, so a new window would take the user's typing.`
            : `${app} did not open a window this worker can tell apart (${error}).`,
        ),
      )
    }
    // The window isn't closed, since it isn't this worker's.
    if (registry.ownWindow({ app, windowId }))
      return giveUp(failed(`${app} answered with a window another Jarn holds.`))
    const [before, after] = [asObject(opened.focusBefore), asObject(opened.focusAfter)]
    // Only logged: a change of the front app in this time doesn't by itself make the opening fail.
    if (before && after && before.frontPid !== after.frontPid) {
      log(
        `while ${workerId}'s ${app} window opened, the front app changed: "${before.frontName}" became "${after.frontName}"`,
      )
    }
    let place: FirefoxPlace
    try {
      place = await take(windowId)
    } catch (error) {
      // `take` has already closed the window and removed its record, so only the tile is left to
      // free.
      return giveUp(failed((error as Error).message))
    }
    await putInTile(windowId)
    const session: UserBrowserSession = createFirefoxSession({
      ...deps,
      surface,
      place: withTile(place),
      // Passes the bare place and not the one from `withTile`. `renew` releases it after the swap,
      // which would otherwise free the tile that the new window is about to use.
      renew: (url) => renew(place, url),
    })
    log(`opened a ${app} window for ${workerId} (window ${windowId})`)
    return { ok: true, session }
  }
}
