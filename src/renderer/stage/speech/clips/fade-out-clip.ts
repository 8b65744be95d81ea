const STEP_MS = 10

/** Lowers a playing clip to silence and pauses it. Resolves at once when nothing plays. */
export async function fadeOutClip(clip: HTMLAudioElement | undefined, ms: number): Promise<void> {
  if (!clip || clip.paused || clip.ended) return
  const { volume } = clip
  const steps = Math.max(1, Math.round(ms / STEP_MS))
  const { promise, resolve } = Promise.withResolvers<void>()
  let step = 0
  const timer = setInterval(() => {
    step += 1
    clip.volume = Math.max(0, volume * (1 - step / steps))
    if (step < steps) return
    clearInterval(timer)
    clip.pause()
    resolve()
  }, STEP_MS)
  return promise
}
