import { vi } from 'vitest'

/** Replaces the playback of the page's clips, which then load at once. Returns the clips that play. */
export function simulateAudio({ seconds = 0.05, isDamaged = false, ends = true } = {}): HTMLAudioElement[] {
  const media = HTMLMediaElement.prototype
  const playing: HTMLAudioElement[] = []
  const emitSoon = (clip: HTMLMediaElement, event: string, ms = 0) =>
    setTimeout(() => clip.dispatchEvent(new Event(event)), ms)
  vi.spyOn(media, 'duration', 'get').mockReturnValue(seconds)
  vi.spyOn(media, 'paused', 'get').mockReturnValue(false)
  vi.spyOn(media, 'load').mockImplementation(function (this: HTMLMediaElement) {
    emitSoon(this, isDamaged ? 'error' : 'canplay')
  })
  vi.spyOn(media, 'play').mockImplementation(async function (this: HTMLMediaElement) {
    playing.push(this as HTMLAudioElement)
    if (ends) emitSoon(this, 'ended', seconds * 1000)
  })
  return playing
}
