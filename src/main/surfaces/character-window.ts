import type { Platform } from '../../platform/platform.ts'
import type { Point, Screen } from '../../platform/screen.ts'
import type { AppWindow } from '../../platform/windows.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import { clamp } from '../../shared/util/clamp.ts'
import { registerDomainOn } from '../ipc/domain-channels.ts'
import { emitDomainEvent } from '../ipc/domain-events.ts'
import type { KeyValueStore } from '../storage/key-value-store.ts'
import { createFloatingWindow } from './floating-window.ts'
import { loadOwnPage } from './own-page.ts'
import type { PageGuard } from './page-guard.ts'

/** The window's edge; the page draws the character inside it. */
const COLLAPSED_EDGE = 90
/** A press during which the pointer moves further than this drags the character. */
const DRAG_SLOP_PX = 4
const FOLLOW_MS = 16
/** How far from the display's corner the character first sits. */
const CORNER_GAP = 24

interface CharacterWindowDeps {
  platform: Pick<Platform, 'application' | 'messages' | 'screen' | 'windows'>
  settings: KeyValueStore
  registerStealthWindow(window: AppWindow): void
  hardenPageContents: PageGuard['hardenPageContents']
  /** The user clicked the character. */
  onPressed(): void
}

function toPoint(value: unknown): Point | undefined {
  const { x, y } = (value ?? {}) as Partial<Point>
  return Number.isFinite(x) && Number.isFinite(y) ? { x: x!, y: y! } : undefined
}

function defaultRestingPos(screen: Screen): Point {
  const { x, y, width, height } = screen.primaryDisplay().workArea
  const inset = COLLAPSED_EDGE + CORNER_GAP
  return { x: x + width - inset, y: y + height - inset }
}

/** The nearest place at which the whole window is on a display. */
function clampToDisplay(screen: Screen, position: Point): Point {
  const half = COLLAPSED_EDGE / 2
  const { workArea } = screen.displayNearest({ x: position.x + half, y: position.y + half })
  const within = (value: number, from: number, length: number) =>
    Math.round(clamp(value, from, from + length - COLLAPSED_EDGE))
  return {
    x: within(position.x, workArea.x, workArea.width),
    y: within(position.y, workArea.y, workArea.height),
  }
}

function storedPosition(settings: KeyValueStore): Point | undefined {
  try {
    return toPoint(settings.get('characterPos'))
  } catch {
    return undefined
  }
}

/** Does what the user does to the character: clicks reach it, and a press that moves drags it. */
function answerPage(
  { platform: { messages, screen }, settings: store, onPressed }: CharacterWindowDeps,
  window: AppWindow,
): void {
  const { settings } = IPC_DOMAIN
  const stayOnDisplay = () => window.setBounds(clampToDisplay(screen, window.bounds()))
  const stopFollowingDisplays = screen.on('displays-changed', stayOnDisplay)
  window.on('closed', stopFollowingDisplays)
  registerDomainOn(messages, settings, 'jarn:character:pointerOver', (_event, over) =>
    window.setClickThrough(over !== true, true),
  )

  let following: NodeJS.Timeout | undefined
  let dragged = false
  /** The page doesn't always hear of a pointer that has left the window, so it can't drag by itself. */
  function followPointer(grip: Point): void {
    const from = screen.pointer()
    dragged = false
    clearInterval(following)
    following = setInterval(() => {
      const { x, y } = screen.pointer()
      dragged ||= Math.hypot(x - from.x, y - from.y) > DRAG_SLOP_PX
      if (dragged) window.setBounds({ x: x - grip.x, y: y - grip.y })
    }, FOLLOW_MS)
  }
  window.on('closed', () => clearInterval(following))
  registerDomainOn(messages, settings, 'jarn:character:hold', (_event, value) => {
    const grip = toPoint(value)
    if (grip) followPointer(grip)
  })
  registerDomainOn(messages, settings, 'jarn:character:release', () => {
    clearInterval(following)
    if (!dragged) return
    stayOnDisplay()
    const { x, y } = window.bounds()
    store.set('characterPos', { x, y })
  })
  registerDomainOn(messages, settings, 'jarn:character:press', () => {
    if (!dragged) {
      emitDomainEvent(window, settings, 'jarn:character:greet')
      onPressed()
    }
    dragged = false
  })
  registerDomainOn(messages, settings, 'jarn:character:hide', () => window.hide())
}

/** Makes the window that the character lives in and loads its page; nobody sees it until it is shown. */
export function createCharacterWindow(deps: CharacterWindowDeps, onRendererGone: () => void): AppWindow {
  const { screen, windows } = deps.platform
  const { settings } = IPC_DOMAIN
  const window = createFloatingWindow(windows, {
    title: 'Jarn',
    ...clampToDisplay(screen, storedPosition(deps.settings) ?? defaultRestingPos(screen)),
    width: COLLAPSED_EDGE,
    height: COLLAPSED_EDGE,
    focusable: false,
    // The page also speaks and listens while the character is hidden.
    page: { throttleWhenHidden: false },
  })
  deps.registerStealthWindow(window)
  window.setClickThrough(true, true)

  for (const event of ['show', 'hide'] as const) {
    window.on(event, () => emitDomainEvent(window, settings, 'jarn:characterVisible', window.isVisible()))
  }
  answerPage(deps, window)

  deps.hardenPageContents(window.page, { name: 'character', recreate: onRendererGone })
  loadOwnPage(deps.platform, window, 'index.html').catch((error) =>
    console.warn('[jarn-desktop] the character could not be loaded:', error),
  )
  return window
}

/** Without taking the focus from what the user works in. */
export function toggleCharacter(window: AppWindow): void {
  if (window.isVisible()) window.hide()
  else window.showInactive()
}
