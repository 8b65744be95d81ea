/*
 * Watches the connected displays and sends a window a chip when one returns that a saved workspace
 * has windows on. New display ids go to the `ReconnectOfferGate`, which calls `offer` after the
 * changes have stopped. `offer` sends one chip at most, and `takeBack` withdraws it when its
 * display goes away. Both work through `chip`, the latest value given to `send`.
 */
import type { Display, Screen } from '../../../platform/screen.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { RECONNECT_OFFER_CHANNEL } from '../../../shared/ipc/workspaces.ts'
import type { ReconnectChip } from '../../../shared/workspaces/workspaces.ts'
import { emitToWindows, type WindowTarget } from '../../ipc/domain-events.ts'
import { placeableDisplays } from '../windows/display-identity.ts'
import type { WindowLists } from '../windows/window-list.ts'
import { ReconnectOfferGate } from './reconnect-gate.ts'
import { pickReconnectWorkspace } from './reconnect-workspace.ts'
import type { Workspaces } from './workspaces.ts'

interface ReconnectOfferDeps extends Pick<Workspaces, 'listWorkspaces' | 'lastRestoredWorkspace'> {
  currentDisplayIdentities: WindowLists['listDisplays']
  screen: Pick<Screen, 'displays' | 'on'>
  /** Whether a display is the private one on which background tasks work. */
  isDeskDisplayId(id: number): boolean
  /** The window that shows the offer. */
  getWindow(): WindowTarget | null
}

const idsOf = (displays: readonly Display[]) => new Set(displays.map(({ id }) => id))

/** Offers a workspace as soon as a display is back on which it has windows. */
export function installWorkspaceReconnectOffer(deps: ReconnectOfferDeps): void {
  const {
    screen,
    currentDisplayIdentities,
    listWorkspaces,
    lastRestoredWorkspace,
    isDeskDisplayId,
    getWindow,
  } = deps
  let chip: ReconnectChip | null = null

  function send(next: ReconnectChip | null): void {
    chip = next
    const window = getWindow()
    if (window) emitToWindows([window], IPC_DOMAIN.workspaces, RECONNECT_OFFER_CHANNEL, next)
  }

  async function offer(ids: readonly number[]): Promise<void> {
    const current = await currentDisplayIdentities({ fresh: true })
    // A display that was unplugged again during the wait is no longer in `current` and drops out.
    // One without a key can't be told apart later, neither for the cooldown nor for the
    // withdrawal.
    const returning = placeableDisplays(current).filter(({ id, key }) => ids.includes(id) && key !== '')
    if (returning.length === 0) return
    const workspaces = listWorkspaces()
    const restored = lastRestoredWorkspace()
    let named = 0
    for (const display of returning) {
      const { key, label } = display
      const workspace = pickReconnectWorkspace(key, workspaces, restored, Date.now(), { display, current })
      if (!workspace) continue
      // Counted before the cooldown test, so that the log can tell a display that is cooling down
      // from one that no workspace knows.
      named++
      // Goes on to the next display, so one that keeps reconnecting doesn't block the offer for
      // another.
      if (!gate.offerAllowed(key)) continue
      gate.markOffered(key)
      send({ displayKey: key, display: label, workspaceId: workspace.id, workspace: workspace.name })
      console.log(`[jarn-workspaces] reconnect: "${label || 'unnamed'}" is back → chip for "${workspace.id}"`)
      return
    }
    const why = named > 0 ? ' (cooldown)' : ''
    console.log(
      `[jarn-workspaces] reconnect: ${returning.length} display(s) back, ${named} workspace(s) named them, no chip${why}`,
    )
  }

  async function takeBack(): Promise<void> {
    const shown = chip
    if (!shown) return
    const current = await currentDisplayIdentities({ fresh: true })
    // A newer chip may have been sent during the wait, and that one must stay.
    if (chip === shown && !current.some(({ key }) => key === shown.displayKey)) send(null)
  }

  const failed = (error: unknown) => console.warn('[jarn-workspaces] reconnect offer failed —', error)

  const gate = new ReconnectOfferGate({ onSettled: (ids) => void offer(ids).catch(failed) })

  try {
    // The displays present at the start are the baseline, so they bring no offer.
    let connected = idsOf(screen.displays())
    screen.on('displays-changed', () => {
      const before = connected
      connected = idsOf(screen.displays())
      // Any change prolongs a wait that is already running, but only an added display starts one.
      gate.noteMetrics()
      for (const id of connected) if (!before.has(id) && !isDeskDisplayId(id)) gate.noteAdded(id)
      if ([...before].some((id) => !connected.has(id))) takeBack().catch(failed)
    })
  } catch (error) {
    console.warn('[jarn-workspaces] reconnect offer not installed —', error)
  }
}
