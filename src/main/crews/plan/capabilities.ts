/*
 * Finds out which browser and simulator this computer has for a crew, and turns the result into
 * the list of surfaces that workers may use. Both probes run at the same time, and a probe that
 * fails counts as a missing device, so measuring does not fail with it.
 */
import type { BrowserFallback } from '../../../shared/crews/crew.ts'
import type { CrewSurface } from '../../../shared/tasks/task.ts'
import type { CrewBrowsers } from '../contract/browsers.ts'

/** What this computer offers a crew. */
export interface CrewCapabilities {
  browser:
    | { mode: 'user'; app: string }
    | { mode: 'headless'; app?: string; fallbackReason: BrowserFallback }
    /** Workers have no browser at all. */
    | { mode: 'none' }
  simulator: SimulatorState
}

export type SimulatorState = { available: true } | { available: false; reason: string }

interface CapabilityProbes {
  browsers?: Pick<CrewBrowsers, 'probe'>
  simulator?(): Promise<SimulatorState>
}

const NO_SIMULATOR: SimulatorState = {
  available: false,
  reason: 'Xcode and its simulator tools are not available',
}

export async function measureCrewCapabilities({
  browsers,
  simulator,
}: CapabilityProbes): Promise<CrewCapabilities> {
  async function browser(): Promise<CrewCapabilities['browser']> {
    if (!browsers) return { mode: 'none' }
    const probe = await browsers.probe().catch(() => ({ ok: false, reason: 'no-browser' }) as const)
    if (probe.ok) return { mode: 'user', app: probe.app }
    // Not every failed probe carries an `app`. The default gives the key to all of them, and the
    // spread below leaves it out when it is empty.
    const { reason, app } = { app: undefined, ...probe }
    return { mode: 'headless', ...(app && { app }), fallbackReason: reason }
  }
  const [found, device] = await Promise.all([
    browser(),
    simulator ? simulator().catch(() => NO_SIMULATOR) : NO_SIMULATOR,
  ])
  return { browser: found, simulator: device }
}

/**
 * The terminal is always offered. With a headless browser and no simulator the list is `browser`,
 * `terminal`.
 */
export const offeredSurfaces = ({ browser, simulator }: CrewCapabilities): CrewSurface[] => [
  ...(browser.mode === 'none' ? [] : (['browser'] as const)),
  'terminal',
  ...(simulator.available ? (['simulator'] as const) : []),
]
