import type { AppWindow, Windows } from '../../../platform/windows.ts'
import { reportError } from '../../logging/error-reports.ts'
import { unlessDestroyed } from '../unless-destroyed.ts'

/** A window that closes by itself is recreated at most this often within the period. */
export const RESPAWN_MAX = 3
export const RESPAWN_WINDOW_MS = 60_000
/** The character is shown after this time even if its page never paints. */
export const SHOW_FALLBACK_MS = 6000

interface CharacterKeeperDeps {
  windows: Pick<Windows, 'all'>
  /** Creates the window and loads its page. The callback runs when the page's process dies. */
  createCharacterWindow(onRendererGone: () => void): AppWindow
  attachRendererLogging(window: AppWindow, name: string): void
  isAppShuttingDown(): boolean
  /** The window was shown or hidden. */
  onChange(): void
  now?(): number
}

/** Shows a window if it is hidden, and gives it the focus. */
export function bringForward(window: AppWindow | null): void {
  if (!window) return
  if (!window.isVisible()) window.show()
  window.focus()
}

/** Creates the character's window and recreates it when it or its page dies. */
export function createCharacterKeeper(deps: CharacterKeeperDeps) {
  const { windows, isAppShuttingDown, now = Date.now } = deps
  let current: AppWindow | null = null
  /** Whether the current window is or will be visible. Tracked here because a closed window can't be asked. */
  let wanted = false
  let everBuilt = false
  let respawns: number[] = []
  let gaveUp = false

  const getWindow = () => unlessDestroyed(current)

  function spawnCharacterWindow(showAgain = false): AppWindow {
    const window = deps.createCharacterWindow(() => replaceDead(window))
    everBuilt = true
    current = window
    wanted = showAgain
    deps.attachRendererLogging(window, 'character')
    window.on('ready-to-show', () => {
      if (wanted && !window.isVisible()) window.showInactive()
    })
    watch(window)
    return window
  }

  function replaceDead(window: AppWindow): void {
    if (window !== current) return
    const showAgain = wanted || window.isVisible()
    current = null
    window.destroy()
    spawnCharacterWindow(showAgain)
  }

  function watch(window: AppWindow): void {
    for (const event of ['show', 'hide'] as const) {
      window.on(event, () => {
        if (window !== current) return
        wanted = window.isVisible()
        deps.onChange()
      })
    }
    window.on('closed', () => {
      if (window !== current) return
      current = null
      if (!isAppShuttingDown()) setImmediate(respawn)
    })
  }

  function respawn(): void {
    if (current || isAppShuttingDown() || windows.all().length === 0) return
    respawns = respawns.filter((at) => now() - at < RESPAWN_WINDOW_MS)
    if (respawns.length >= RESPAWN_MAX) {
      giveUp()
      return
    }
    respawns.push(now())
    console.warn('[jarn-desktop] the character window was closed; building it again')
    spawnCharacterWindow(wanted)
  }

  function giveUp(): void {
    if (gaveUp) return
    gaveUp = true
    console.error(
      `[jarn-desktop] the character window closed ${RESPAWN_MAX + 1} times in ${RESPAWN_WINDOW_MS / 1000}s; not building it again until Jarn is opened`,
    )
    reportError('character window keeps closing; respawn stopped', {
      where: 'character.respawn_stopped',
      data: { respawns: String(respawns.length), windowMs: String(RESPAWN_WINDOW_MS) },
    })
  }

  return {
    getWindow,

    /** For when the user opens Jarn: recreates a missing window, ignoring the respawn limit. */
    live(): AppWindow | null {
      const window = getWindow()
      return window || !everBuilt || isAppShuttingDown() ? window : spawnCharacterWindow()
    },

    /** Builds the first window and shows it once it has painted, unless the user still has to be welcomed. */
    open(onboarded: boolean): void {
      let settled = false
      function settleCharacter(why: string): void {
        if (settled) return
        settled = true
        clearTimeout(fallback)
        const window = getWindow()
        if (!window) return
        if (onboarded) window.show()
        else console.log('[jarn-desktop] character window held back until onboarding completes')
        if (why !== 'ready-to-show') {
          console.warn(`[jarn-desktop] character: settled via ${why} (ready-to-show did not fire)`)
        }
      }
      const fallback = setTimeout(settleCharacter, SHOW_FALLBACK_MS, 'timeout').unref()
      spawnCharacterWindow().on('ready-to-show', () => settleCharacter('ready-to-show'))
    },
  }
}
