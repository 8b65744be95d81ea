import type { Display, Screen } from '../../../platform/screen.ts'
import { IPC_DOMAIN } from '../../../shared/ipc.ts'
import type { ReconnectChip } from '../../../shared/workspaces.ts'
import { emitDomainEvent, type WindowTarget } from '../../ipc/domain-events.ts'
import { placeableDisplays } from '../windows/display-identity.ts'
import type { WindowLists } from '../windows/window-list.ts'
import { pickReconnectWorkspace } from './reconnect-workspace.ts'
import type { Workspaces } from './workspaces.ts'

/** A display that was just plugged in changes a few times before it stays as it is. */
const RECONNECT_DEBOUNCE_MS = 2500
const RECONNECT_COOLDOWN_MS = 10 * 60 * 1000

interface ReconnectOfferDeps
  extends Pick<Workspaces, 'listWorkspaces' | 'lastRestoredWorkspace'>,
    Pick<WindowLists, 'listDisplays'> {
  screen: Pick<Screen, 'displays' | 'on'>
  /** Whether a display is the private one on which background tasks work. */
  isDeskDisplayId(id: number): boolean
  /** The window that shows the offer. */
  getWindow(): WindowTarget | null
}

const idsOf = (displays: readonly Display[]) => new Set(displays.map(({ id }) => id))

/** Offers a workspace as soon as a display is back on which it has windows. */
export function installWorkspaceReconnectOffer(deps: ReconnectOfferDeps): void {
  const { screen, listDisplays, listWorkspaces, lastRestoredWorkspace, isDeskDisplayId, getWindow } = deps
  let connected = idsOf(screen.displays())
  let added = new Set<number>()
  let timer: NodeJS.Timeout | undefined
  const offeredAt = new Map<string, number>()
  let chip: ReconnectChip | null = null

  function send(next: ReconnectChip | null): void {
    chip = next
    emitDomainEvent(getWindow(), IPC_DOMAIN.workspaces, 'workspaces:reconnect', next)
  }

  async function offer(ids: ReadonlySet<number>): Promise<void> {
    const current = await listDisplays({ fresh: true })
    const returning = placeableDisplays(current).filter(({ id, key }) => ids.has(id) && key !== '')
    if (returning.length === 0) return
    const workspaces = listWorkspaces()
    const now = Date.now()
    let named = 0
    for (const display of returning) {
      const workspace = pickReconnectWorkspace(workspaces, { display, current }, lastRestoredWorkspace(), now)
      if (!workspace) continue
      named++
      const { key, label } = display
      if (now - (offeredAt.get(key) ?? Number.NEGATIVE_INFINITY) < RECONNECT_COOLDOWN_MS) continue
      offeredAt.set(key, now)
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
    const current = await listDisplays({ fresh: true })
    if (chip === shown && !current.some(({ key }) => key === shown.displayKey)) send(null)
  }

  const failed = (error: unknown) => console.warn('[jarn-workspaces] reconnect offer failed —', error)

  function settleLater(): void {
    clearTimeout(timer)
    timer = setTimeout(() => {
      const ids = added
      added = new Set()
      offer(ids).catch(failed)
    }, RECONNECT_DEBOUNCE_MS)
    timer.unref()
  }

  screen.on('displays-changed', () => {
    const before = connected
    connected = idsOf(screen.displays())
    for (const id of connected) if (!before.has(id) && !isDeskDisplayId(id)) added.add(id)
    if (added.size > 0) settleLater()
    if ([...before].some((id) => !connected.has(id))) takeBack().catch(failed)
  })
}
