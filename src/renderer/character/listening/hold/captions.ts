import type { LiveCaptions } from '../../../shared/microphone/streaming/live-captions.ts'

const CAPTIONS_MAX_MS = 60_000
const CAPTIONS_LINGER_MS = 2500

interface CaptionsDeps {
  start(onText: (text: string) => void): Promise<LiveCaptions | null>
  /** An empty text clears the caption. */
  push(text: string): void
}

export type PttCaptions = ReturnType<typeof createPttCaptions>

/** The live captions of one hold at a time. */
export function createPttCaptions({ start, push }: CaptionsDeps) {
  let generation = 0
  let open: LiveCaptions | null = null
  /** The time limit while captions run, and the linger after they stop. */
  let timer: ReturnType<typeof setTimeout> | undefined

  function close(): void {
    generation += 1
    clearTimeout(timer)
    open?.stop()
    open = null
  }

  function stop(): void {
    close()
    timer = setTimeout(push, CAPTIONS_LINGER_MS, '')
  }

  return {
    async start(): Promise<void> {
      close()
      const own = generation
      push('')
      timer = setTimeout(stop, CAPTIONS_MAX_MS)
      const captions = await start((text) => own === generation && push(text)).catch(() => null)
      if (own === generation) open = captions
      else captions?.stop()
    },
    stop,
    dispose: close,
  }
}
