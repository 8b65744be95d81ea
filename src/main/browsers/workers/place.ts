import type { ScreenTile } from '../../../shared/crews/crew.ts'
import type { SurfaceLeases } from '../../leases/surface-leases.ts'
import type { WorkerSurface } from './contract.ts'

export type BrowserLeases = Pick<SurfaceLeases, 'acquire' | 'release'>

type Claim = { ok: true; release(): void } | { ok: false; line: string }

/** Reserves a window or tab for the worker, so that no other takes it. */
export function claimSurface(leases: BrowserLeases, key: string, { holder }: WorkerSurface): Claim {
  const lease = leases.acquire(key, holder)
  return lease.ok ? { ok: true, release: () => leases.release(key, holder) } : lease
}

/** Takes a place beside the user's window, if the crew has any. */
export function claimTile({ layout, link, holder }: WorkerSurface): { tile?: ScreenTile; release(): void } {
  const tile = layout?.claimTile(link.workerId, 'browser-window', holder)
  return { tile, release: () => tile && layout?.releaseTile(link.workerId, 'browser-window') }
}
