import type { AppWindow, Windows } from '../../../platform/windows.ts'
import { reportError } from '../../logging/error-reports.ts'
import { unlessDestroyed } from '../unless-destroyed.ts'

/** This many times in this time, a window that closed by itself is built again. */
export const RESPAWN_MAX = 3
export const RESPAWN_WINDOW_MS = 60_000
/** A page that never paints must not keep the character away. */
export const SHOW_FALLBACK_MS = 6000

interface CharacterKeeperDeps {
  windows: Pick<Windows, 'all'>
  /** Makes the window and loads its page; the callback hears when the page's process died. */
  createCharacterWindow(onRendererGone: () => void): AppWindow
  attachRendererLogging(window: AppWindow, name: string): void
  isAppShuttingDown(): boolean
  now?(): number
}

export type CharacterKeeper = ReturnType<typeof createCharacterKeeper>

/** Shows a window if it is hidden, and gives it the focus. */
export function bringForward(window: AppWindow | null): void {
  if (!window) return
  if (!window.isVisible()) window.show()
  window.focus()
}

/** Builds the character's window and keeps it there, whatever becomes of it or its page. */
export function createCharacterKeeper(deps: CharacterKeeperDeps) {
  const { windows, isAppShuttingDown, now = Date.now } = deps
  let current: AppWindow | null = null
  /** The current window is on screen, or will be once it has painted. A closed window no longer tells. */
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
        if (window === current) wanted = window.isVisible()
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

    /** For when the user opens Jarn: builds the window again if it is gone, however often that was done. */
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
