/*
 * Finds out after launch whether macOS took permissions away since the last run, shows a card for
 * them and derives the current permission health. The check reads the permissions, compares them
 * with the stored record, keeps the outcome in `revocation` and writes the next record. Health and
 * the reason line combine that outcome with the current states, so until the check has run nothing
 * counts as revoked.
 */
import type { SystemName } from '../../platform/operating-system.ts'
import type { PermissionId } from '../../shared/ipc/permissions.ts'
import type { PttHealth } from '../../shared/voice/ptt-notice.ts'
import type { HelperHealth } from '../desktop/helper/helper-health.ts'
import type { PermissionCardOptions } from './permission-card.ts'
import {
  derivePermissionHealth,
  type PermissionHealth,
  type PermissionHealthInput,
} from './permission-health.ts'
import {
  detectRevocation,
  NOTHING_REVOKED,
  nextPermissionMemory,
  type PermissionMemory,
  type PermissionMemoryStore,
  type PermissionRevocation,
} from './permission-memory.ts'
import type { PermissionStates } from './permission-state.ts'

export const LAUNCH_HEALTH_DELAY_MS = 8000
/** While everything starts, the helper may not answer in time. */
const READS_MAX = 3
/**
 * Limits the last field of the health line; `ptt-secure-input` has 16 characters and stays whole.
 */
const MAX_PRIMARY_LENGTH = 32

const resignedReason = (countedApp: string) =>
  `Jarn's helper was re-signed, so macOS switched its access off. Turn ${countedApp} back on in Privacy and Security, then choose Recheck.`

interface LaunchHealthDeps extends Pick<HelperHealth, 'helperState' | 'helperSignatureId'> {
  countedApp(): string
  system: SystemName
  version: string
  store: PermissionMemoryStore
  states: Pick<
    PermissionStates,
    'getPermissionState' | 'micStatusToken' | 'permissionWords' | 'refreshPermissionState'
  >
  getPttHealth(): PttHealth
  surfacePermissionCard(options: PermissionCardOptions): boolean
}

/** Tracks what blocks Jarn, and which permissions the system revoked since the last launch. */
export function createLaunchHealth(deps: LaunchHealthDeps) {
  const { system, version, store, states, helperState } = deps
  // Replaced by the check and not cleared when a grant returns, so readers must also look at the
  // current state.
  let revocation = NOTHING_REVOKED

  // Turns a failure into undefined, so that neither the health nor the log line fails with it.
  // `healthInput` then assumes a working monitor, while the log line says `unknown`.
  function pttHealth(): PttHealth | undefined {
    try {
      return deps.getPttHealth()
    } catch {
      return undefined
    }
  }

  function healthInput(): PermissionHealthInput {
    return {
      platform: system,
      ...states.permissionWords(),
      mic: states.micStatusToken(),
      ptt: pttHealth() ?? { alive: true, reason: 'ok' },
      helper: helperState(),
      revoked: { screen: revocation.screen, ax: revocation.ax },
      afterUpdate: revocation.afterUpdate,
      countedApp: deps.countedApp(),
    }
  }
  const getPermissionHealth = (): PermissionHealth => derivePermissionHealth(healthInput())

  function logRevocation(
    { screen, ax, afterUpdate, afterResign }: PermissionRevocation,
    before: string,
  ): void {
    // Lost permissions are joined in a fixed order, and `filter` drops the false entries. With
    // both lost in an update from 1.0 to 1.1, the text is "Screen Recording and Accessibility
    // after the update (1.0 -> 1.1)".
    const names = [screen && 'Screen Recording', ax && 'Accessibility'].filter(Boolean).join(' and ')
    const update = afterUpdate ? ` after the update (${before} -> ${version})` : ''
    const resign = afterResign ? ' after the helper was re-signed (same version, new signature)' : ''
    console.warn(
      `[jarn-desktop] permissions: macOS revoked ${names}${update}${resign}; showing the fix before the first task`,
    )
  }

  // Stops as soon as one of the two permissions is known, since that shows an answer arrived. The
  // third read is returned whatever it holds, so both words can still be `unknown`.
  async function readPermissions() {
    for (let read = 1; ; read++) {
      await states.refreshPermissionState(true)
      const words = states.permissionWords()
      if (read === READS_MAX || words.screen !== 'unknown' || words.ax !== 'unknown') return words
    }
  }

  /** Compares with the last launch and shows how to restore revoked permissions. Runs once a launch, on macOS. */
  async function checkPermissionHealthAtLaunch(): Promise<PermissionRevocation & { surfaced: boolean }> {
    if (system !== 'darwin') return { ...NOTHING_REVOKED, surfaced: false }
    const { screen, ax } = await readPermissions()
    const helperId = await deps.helperSignatureId()
    // An empty signature leaves the key out of the record instead of storing an empty value.
    const current: PermissionMemory = { version, screen, ax, ...(helperId && { helperId }) }
    // Must be read before the write below replaces it, or this launch would be compared with
    // itself.
    const previous = store.read()
    revocation = detectRevocation(previous, current)
    // Written even if nothing was revoked, so that the next launch compares with this one. A
    // permission that is unknown now keeps its earlier value.
    store.write(nextPermissionMemory(previous, current))
    if (!revocation.screen && !revocation.ax) return { ...revocation, surfaced: false }
    logRevocation(revocation, previous?.version ?? '')
    // Only a re-signing passes its own reason; after an update the `reason` key is absent.
    const surfaced = deps.surfacePermissionCard({
      scope: ['screen', 'ax'],
      ...(revocation.afterResign && { reason: resignedReason(deps.countedApp()) }),
    })
    return { ...revocation, surfaced }
  }

  function formatHealthLine(): string {
    const { screenRecording, accessibility, inputMonitoring } = states.getPermissionState()
    const { primary } = getPermissionHealth()
    const facts = {
      helper: helperState(),
      ptt: pttHealth()?.reason ?? 'unknown',
      screen: screenRecording,
      ax: accessibility,
      input: inputMonitoring,
      mic: states.micStatusToken(),
      primary: primary ? `${primary.subject}-${primary.state}`.slice(0, MAX_PRIMARY_LENGTH) : 'none',
    }
    const words = Object.entries(facts).map(([name, value]) => `${name}=${value}`)
    return `[jarn-desktop] permission health: ${words.join(' ')}`
  }

  return {
    getPermissionHealth,
    checkPermissionHealthAtLaunch,

    /** Returns the reason line for a card with these permissions; empty when none was revoked. */
    revocationReasonFor(ids: readonly PermissionId[]): string {
      // Screen Recording comes first: if both were revoked and both are asked for, only its line
      // is returned.
      const subject = (['screen', 'ax'] as const).find((id) => ids.includes(id) && revocation[id])
      // The entry must still exist, so a permission restored in the meantime gives an empty line.
      const entry = getPermissionHealth().entries.find(
        ({ subject: about, state }) => about === subject && state === 'revoked-after-update',
      )
      return entry?.fix ?? ''
    },

    /** Runs the check shortly after launch and logs one line. */
    scheduleLaunchPermissionHealth(delayMs = LAUNCH_HEALTH_DELAY_MS): NodeJS.Timeout {
      // `unref` keeps the waiting timer from holding the process open.
      return setTimeout(async () => {
        // A failed check is swallowed so that the health line is still logged. The order matters
        // too, as the line's `primary` field depends on what the check found.
        await checkPermissionHealthAtLaunch().catch(() => {})
        console.log(formatHealthLine())
      }, delayMs).unref()
    },
  }
}
