import type { Platform } from '../../../../platform/platform.ts'
import type { AppWindow } from '../../../../platform/windows.ts'
import { type Frame, frameOf, pointInside } from '../../../../shared/desktop/frame.ts'
import { isDragPermission } from '../../../../shared/setup/drag-permissions.ts'
import { pause } from '../../../../shared/util/pause.ts'
import { createFloatingWindow } from '../../../surfaces/floating-window.ts'
import { ownPageAddress } from '../../../surfaces/own-page.ts'
import type { PageGuard } from '../../../surfaces/page-guard.ts'
import { resourceCandidates } from '../../../surfaces/resource-files.ts'
import { CARD_SIZE, cornerOf, placeBesideSettings } from './placement.ts'

const FIND_SETTINGS_MS = 250
const FIND_SETTINGS_MAX_MS = 4000
const FOLLOW_MS = 300
/** A card that is off by less stays where it is. */
const FOLLOW_SLOP_PX = 2
/** For this time after a drag began, Jarn gives the front back to System Settings. */
export const DRAG_REFRONT_MS = 8000

export interface DragCardDeps {
  platform: Pick<Platform, 'application' | 'images' | 'os' | 'screen' | 'windows'>
  hardenPageContents: PageGuard['hardenPageContents']
  registerStealthWindow(window: AppWindow): void
  /** Returns null while System Settings has no window. */
  findSettings(): Promise<Frame | null>
  focusSettings(): Promise<unknown>
  isSetupActive(): boolean
  /** The app whose entry in the system's settings counts for Jarn. */
  countedApp(): string
  now?(): number
}

export type DragCard = ReturnType<typeof createDragCard>

/** The card beside System Settings from which the user drags Jarn into a permission's list. */
export function createDragCard(deps: DragCardDeps) {
  const { application, images, os, screen, windows } = deps.platform
  const { now = Date.now } = deps
  let card: AppWindow | null = null
  /** A show that was overtaken by another one gives up. */
  let turn = 0
  let follow: NodeJS.Timeout | undefined
  let settings: Frame | null = null
  let draggedAt: number | undefined

  async function place() {
    const found = await deps.findSettings().catch(() => null)
    if (!found) return null
    settings = found
    const centre = { x: found.x + found.w / 2, y: found.y + found.h / 2 }
    return placeBesideSettings(found, screen.displayNearest(centre).workArea)
  }

  function create(): AppWindow {
    const window = createFloatingWindow(windows, {
      title: 'Add Jarn',
      ...CARD_SIZE,
      focusable: false,
      page: { name: 'drag-card' },
    })
    window.setAlwaysOnTop(true, 'floating')
    deps.hardenPageContents(window.page, { name: 'drag-helper' })
    deps.registerStealthWindow(window)
    window.on('closed', () => {
      if (card === window) card = null
    })
    card = window
    return window
  }

  async function followSettings(mine: number): Promise<void> {
    const to = await place()
    if (!to || mine !== turn || !card?.isVisible()) return
    const { x, y } = card.bounds()
    if (Math.abs(to.x - x) > FOLLOW_SLOP_PX || Math.abs(to.y - y) > FOLLOW_SLOP_PX) card.setBounds(to)
  }

  function hideDragHelper(): void {
    turn++
    clearInterval(follow)
    draggedAt = undefined
    card?.destroy()
    card = null
  }

  const isDragHelperUp = () => card?.isVisible() ?? false

  return {
    hideDragHelper,
    isDragHelperUp,

    /** Returns where System Settings is; null if it was not found or the card is of no use. */
    async showDragHelper(permission: string): Promise<Frame | null> {
      if (os.name !== 'darwin' || !isDragPermission(permission) || deps.countedApp() !== 'Jarn') return null
      const mine = ++turn
      clearInterval(follow)
      draggedAt = undefined
      settings = null
      let at = await place()
      for (let waited = 0; !at && waited < FIND_SETTINGS_MAX_MS; waited += FIND_SETTINGS_MS) {
        await pause(FIND_SETTINGS_MS)
        if (mine !== turn) return null
        at = await place()
      }
      if (mine !== turn) return null
      if (!at) console.log('[jarn-stage] drag helper: System Settings not found, card in the corner')

      const window = card ?? create()
      window.setBounds(at ?? cornerOf(screen.displayNearest(screen.pointer()).workArea))
      await window.load(`${ownPageAddress(deps.platform, 'drag-card')}#perm=${permission}`).catch(() => {})
      if (mine !== turn || card !== window) return null
      if (!window.isVisible()) window.showInactive()
      console.log(`[jarn-stage] drag helper up for ${permission}`)
      follow = setInterval(followSettings, FOLLOW_MS, mine)
      return settings
    },

    /** The user drags the row of the card. */
    dragApp(): void {
      if (!card || !deps.isSetupActive()) return
      draggedAt = now()
      const icon = resourceCandidates(deps.platform, 'icons', 'icon.png')
        .map(images.fromFile)
        .find((image) => image !== null)
      if (!icon) {
        console.warn('[jarn-stage] drag helper: no bundled icon, drag not started')
        return
      }
      try {
        card.page.dragFile(application.paths.bundle, icon)
      } catch (error) {
        console.warn('[jarn-stage] drag helper: startDrag failed', error)
      }
    },

    async showAppInFinder(): Promise<void> {
      if (deps.isSetupActive()) await os.showInFolder(application.paths.bundle)
    },

    /** True while the pointer carries Jarn over System Settings, which must stay in front. */
    shouldRefrontSettings(): boolean {
      if (!card || !isDragHelperUp() || draggedAt === undefined || now() - draggedAt >= DRAG_REFRONT_MS)
        return false
      const pointer = screen.pointer()
      return [settings, frameOf(card.bounds())].some((frame) => frame !== null && pointInside(pointer, frame))
    },

    /** macOS makes Jarn the active application when the user drags out of its window. */
    giveFrontBack(): void {
      console.log('[jarn-stage] Jarn came forward during a drag from the card: System Settings back in front')
      deps.focusSettings().catch(() => {})
    },
  }
}
