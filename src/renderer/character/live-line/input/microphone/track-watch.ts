/*
 * Watches an open microphone stream for loss and muting, and passes both on to the caller's
 * listeners. Loss is noticed in two ways: the track's own `ended` event, and a fresh list of
 * inputs after each `devicechange`. One abort signal ties all the listeners together, so the
 * returned function removes them in a single call.
 */
import type { MicInputSummary } from '../../../../shared/microphone/choice/inputs.ts'

export type LossCause = 'ended' | 'unplugged'

export interface TrackWatchDeps {
  media: Pick<MediaDevices, 'addEventListener'>
  describeMicInputs(): Promise<MicInputSummary>
}

export interface TrackListeners {
  onLost(track: MediaStreamTrack, why: LossCause): void
  onMuted(track: MediaStreamTrack): void
}

/** Reports when the stream's device goes away or the system mutes it. Returns a function that ends the watch. */
export function watchMicTrack(
  stream: MediaStream,
  { media, describeMicInputs }: TrackWatchDeps,
  { onLost, onMuted }: TrackListeners,
): () => void {
  const watch = new AbortController()
  const { signal } = watch
  const tracks = stream.getAudioTracks()
  const onUnmuted = () => console.log('[jarn-realtime] mic track UNMUTED — audio is flowing again')
  for (const track of tracks) {
    track.addEventListener('ended', () => onLost(track, 'ended'), { signal })
    track.addEventListener('mute', () => onMuted(track), { signal })
    track.addEventListener('unmute', onUnmuted, { signal })
  }

  // The track of an unplugged device does not always end.
  async function onDeviceChange() {
    const { ids, failed } = await describeMicInputs()
    const [track] = tracks
    // The signal is tested after the await because the watch may have ended meanwhile. A failed or
    // empty list proves nothing about the device, and a track that is no longer live is left to
    // the `ended` listener.
    if (signal.aborted || failed || ids.length === 0 || track?.readyState !== 'live') return
    const { deviceId } = track.getSettings()
    // Without a device id there is nothing to compare with the list.
    if (!deviceId || ids.includes(deviceId)) return
    console.warn('[jarn-realtime] the device this session is recording on is no longer listed')
    onLost(track, 'unplugged')
  }
  media.addEventListener('devicechange', () => void onDeviceChange(), { signal })

  return () => watch.abort()
}
