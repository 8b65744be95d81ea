import { isVoiceStyle } from '../../../shared/ipc/settings.ts'
import { isUserTurn } from '../../../shared/island/user-turn.ts'
import { settledWithin } from '../../../shared/util/settled-within.ts'
import { createLiveClips } from '../../shared/spoken-lines/live-clips.ts'
import { loadStageClip } from '../../shared/spoken-lines/load-stage-clip.ts'
import { platformLine } from '../../shared/spoken-lines/platform-line.ts'
import { talkTrigger } from './talk-trigger.ts'

const CLIP_WAIT_MS = 5000

/**
 * Says the lines of the tour that the main process runs, and reports the end of each. Returns a function that ends
 * this.
 */
export function sayTourLines({ jarn, jarnIsland }: Window): () => void {
  const clips = createLiveClips(jarn.edge.voiceClip)
  /** Aborted when the latest line must not be heard any more. */
  let latest = new AbortController()

  async function say(line: string, signal: AbortSignal): Promise<void> {
    const [style, trigger] = await Promise.all([jarn.getVoice(), talkTrigger(jarn)])
    const { spoken } = platformLine(line, trigger)
    const source = clips.liveClip(spoken, isVoiceStyle(style) ? style : 'chill')
    const address = await settledWithin(source, CLIP_WAIT_MS, null)
    const wanted = () => !signal.aborted
    const clip =
      address && wanted() && (await loadStageClip('tour', address, { onElement: () => {}, wanted }))
    if (!clip || !wanted()) return
    signal.addEventListener('abort', () => clip.pause(), { once: true })
    const over = new Promise((resolve) => {
      for (const event of ['ended', 'pause', 'error']) clip.addEventListener(event, resolve, { once: true })
    })
    await clip.play()
    await over
  }

  const stops = [
    jarnIsland.onTourAudio((line) => {
      latest.abort()
      const mine = new AbortController()
      latest = mine
      say(line, mine.signal)
        .catch((error) => console.warn('[jarn-desktop] a line of the tour was not said:', error))
        // The main process no longer waits for an earlier line.
        .finally(() => mine === latest && jarnIsland.tourAudioDone())
    }),
    jarnIsland.onUpdate((patch) => {
      if (isUserTurn(patch)) latest.abort()
    }),
    jarnIsland.onLeaving((isLeaving) => {
      if (isLeaving) latest.abort()
    }),
  ]
  return () => {
    for (const stop of stops) stop()
    latest.abort()
  }
}
