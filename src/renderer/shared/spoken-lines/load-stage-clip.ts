import { pause } from '../../../shared/util/pause.ts'

const CLIP_READY_MS = 4000
const CLIP_RETRY_DELAY_MS = 250

interface ClipHooks {
  /** Receives each element as soon as it is made, so that a clip that still loads can be silenced. */
  onElement(clip: HTMLAudioElement): void
  /** Asked before a retry. */
  wanted(): boolean
}

interface LoadFailure {
  reason: 'error' | 'timeout'
  detail: string
}

async function waitUntilPlayable(clip: HTMLAudioElement): Promise<LoadFailure | undefined> {
  const { promise, resolve } = Promise.withResolvers<LoadFailure | undefined>()
  const timer = setTimeout(resolve, CLIP_READY_MS, {
    reason: 'timeout',
    detail: `no canplay in ${CLIP_READY_MS}ms`,
  })
  clip.addEventListener('canplay', () => resolve(undefined), { once: true })
  clip.addEventListener(
    'error',
    () =>
      resolve({
        reason: 'error',
        detail: `code=${clip.error?.code ?? '?'} message=${JSON.stringify(clip.error?.message ?? '')}`,
      }),
    { once: true },
  )
  clip.load()
  const failure = await promise
  clearTimeout(timer)
  return failure
}

/** Resolves to a playable clip, or to null. Tries a clip that failed to load once more. */
export async function loadStageClip(
  id: string,
  src: string,
  hooks: ClipHooks,
): Promise<HTMLAudioElement | null> {
  for (const attempt of [1, 2]) {
    const clip = new Audio(src)
    hooks.onElement(clip)
    const failure = await waitUntilPlayable(clip)
    if (!failure) {
      if (!Number.isFinite(clip.duration)) {
        console.warn(`[jarn-stage] voice ${id} ready with no duration (${clip.duration})`)
        return null
      }
      if (attempt === 2) console.log(`[jarn-stage] voice ${id} loaded on retry`)
      return clip
    }
    console.warn(`[jarn-stage] voice ${id} ${failure.reason} on load attempt ${attempt}: ${failure.detail}`)
    if (failure.reason === 'timeout' || attempt === 2) return null
    clip.removeAttribute('src')
    clip.load()
    await pause(CLIP_RETRY_DELAY_MS)
    if (!hooks.wanted()) return null
  }
  return null
}
