/*
 * Keeps one open stream together with the watch on its track and the level source that reads it.
 * Adopting a stream closes the former one first, and closing undoes all three parts, so callers
 * never have to pair them up.
 */
import { stopTracks } from '../../../../shared/microphone/open-microphone.ts'
import { type TrackListeners, type TrackWatchDeps, watchMicTrack } from './track-watch.ts'

export interface MicDeviceDeps extends TrackWatchDeps {
  attachLevelSource(stream: MediaStream | null): void
}

/** The stream that the line has open, with its watch and its level source. */
export class MicDevice {
  readonly #deps: MicDeviceDeps
  readonly #listeners: TrackListeners
  /**
   * The stream and its `unwatch` share one field, so that neither can be replaced without the
   * other.
   */
  #open: { stream: MediaStream; unwatch(): void } | null = null

  constructor(deps: MicDeviceDeps, listeners: TrackListeners) {
    this.#deps = deps
    this.#listeners = listeners
  }

  get stream(): MediaStream | null {
    return this.#open?.stream ?? null
  }

  get track(): MediaStreamTrack | undefined {
    return this.stream?.getAudioTracks()[0]
  }

  adopt(stream: MediaStream): void {
    this.close()
    this.#open = { stream, unwatch: watchMicTrack(stream, this.#deps, this.#listeners) }
    this.#deps.attachLevelSource(stream)
  }

  setEnabled(enabled: boolean): void {
    for (const track of this.stream?.getAudioTracks() ?? []) track.enabled = enabled
  }

  close(): void {
    if (!this.#open) return
    const { stream, unwatch } = this.#open
    // Cleared before the teardown, so that a repeated close returns at once and the getters no
    // longer offer a stream that is being stopped.
    this.#open = null
    unwatch()
    this.#deps.attachLevelSource(null)
    stopTracks(stream)
  }
}
