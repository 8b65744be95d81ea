import type { SystemName } from '../../platform/operating-system.ts'
import type {
  MissingPermission,
  PermissionCardPayload,
  PermissionId,
  PermissionPane,
  RelaunchReason,
} from '../../shared/ipc/permissions.ts'
import { runSteps } from '../../shared/util/run-steps.ts'
import { type IdleTime, isAway } from '../lifecycle/poll.ts'
import type { OpenedPane } from './permission-panes.ts'
import { DEFAULT_SCOPE, type PermissionStates } from './permission-state.ts'

const POLL_MS = 3000
/** A card that only suggests something closes automatically after this time. */
const SUGGESTION_MS = 15_000
/** After this time, the user no longer expects an ask to go on. */
const ASK_WAITS_MS = 10 * 60_000
const REQUIRED_ORDER: readonly PermissionId[] = ['screen', 'ax', 'mic']

const SCREEN_PENDING_REASON =
  'Screen Recording is on for Jarn. macOS hands it over once Jarn has been restarted.'
const MIC_REASON = 'Jarn needs your microphone to hear you.'
const MIC_STALE_REASON = 'The microphone is on for Jarn. macOS hands it over once Jarn has been reopened.'

export interface PermissionCardOptions {
  scope?: readonly PermissionId[]
  /** Offers to quit and reopen, even when nothing is missing. */
  relaunch?: boolean
  relaunchFor?: RelaunchReason
  reason?: string
  /** Runs once the permissions are granted. */
  retry?: () => unknown
  automation?: boolean
  /** The browser that should let Jarn run scripts in its pages. */
  pageJs?: string
}

interface CardRecord {
  wantAutomation: boolean
  reason: string
  retry: (() => unknown) | undefined
  scope: readonly PermissionId[]
  offerRelaunch: boolean
  relaunchFor: RelaunchReason
  /** Nothing is missing, but a grant takes effect only after a restart. */
  staleGrant: boolean
  pageJsApp: string | null
}

export interface PermissionCardDeps {
  system: SystemName
  power: IdleTime
  states: PermissionStates
  launchPermissionPane(pane: PermissionPane): Promise<OpenedPane>
  /** Returns the line about revoked permissions; empty when none of these was revoked. */
  revocationReasonFor(ids: readonly PermissionId[]): string
  isOnboardingOpen(): boolean
  screenCaptureAllowed(): boolean
  /** The app whose entry in the system's settings counts for Jarn. */
  countedApp(): string
  /** Runs `run` once the island is on screen, unless it is hidden and not on its way there. */
  whenIslandShown(run: () => void): void
  showIsland(options: { reason: string }): unknown
  updateIsland(change: { permission: PermissionCardPayload | null }): void
}

export type PermissionCard = ReturnType<typeof createPermissionCard>

