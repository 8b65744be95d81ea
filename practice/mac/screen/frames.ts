import type { FrameState } from '../../../src/platform/chromium/protocol.ts'
import type { Rectangle } from '../../../src/platform/screen.ts'
import type { WindowLevel } from '../../../src/platform/windows.ts'
import { element } from '../apps/element.ts'
import type { FrameFacts, Pose, ScreenNews } from './calls.ts'
import { type Desk, type DeskWindow, levels } from './desk.ts'

const levelNumbers: Record<WindowLevel, number> = {
  normal: 0,
  floating: 3,
  'pop-up-menu': 101,
  'screen-saver': 1000,
}

/** Allows everything that a window's page may do, except opening windows and leaving the frame. */
const rights = [
  'allow-downloads',
  'allow-forms',
  'allow-modals',
  'allow-pointer-lock',
  'allow-same-origin',
  'allow-scripts',
]

const features = ['autoplay', 'clipboard-read', 'clipboard-write', 'fullscreen', 'speaker-selection']
/** Not for pages from outside. */
const devices = ['microphone', 'camera', 'display-capture']

interface Frame {
  window: DeskWindow
  page: HTMLIFrameElement
  state: FrameState
  facts: FrameFacts
}

export type Frames = ReturnType<typeof createFrames>

/** Jarn's windows: each a frame with a page of its own over the desktop. */
export function createFrames({ desk, tell }: { desk: Desk; tell: (news: ScreenNews) => void }) {
  const frames = new Map<number, Frame>()
  /** The frame that has the keyboard. */
  let focused: number | null = null
  let posed: Frame | undefined

  /** Whether the keyboard goes to another window with this one. `focused` changes only after the focus has moved. */
  function losesKeyboard(frame: number, { page }: Frame): boolean {
    return frame === focused && [page, document.body].includes(document.activeElement as HTMLElement)
  }

  function show(frame: Frame) {
    const { window, page, state, facts } = frame
    const { bounds, clickThrough, onTop, titleBar, transparent, shadow } = state
    const isPosed = frame === posed
    const visible = state.visible || isPosed
    const box = window.element
    // A page that has never painted paints before it is first shown, so that it can be shown at once.
    const paints = visible || !facts.painted || state.paintsHidden
    box.inert = !state.visible
    // The browser fills a frame whose colour scheme is not known yet.
    box.style.opacity = visible && (facts.painted || !transparent) ? String(state.opacity ?? 1) : '0'
    box.style.visibility = paints ? '' : 'hidden'
    box.style.pointerEvents = page.style.pointerEvents = clickThrough || !state.visible ? 'none' : ''
    box.classList.toggle('frameless', !titleBar)
    box.classList.toggle('flat', !shadow || (!titleBar && transparent === true))
    box.classList.add('of-jarn')
    box.classList.toggle('protected', state.protected)
    box.classList.toggle('posed', isPosed)
    page.style.background = transparent ? '' : 'white'
    page.style.colorScheme = facts.dark ? 'dark' : 'light'
    page.hidden = facts.crashed
    page.title = state.title
    window.setTitle(state.title)
    window.setTitleBar(titleBar)
    // Anything outside the screen can't be captured.
    window.setBounds(isPosed ? { ...bounds, x: 0, y: 0 } : bounds)
    window.setShown(state.visible && !clickThrough && state.focusable)
    window.setLevel(isPosed ? levels.cover : onTop ? levelNumbers[onTop.level] + onTop.relative : 0)
  }

  return {
    add(frame: number, microphone: boolean, state: FrameState) {
      const page = element('iframe', { name: `jarn-${frame}` })
      page.setAttribute('sandbox', rights.join(' '))
      page.allow = [...features, ...(microphone ? devices : [])].map((name) => `${name} *`).join('; ')
      const window = desk.add({
        owner: 'Jarn',
        title: state.title,
        bounds: state.bounds,
        content: page,
        close: () => tell({ kind: 'frame-closed', frame }),
        moved(bounds) {
          state.bounds = bounds
          tell({ kind: 'frame-moved', frame, bounds })
        },
      })
      const facts = { painted: false, dark: false, crashed: false }
      frames.set(frame, { window, page, state, facts })
      show(frames.get(frame)!)
    },
    change(frame: number, change: Partial<FrameState>) {
      const changed = frames.get(frame)
      if (!changed) return
      const { state, window } = changed
      const appears = change.visible && !state.visible
      Object.assign(state, change)
      show(changed)
      if (appears) window.raise()
      if (!(state.visible && state.focusable) && losesKeyboard(frame, changed)) desk.focusFront()
    },
    learn(frame: number, learnt: Partial<FrameFacts>) {
      const changed = frames.get(frame)
      if (!changed) return
      Object.assign(changed.facts, learnt)
      show(changed)
    },
    focus(frame: number) {
      const { window, state } = frames.get(frame) ?? {}
      if (window && state?.visible && state.focusable) window.focus()
    },
    raise: (frame: number) => frames.get(frame)?.window.raise(),
    setFocused(frame: number | null) {
      focused = frame
      const { window, state } = frames.get(frame ?? -1) ?? {}
      if (window && !state?.panel) desk.activate(window)
    },
    /** The frame that an element is. */
    of: (element: Element | null) => [...frames].find(([, { page }]) => page === element)?.[0] ?? null,
    remove(frame: number) {
      frames.get(frame)?.window.remove()
      frames.delete(frame)
      if (frame === focused) desk.focusFront()
      // The frame can still be the active element after a click in another one, which then loses the keyboard too.
      else if (focused !== null) frames.get(focused)?.window.focus()
    },
    /** Arranges the screen for a picture. Returns where its subject is, in the picture's pixels. */
    pose(screen: HTMLElement, pose: Pose): Rectangle {
      const before = posed
      posed = pose && 'only' in pose ? frames.get(pose.only) : undefined
      for (const frame of [before, posed]) if (frame) show(frame)
      const capture = pose && 'without' in pose ? pose : undefined
      screen.classList.toggle('without-protected', capture !== undefined)
      screen.classList.toggle('without-jarn', capture?.without === 'jarn')
      screen.classList.toggle('one-window', capture?.window !== undefined)
      for (const { id, element } of desk.windows())
        element.classList.toggle('captured', id === capture?.window)
      screen.classList.toggle('one-only', posed !== undefined)
      const { x, y, right, bottom } = (posed?.page ?? screen).getBoundingClientRect()
      const pixels = (length: number) => Math.round(length * devicePixelRatio)
      return {
        x: pixels(x),
        y: pixels(y),
        width: pixels(Math.min(right, innerWidth) - x),
        height: pixels(Math.min(bottom, innerHeight) - y),
      }
    },
  }
}
