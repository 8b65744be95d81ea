import { existsSync } from 'node:fs'
import type { Platform } from '../../../../platform/platform.ts'
import type { Rectangle } from '../../../../platform/screen.ts'
import type { AppWindow } from '../../../../platform/windows.ts'
import { bootAdditionalArguments } from '../../../ipc/boot-snapshot.ts'
import { reportError } from '../../../logging/error-reports.ts'
import { attachRendererLogging } from '../../../logging/log.ts'
import { ownPageAddress } from '../../../surfaces/own-page.ts'
import type { PageGuard } from '../../../surfaces/page-guard.ts'
import { centerOf } from '../../../surfaces/rectangles.ts'
import { resourceCandidates } from '../../../surfaces/resource-files.ts'
import { revealAndRetry } from '../reveal-and-retry.ts'
import { parkingSpot, placeOn, WIN_H, WIN_W } from './placement.ts'
import { createSlide } from './slide.ts'

const SHOW_FALLBACK_MS = 4000
const LOAD_RETRY_MS = 800
/** When the video shows what Jarn then really does, in seconds. */
const CUES = { terminal: 5, replit: 10, rls: 15 }
/** How long the video waits at a cue. */
const HOLD_MS = 9000

export interface WelcomeVideoDeps {
  platform: Pick<Platform, 'application' | 'os' | 'screen' | 'windows'>
  hardenPageContents: PageGuard['hardenPageContents']
  registerStealthWindow(window: AppWindow): void
  /** The beats that Jarn plays on the user's own desktop. */
  demo: {
    runFounderDemoCue(cue: string): void
    /** Lets every beat run again. */
    resetFounderDemo(): void
    closeOpened(): Promise<void>
    /** Ends a live conversation, so that the video has the sound to itself. */
    silenceVoiceForFounderVideo(): void
  }
}

export type WelcomeVideo = ReturnType<typeof createWelcomeVideo>

/** A small floating card that plays a video of what Jarn does, while Jarn does it. */
export function createWelcomeVideo(deps: WelcomeVideoDeps) {
  const { platform, demo } = deps
  const { application, os, screen, windows } = platform
  const slideTo = createSlide()
  let current: AppWindow | null = null
  let onDone: (() => void) | undefined
  /** The video's address. Undefined until it was looked for, and null when it is missing. */
  let video: string | null | undefined

  function welcomeVideoUrl(): string | null {
    if (video !== undefined) return video
    const candidates = resourceCandidates(platform, 'video', 'welcome.mov')
    const file = candidates.find((candidate) => existsSync(candidate))
    video = file ? windows.fileAddress(file) : null
    if (!video) {
      console.error(
        `[jarn-desktop] welcome-video: welcome.mov NOT FOUND — the welcome card will not open. Tried:\n    ${candidates.join('\n    ')}`,
      )
      reportError('welcome video asset not found at any candidate path', {
        where: 'welcome_video.asset_missing',
        data: { candidates: candidates.length, packaged: application.packaged },
      })
    }
    return video
  }

  /** Hands the screen back to whoever opened the card. */
  function settleWelcomeVideoDone(why: string): void {
    const done = onDone
    onDone = undefined
    if (!done) return
    void demo.closeOpened()
    console.log(`[jarn-desktop] welcome-video: done (${why}) — handing the screen back`)
    setImmediate(() => {
      try {
        done()
      } catch (error) {
        console.warn('[jarn-desktop] welcome-video: the done handler threw', error)
      }
    })
  }

  function end(window: AppWindow, why: string): void {
    settleWelcomeVideoDone(why)
    window.destroy()
  }

  /** The page reports by changing its own fragment. */
  function take(window: AppWindow, address: string): void {
    const [, kind, value = ''] = /#(cue|done)=([a-z-]+)$/.exec(address) ?? []
    if (kind === 'cue') demo.runFounderDemoCue(value)
    if (kind !== 'done') return
    const log = value === 'ended' || value === 'closed' ? console.log : console.error
    log(`[jarn-desktop] welcome-video: renderer signalled done=${value}`)
    end(window, `renderer signalled done=${value}`)
  }

  function create(src: string, at: { x: number; y: number }, onDesktop: boolean): void {
    const window = windows.create({
      title: 'Welcome to Jarn',
      ...at,
      width: WIN_W,
      height: WIN_H,
      show: false,
      frame: false,
      transparent: true,
      shadow: false,
      resizable: false,
      maximizable: false,
      fullscreenable: false,
      skipTaskbar: true,
      page: { name: 'welcome', bootArguments: bootAdditionalArguments(), playWithoutGesture: true },
    })
    current = window
    window.setAlwaysOnTop(true, 'floating')
    attachRendererLogging(window, 'welcome')
    deps.hardenPageContents(window.page, { name: 'welcome' })
    deps.registerStealthWindow(window)
    const load = revealAndRetry({
      window,
      label: 'welcome-video',
      system: os.name,
      showAfterMs: SHOW_FALLBACK_MS,
      retryDelaysMs: [LOAD_RETRY_MS],
      reveal: () => window.showInactive(),
      failed: (failure) =>
        end(
          window,
          failure.kind === 'load'
            ? `renderer failed to load again after retry (${failure.error})`
            : `renderer process gone (${failure.reason})`,
        ),
    })
    window.page.on('moved-within', (address) => take(window, address))
    window.on('closed', () => {
      if (current !== window) return
      current = null
      settleWelcomeVideoDone('the window was closed')
    })
    const cues = Object.entries(onDesktop ? CUES : {}).map(([cue, seconds]) => `${seconds}:${cue}`)
    const place = `src=${encodeURIComponent(src)}&cues=${encodeURIComponent(cues.join())}&hold=${HOLD_MS}`
    void load(`${ownPageAddress(platform, 'welcome')}#${place}`)
  }

  return {
    /**
     * Plays the video on the display of `anchor`, and calls `done` once when it is over. Without `onDesktop`, Jarn does
     * nothing meanwhile.
     */
    showWelcomeVideo(anchor: Rectangle, onDesktop: boolean, done: () => void): void {
      onDone = done
      const address = welcomeVideoUrl()
      if (!address) {
        settleWelcomeVideoDone('there is no video to play')
        return
      }
      demo.silenceVoiceForFounderVideo()
      const at = placeOn(screen.displayNearest(centerOf(anchor)))
      if (current) {
        current.setBounds(at)
        current.showInactive()
        return
      }
      demo.resetFounderDemo()
      create(address, at, onDesktop)
    },

    /** Moves the card out of the way of a beat. */
    parkWelcomeVideoAside(): void {
      if (!current?.isVisible()) return
      try {
        const { workArea } = screen.displayNearest(centerOf(current.bounds()))
        const corner = parkingSpot(workArea)
        console.log(`[jarn-desktop] welcome-video: sliding to the top-right corner (${corner.x},${corner.y})`)
        current.setAlwaysOnTop(true, 'screen-saver')
        current.moveToTop()
        slideTo(current, corner)
      } catch (error) {
        // The beat that asked for it goes on.
        console.warn('[jarn-desktop] welcome-video: could not park the card aside', error)
      }
    },

    destroyWelcomeVideo: (): void => current?.destroy(),
  }
}
