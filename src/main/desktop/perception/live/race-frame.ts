export const FRAME_RACE_MS = 250

export interface RacedFrame<Frame> {
  frame: Frame | null
  via: 'helper' | 'capture'
}

/** Returns the stream's frame or a new capture, whichever comes first. The capture starts only if the stream is late or has none. */
export function raceFrame<Frame>(
  held: Promise<Frame | null>,
  startCapture: () => Promise<Frame | null>,
  delayMs: number,
): Promise<RacedFrame<Frame>> {
  return new Promise((resolve) => {
    let capturing = false
    let misses = 0
    const timer = setTimeout(capture, Math.max(0, delayMs))

    async function follow(via: RacedFrame<Frame>['via'], read: () => Promise<Frame | null>) {
      const frame = await (async () => read())().catch(() => null)
      clearTimeout(timer)
      if (frame) resolve({ frame, via })
      else if (++misses === 2) resolve({ frame: null, via: 'helper' })
      else capture()
    }

    function capture(): void {
      if (capturing) return
      capturing = true
      void follow('capture', startCapture)
    }

    void follow('helper', () => held)
  })
}
