/*
 * Copies the end of a terminal's output into the page of a small window, which stays hidden until
 * its page has loaded or failed to. A timer drives the refresh, which asks for the current source
 * each time, so the owner can switch terminals without a new window. The page gets only the parts
 * that changed since the last refresh. The owner must call close, which stops the timer and
 * destroys the window.
 */
import type { Platform } from '../../../../platform/platform.ts'
import type { AppWindow } from '../../../../platform/windows.ts'
import type { Frame } from '../../../../shared/desktop/frame.ts'
import { attempt } from '../../../../shared/util/attempt.ts'
import { unrefTimer } from '../../../../shared/util/unref-timer.ts'
import { loadOwnPage } from '../../../surfaces/own-page.ts'
import type { PageGuard } from '../../../surfaces/page-guard.ts'
import type { Stealth } from '../../../surfaces/stealth.ts'
import { terminalViewText } from './terminal-text.ts'

const TERMINAL_VIEW_REFRESH_MS = 500

export interface TerminalViewDeps {
  platform: Pick<Platform, 'application' | 'windows'>
  surfaces: Pick<PageGuard, 'hardenPageContents'> & Pick<Stealth, 'registerStealthWindow'>
  redact(text: string): string
}

export interface TerminalSource {
  title: string
  /** The start and the end of the output. */
  read(): string
}

interface TerminalViewOptions {
  rect: Frame
  /** The worker's name. */
  label: string
  /** The terminal that is shown now. */
  source(): TerminalSource
}

export interface TerminalView {
  /** Resolves once the window is shown, or its page could not be loaded. */
  ready: Promise<void>
  close(): void
}

function createWindow(
  { platform, surfaces }: TerminalViewDeps,
  { rect, label }: TerminalViewOptions,
): AppWindow {
  const window = platform.windows.create({
    title: `${label}: terminal`,
    x: rect.x,
    y: rect.y,
    width: rect.w,
    height: rect.h,
    show: false,
    frame: false,
    focusable: false,
    skipTaskbar: true,
    resizable: false,
    movable: false,
    minimizable: false,
    maximizable: false,
    fullscreenable: false,
    page: { name: 'terminal-view', bootArguments: [], bridge: false },
  })
  // These three calls come before the page is loaded and while the window is still hidden, because
  // loading starts only after this function has returned.
  window.setClickThrough(true)
  surfaces.hardenPageContents(window.page, { name: 'terminal-view' })
  surfaces.registerStealthWindow(window)
  return window
}

/** Shows the output of a worker's terminal in a window that takes neither clicks nor the keyboard. */
export function createCrewTerminalView(deps: TerminalViewDeps, options: TerminalViewOptions): TerminalView {
  const { redact } = deps
  const { rect, label, source } = options
  const window = createWindow(deps, options)
  // The texts last handed to the page, against which each refresh compares.
  const sent = { head: '', tail: '' }
  let isLoaded = false

  function refresh(): void {
    if (!isLoaded || window.isDestroyed()) return
    const { title, read } = source()
    const output = attempt(read)
    // Without an output the page keeps what it has, and the next tick tries again.
    if (output === undefined) return
    const head = redact(`${label} · ${title} (read-only)`)
    const tail = terminalViewText(output, redact)
    // Stringifying makes each text a quoted literal, so quotes and line breaks in the output
    // cannot end the call early: a"b is sent as "a\"b". With the same title and new output, only
    // the tail call is left.
    const calls = [
      head !== sent.head && `__jarnHead(${JSON.stringify(head)})`,
      tail !== sent.tail && `__jarnTail(${JSON.stringify(tail)})`,
    ].filter(Boolean)
    if (calls.length === 0) return
    Object.assign(sent, { head, tail })
    window.page.run(calls.join(';')).catch(() => {})
  }

  async function show(): Promise<void> {
    await loadOwnPage(deps.platform, window).catch((error) =>
      console.warn('[jarn-crew] the terminal view could not be loaded:', error),
    )
    // The view may have been closed while its page was loading. A failed load is only logged, and
    // the window is still shown.
    if (window.isDestroyed()) return
    isLoaded = true
    window.setBounds({ x: rect.x, y: rect.y, width: rect.w, height: rect.h })
    window.showInactive()
    refresh()
  }

  const timer = setInterval(refresh, TERMINAL_VIEW_REFRESH_MS)
  unrefTimer(timer)
  return {
    ready: show(),
    close(): void {
      clearInterval(timer)
      // Giving up closes the view, and the worker's own close does so again, so a second call must
      // find nothing left to destroy.
      if (!window.isDestroyed()) window.destroy()
    },
  }
}
