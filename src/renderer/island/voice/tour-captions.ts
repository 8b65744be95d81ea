import { isUserTurn } from '../../../shared/island/user-turn.ts'
import { platformLine } from '../../shared/spoken-lines/platform-line.ts'
import { talkTrigger } from './talk-trigger.ts'

/** The next line of the tour comes sooner than this. */
const LONGEST_LINE_MS = 9000

/**
 * Shows each line of the tour until the next one, also where no voice says it. An empty text removes the line. Returns
 * an unsubscribe function.
 */
export function showTourLines({ jarn, jarnIsland }: Window, show: (text: string) => void): () => void {
  let latest = ''
  let timer: ReturnType<typeof setTimeout> | undefined
  function end(): void {
    clearTimeout(timer)
    latest = ''
    show('')
  }
  const stops = [
    jarnIsland.onTourAudio(async (line) => {
      latest = line
      const { caption } = platformLine(line, await talkTrigger(jarn))
      if (latest !== line) return
      clearTimeout(timer)
      timer = setTimeout(end, LONGEST_LINE_MS)
      show(caption)
    }),
    jarnIsland.onUpdate((patch) => {
      if (isUserTurn(patch)) end()
    }),
    jarnIsland.onLeaving(end),
  ]
  return () => {
    for (const stop of stops) stop()
    clearTimeout(timer)
  }
}
