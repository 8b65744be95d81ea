import { isVoiceStyle } from '../../../shared/ipc/settings.ts'
import { settledWithin } from '../../../shared/util/settled-within.ts'
import { asPttTrigger } from '../../../shared/voice/ptt-trigger.ts'
import { RENDERER_PLATFORM } from '../../shared/platform-wording.ts'
import { createLiveClips } from '../../shared/spoken-lines/live-clips.ts'
import { loadStageClip } from '../../shared/spoken-lines/load-stage-clip.ts'
import { platformLine } from '../../shared/spoken-lines/platform-line.ts'

const CLIP_WAIT_MS = 5000

/**
 * Says the lines of the tour that the main process runs, and reports the end of each. Returns a function that ends
 * this.
 */
export function sayTourLines({ jarn, jarnIsland }: Window): () => void {
  const clips = createLiveClips(jarn.edge.voiceClip)
  let playing: HTMLAudioElement | undefined

  async function say(line: string): Promise<void> {
    const [style, shortcut] = await Promise.all([jarn.getVoice(), jarn.getShortcut()])
    const usual = RENDERER_PLATFORM === 'win32' ? 'rctrl' : 'fn-control'
    const trigger = asPttTrigger(shortcut?.armedTrigger ?? shortcut?.trigger) ?? usual
    const { spoken } = platformLine(line, trigger)
    const source = clips.liveClip(spoken, isVoiceStyle(style) ? style : 'chill')
    const address = await settledWithin(source, CLIP_WAIT_MS, null)
    const clip =
      address && (await loadStageClip('tour', address, { onElement: () => {}, wanted: () => true }))
    if (!clip) return
    playing = clip
    const over = new Promise((resolve) => {
      for (const event of ['ended', 'pause', 'error']) clip.addEventListener(event, resolve, { once: true })
    })
    await clip.play()
    await over
  }

  const stops = [
    jarnIsland.onTourAudio((line) => {
      playing?.pause()
      say(line)
        .catch((error) => console.warn('[jarn-desktop] a line of the tour was not said:', error))
        .finally(jarnIsland.tourAudioDone)
    }),
    // The user speaks.
    jarnIsland.onUpdate(({ listening }) => {
      if (listening) playing?.pause()
    }),
  ]
  return () => {
    for (const stop of stops) stop()
    playing?.pause()
  }
}
