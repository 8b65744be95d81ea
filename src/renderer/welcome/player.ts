/*
 * Runs the welcome video from its first attempt to play until a single final report. Media events
 * drive it: time updates fire the cues, each of which may pause the video for a while, and the
 * end, an error, the close button or the watchdog all lead to `done`. The flag `isOver` is shared
 * by all of these, so that nothing is reported or resumed after the end.
 */
import { messageOf } from '../../shared/util/message-of.ts'
import type { Cue } from './address.ts'

export const START_WATCHDOG_MS = 15_000

type DoneReason = 'ended' | 'closed' | 'error' | 'stalled'

interface PlayerOptions {
  src: string | null
  cues: Cue[]
  holdMs: number
  /** Receives "cue=NAME" and "done=REASON". */
  report(text: string): void
}

/** Plays the video, fires its cues and reports once how it ended. */
export function playWelcome(page: Document, { src, cues, holdMs, report }: PlayerOptions): void {
  const video = page.querySelector<HTMLVideoElement>('#video')
  // Holds names, not times, so of two cues with the same name only the first fires.
  const fired = new Set<string>()
  let isOver = false
  let hold: number | undefined
  // Runs out unless the first frame loads or `done` is called before.
  const watchdog = window.setTimeout(() => {
    console.error(
      `[jarn-welcome] no frame after ${START_WATCHDOG_MS}ms (readyState=${video?.readyState ?? -1}, networkState=${video?.networkState ?? -1}) — closing rather than leaving a blank card`,
    )
    done('stalled')
  }, START_WATCHDOG_MS)

  function done(reason: DoneReason): void {
    // One failure can arrive twice, as a media error and as a rejected `play()`. Only the first
    // reason is reported.
    if (isOver) return
    isOver = true
    clearTimeout(watchdog)
    clearTimeout(hold)
    if (video) {
      video.pause()
      video.muted = true
    }
    report(`done=${reason}`)
  }

  if (!video) {
    console.error('[jarn-welcome] page markup missing (#video / #card) — nothing to play')
    done('error')
    return
  }
  if (!src) {
    console.error(`[jarn-welcome] no video src in ${JSON.stringify(location.hash)} — nothing to play`)
    done('error')
    return
  }
  const player = video

  function syncSound(): void {
    const isMuted = player.muted || player.volume === 0
    const show = (id: string, on: boolean) => page.querySelector(id)?.toggleAttribute('hidden', !on)
    show('#icon-sound-on', !isMuted)
    show('#icon-sound-off', isMuted)
    page.querySelector('#sound')?.setAttribute('aria-label', isMuted ? 'Unmute' : 'Mute')
    page.querySelector('#sound-label')!.textContent = isMuted ? 'Unmute' : ''
  }

  /** Pauses the video so that the user can see what Jarn does. */
  function holdAt(name: string): void {
    if (holdMs === 0 || isOver) return
    // When two cues fire in the same time update, the second restarts the timer. The video then
    // pauses for one hold, not two.
    clearTimeout(hold)
    player.pause()
    console.log(`[jarn-welcome] holding ${holdMs}ms at cue ${name} so the action can be seen`)
    hold = window.setTimeout(() => {
      if (isOver) return
      player
        .play()
        .catch((error) =>
          console.warn(`[jarn-welcome] could not resume after the ${name} hold (${messageOf(error)})`),
        )
    }, holdMs)
  }

  function fireCues(): void {
    for (const { name, at } of cues) {
      // Time updates come at irregular moments, so a cue fires at the first one at or past its
      // time: a cue at 5 s may fire at 5.2 s. The later updates also pass this time, and `fired`
      // keeps them from repeating it.
      if (isOver || fired.has(name) || player.currentTime < at) continue
      fired.add(name)
      console.log(`[jarn-welcome] cue ${name} at ${player.currentTime.toFixed(2)}s (scheduled ${at}s)`)
      report(`cue=${name}`)
      holdAt(name)
    }
  }

  // Tries with sound first, then muted, since browsers may refuse to autoplay with sound. A second
  // refusal rejects the promise, and the caller ends with an error.
  async function start(): Promise<void> {
    try {
      await player.play()
    } catch (error) {
      // Pausing in `done` rejects a `play()` that is still pending, and that must not start the
      // video again.
      if (isOver) return
      console.warn(`[jarn-welcome] autoplay with sound refused (${messageOf(error)}) — retrying muted`)
      player.muted = true
      syncSound()
      await player.play()
    }
  }

  // From here on there is a picture to show, so a blank card is no longer possible.
  player.addEventListener('loadeddata', () => clearTimeout(watchdog))
  if (cues.length === 0)
    console.warn('[jarn-welcome] no demo cues in the hash — the video will play with no actions')
  player.addEventListener('timeupdate', fireCues)
  player.addEventListener('ended', () => done('ended'))
  player.addEventListener('error', () => {
    const { code = '?', message = '' } = player.error ?? {}
    console.error(
      `[jarn-welcome] media error code=${code} message=${JSON.stringify(message)} src=${JSON.stringify(player.currentSrc)} (a message that names the URL safety check means a blocked file URL, not a codec)`,
    )
    done('error')
  })
  page.querySelector('#close')?.addEventListener('click', () => done('closed'))
  page.querySelector('#sound')?.addEventListener('click', () => {
    player.muted = !player.muted
    if (!player.muted && player.paused && !isOver) player.play().catch(() => {})
    syncSound()
  })

  // Set after the listeners are in place, so that they get every event of the load.
  player.src = src
  syncSound()
  start().catch((error) => {
    console.error(`[jarn-welcome] muted playback refused too (${messageOf(error)})`)
    done('error')
  })
}