/** The island's single card for all missing permissions. */
export function createPermissionCard(deps: PermissionCardDeps) {
  const { system, states, showIsland, updateIsland } = deps
  const mac = system === 'darwin'
  /** What the current card asks for. */
  let card: CardRecord | null = null
  let polling: NodeJS.Timeout | undefined
  let pollingEveryMs: number | null = null

  /** The user was sent to System Settings; the card waits for their return. */
  let settingsHandoff = false
  /** Callbacks that restore the windows hidden for System Settings. */
  const comeBack: (() => void)[] = []
  let paneOpening = false
  let settingsHandoffRevision = 0
  /** After a hand-off, only a recheck triggered by the user's return or press counts. */
  let awaitingSettingsRecheck = false

  const automationPrompts = new Set<string>()
  const pageJsPrompts = new Set<string>()

  function missingFor({
    scope,
    relaunchFor,
  }: Pick<CardRecord, 'scope' | 'relaunchFor'>): MissingPermission[] {
    const missing = states.buildMissingList(scope)
    // Only a restart activates the grant; System Settings can't help.
    const pendingScreen = relaunchFor === 'screen' && states.screenGrantPendingRelaunch()
    return pendingScreen ? missing.filter(({ id }) => id !== 'screen') : missing
  }

  function buildPayload(record: CardRecord): PermissionCardPayload {
    return {
      missing: missingFor(record),
      automation: record.wantAutomation && states.automationHint() !== 'granted',
      reason: record.reason,
      relaunch: record.offerRelaunch,
      relaunchFor: record.relaunchFor,
      pageJs: record.pageJsApp === null ? null : { app: record.pageJsApp },
    }
  }

  function poll(everyMs: number | null): void {
    if (everyMs === pollingEveryMs) return
    pollingEveryMs = everyMs
    clearInterval(polling)
    if (everyMs === null) return
    polling = setInterval(() => {
      // Each recheck starts a process, and only the user can grant a permission.
      if (everyMs !== POLL_MS || !isAway(deps.power))
        void (settingsHandoff ? recheckInSettings() : recheckAndUpdate())
    }, everyMs).unref()
  }

  /** Shows the card's current state in the island, and keeps polling while that can change. */
  function present(record: CardRecord): void {
    const payload = buildPayload(record)
    updateIsland({ permission: payload })
    if (payload.missing.length > 0) poll(POLL_MS)
    else if (record.staleGrant || (payload.pageJs && !payload.automation)) poll(null)
    else poll(SUGGESTION_MS)
  }

  function surfacePermissionCard(options: PermissionCardOptions = {}): boolean {
    if (system === 'linux' || deps.isOnboardingOpen()) return false
    const asked = options.scope ?? DEFAULT_SCOPE
    const scope = REQUIRED_ORDER.filter((id) => asked.includes(id) || card?.scope.includes(id))
    const relaunchFor = options.relaunchFor ?? card?.relaunchFor ?? 'mic'
    const missing = missingFor({ scope, relaunchFor })
    const relaunch = options.relaunch === true
    const wantAutomation = options.automation === true && states.automationHint() !== 'granted'
    const pageJsApp = options.pageJs ?? card?.pageJsApp ?? null
    if (missing.length === 0 && !wantAutomation && !relaunch && pageJsApp === null) return false

    card = {
      wantAutomation,
      reason: deps.revocationReasonFor(missing.map(({ id }) => id)) || options.reason || card?.reason || '',
      retry: options.retry ?? card?.retry,
      scope,
      // A Mac gives a new microphone grant only to a fresh process.
      offerRelaunch: relaunch || card?.offerRelaunch === true || (mac && scope.includes('mic')),
      relaunchFor,
      staleGrant: missing.length === 0 && (relaunch || card?.staleGrant === true),
      pageJsApp,
    }
    if (settingsHandoff) {
      // The user has brought the island back, as with push-to-talk, which does not activate Jarn.
      deps.whenIslandShown(() => {
        if (!paneOpening) resumePermissionCardAfterSettings()
      })
      return true
    }
    showIsland({ reason: 'permission card' })
    present(card)
    return true
  }

  function dismissPermissionCard(): void {
    card = null
    awaitingSettingsRecheck = false
    updateIsland({ permission: null })
    poll(null)
  }

  async function runWaiting(retry: CardRecord['retry']): Promise<void> {
    try {
      await retry?.()
    } catch (error) {
      console.warn('[jarn-desktop] permissions: what waited for them failed', error)
    }
  }

  /** Whether the card asks for nothing more. */
  function isSettled(record: CardRecord): boolean {
    const waitsForRelaunch = record.relaunchFor === 'screen' && states.screenGrantPendingRelaunch()
    return (
      missingFor(record).length === 0 && !record.staleGrant && record.pageJsApp === null && !waitsForRelaunch
    )
  }

  function finish({ retry }: CardRecord): void {
    dismissPermissionCard()
    void runWaiting(retry)
  }

  /** Closes the card once all its permissions are granted. */
  async function recheckAndUpdate(force = false): Promise<void> {
    if (settingsHandoff || (awaitingSettingsRecheck && !force)) return
    const record = card
    const revision = settingsHandoffRevision
    const handedOff = () => settingsHandoff || revision !== settingsHandoffRevision

    const { screenCaptureError } = await states.refreshPermissionState(force)
    if (handedOff()) return
    const screenGranted = states.permissionWords().screen === 'granted'
    if (force && mac && screenGranted && deps.screenCaptureAllowed()) {
      const asksForScreen = card !== null && card === record && card.scope.includes('screen')
      if (screenCaptureError || asksForScreen) await states.recheckScreenCapture()
    }
    if (handedOff()) return
    if (force) awaitingSettingsRecheck = false
    if (card === null || card !== record) return
    if (isSettled(card)) finish(card)
    else present(card)
  }

  /** Ends the visit to System Settings once the ask that waits can go on. */
  async function recheckInSettings(): Promise<void> {
    if (!card?.retry) {
      poll(null)
      return
    }
    const revision = settingsHandoffRevision
    await states.refreshPermissionState()
    if (!settingsHandoff || revision !== settingsHandoffRevision) return
    if (!card?.retry || !isSettled(card) || !states.accessibilityTrusted()) return
    settingsHandoff = false
    runSteps('coming back from System Settings', ...comeBack.splice(0))
    finish(card)
  }

  /** Ends the hand-off to System Settings. Returns true when that restored the card. */
  function resumePermissionCardAfterSettings(): boolean {
    if (!settingsHandoff) return false
    settingsHandoff = false
    runSteps('coming back from System Settings', ...comeBack.splice(0))
    if (card === null) {
      awaitingSettingsRecheck = false
      return false
    }
    showIsland({ reason: 'permission card' })
    updateIsland({ permission: buildPayload(card) })
    void recheckAndUpdate(true)
    return true
  }

  return {
    /**
     * Asks for permissions, merging the request into a card that is already shown. Returns whether a card is
     * shown.
     */
    surfacePermissionCard,
    dismissPermissionCard,
    recheckAndUpdate,
    resumePermissionCardAfterSettings,

    /** To be called when the user turns to Jarn: they may have been to System Settings. */
    recheckOnReturn(): void {
      // Focus moves between Jarn's windows while they are being hidden for the settings.
      if (paneOpening || resumePermissionCardAfterSettings()) return
      // A click on the card gives Jarn the focus too: a mere suggestion must not vanish under it.
      if (card && missingFor(card).length > 0) void recheckAndUpdate(true)
    },

    /** Opens System Settings. `prepareWindows` hides Jarn's windows and returns a function that restores them. */
    async openPermissionSettingsHandoff(
      pane: PermissionPane,
      prepareWindows: () => () => void,
    ): Promise<{ ok: boolean }> {
      settingsHandoff = true
      settingsHandoffRevision += 1
      awaitingSettingsRecheck = true
      const revision = settingsHandoffRevision
      poll(card?.retry ? POLL_MS : null)
      paneOpening = true
      let result: OpenedPane = { opened: false, exact: false }
      try {
        updateIsland({ permission: null })
        comeBack.push(prepareWindows())
        result = await deps.launchPermissionPane(pane)
      } catch (error) {
        console.warn(`[jarn-desktop] permissions: System Settings could not be opened for ${pane}`, error)
      }
      if (revision === settingsHandoffRevision) {
        paneOpening = false
        if (!result.opened) resumePermissionCardAfterSettings()
      }
      return { ok: result.exact }
    },

    /** Asks for the restart that a granted Screen Recording waits for. */
    async surfaceScreenPendingRelaunchCard(): Promise<boolean> {
      if (!mac) return false
      await states.refreshPermissionState()
      if (!states.screenGrantPendingRelaunch()) return false
      return surfacePermissionCard({
        scope: ['screen'],
        relaunch: true,
        relaunchFor: 'screen',
        reason: SCREEN_PENDING_REASON,
      })
    },
    /**
     * To be called when an ask begins. Its answer takes the place of a card that asked for the microphone or for what an
     * earlier ask needed.
     */
    noteAskBegun(): void {
      if (card) card.retry = undefined
      if (card?.scope.join() === 'mic' || card?.relaunchFor === 'ax') dismissPermissionCard()
    },
    /** Whether the user was sent to System Settings and has not come back. */
    isInSettings: () => settingsHandoff,
    /** Runs `retry` once the user has allowed what an ask lacked, unless the card for it is closed before. */
    retryAskWhenAllowed(retry: () => unknown): void {
      if (card?.relaunchFor !== 'ax') return
      card.retry = retry
      if (settingsHandoff) poll(POLL_MS)
      setTimeout(() => {
        if (card?.retry === retry) card.retry = undefined
      }, ASK_WAITS_MS).unref()
    },
    surfaceMicPermissionCard: () => surfacePermissionCard({ scope: ['mic'], reason: MIC_REASON }),
    /** The system says that the microphone is granted, and this process still doesn't get it. */
    surfaceMicStaleGrantCard: () =>
      surfacePermissionCard({ scope: ['mic'], relaunch: true, relaunchFor: 'mic', reason: MIC_STALE_REASON }),

    /** Suggests Automation, once for each application and once in general. */
    surfaceAutomationSoftPrompt(caller: string, app?: string): boolean {
      const key = app ? `app:${app}` : 'any'
      if (!mac || card || automationPrompts.has(key)) return false
      if (!app && (automationPrompts.size > 0 || states.automationHint() === 'granted')) return false
      const reason = app
        ? `Jarn can't control ${app} yet. Turn on ${app} for ${deps.countedApp()} in Privacy and Security, Automation, so clicks there are precise.`
        : 'Turn on Automation to make Jarn’s clicks more precise in your browser.'
      automationPrompts.add(key)
      if (!surfacePermissionCard({ automation: true, reason })) return false
      console.log(`[jarn-desktop] permissions: suggested Automation for ${app ?? 'browsers'} (${caller})`)
      return true
    },

    /** Suggests that a browser lets Jarn run scripts in its pages, once for each browser. */
    surfacePageJsPrompt(app: string, { enabled }: { enabled?: () => boolean } = {}): boolean {
      if (!mac || card || pageJsPrompts.has(app) || enabled?.() === false) return false
      pageJsPrompts.add(app)
      return surfacePermissionCard({
        pageJs: app,
        reason: `Jarn is reading this ${app} page from Accessibility, so some clicks use the mouse.`,
      })
    },
    /** The browser lets Jarn run scripts now: the card no longer asks for it. */
    resolvePageJsPrompt(app: string): void {
      if (card?.pageJsApp !== app) return
      card = { ...card, pageJsApp: null }
      void recheckAndUpdate(true)
    },
  }
}
