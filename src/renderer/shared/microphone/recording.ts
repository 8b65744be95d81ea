import { startLevelMeter } from './level-meter.ts'
import { type MicrophoneDeps, openMicrophone, stopTracks } from './open-microphone.ts'

const MUTE_GRACE_MS = 1200
const SLICE_MS = 200
const WEBM = 'audio/webm'

interface MicRecording {
  /** Resolves to null when nothing was captured. Never rejects. */
  stop(): Promise<Blob | null>
  cancel(): void
}

interface RecordingOptions {
  /** An open stream to record from. Its tracks are never stopped here. */
  stream?: MediaStream
  onLevel?(rms: number): void
}

/** Calls back when the track ends or stays muted. Returns a function that ends the watch. */
function watchForLoss(track: MediaStreamTrack, onLost: (how: string) => void): () => void {
  const watch = new AbortController()
  const on = (event: string, listener: () => void) => track.addEventListener(event, listener, watch)
  let grace: ReturnType<typeof setTimeout> | undefined
  on('ended', () => onLost('track ended'))
  on('mute', () => {
    grace ??= setTimeout(() => onLost('track muted'), MUTE_GRACE_MS)
  })
  on('unmute', () => {
    if (grace === undefined) return
    clearTimeout(grace)
    grace = undefined
    console.log('[jarn-voice] mic un-muted inside the grace window — dictation continues')
  })
  return () => {
    watch.abort()
    clearTimeout(grace)
  }
}

/** Records one utterance as compressed audio. When the device is lost, the recording ends with what it has. */
export async function startMic(deps: MicrophoneDeps, options: RecordingOptions = {}): Promise<MicRecording> {
  const isLive = (track: MediaStreamTrack) => track.readyState === 'live'
  const borrowed = options.stream?.getAudioTracks().some(isLive) ? options.stream : undefined
  const stream = borrowed ?? (await openMicrophone(deps)).stream
  const releaseStream = () => borrowed ?? stopTracks(stream)

  const chunks: Blob[] = []
  let recorder: MediaRecorder
  try {
    recorder = new MediaRecorder(stream, MediaRecorder.isTypeSupported(WEBM) ? { mimeType: WEBM } : {})
    recorder.start(SLICE_MS)
  } catch (error) {
    releaseStream()
    throw error
  }
  recorder.ondataavailable = ({ data }) => void (data.size > 0 && chunks.push(data))

  const stopMeter = options.onLevel && startLevelMeter(stream, options.onLevel)
  const stopWatch = watchForLoss(stream.getAudioTracks().find(isLive) ?? stream.getTracks()[0]!, (how) => {
    const count = `${chunks.length} ${chunks.length === 1 ? 'chunk' : 'chunks'}`
    console.warn(`[jarn-voice] mic ${how} mid-dictation — finishing with the ${count} captured so far`)
    stopWatch()
    recorder.stop()
  })

  // The last chunk arrives just before the stop event.
  const recorded = new Promise<Blob | null>((resolve) => {
    recorder.onstop = () => {
      stopWatch()
      stopMeter?.()
      releaseStream()
      resolve(chunks.length > 0 ? new Blob(chunks, { type: chunks[0]?.type || WEBM }) : null)
    }
  })

  return {
    stop() {
      recorder.stop()
      return recorded
    },
    cancel: () => recorder.stop(),
  }
}
