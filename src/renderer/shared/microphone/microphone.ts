/*
 * Wires a page's capture paths to one `MicChooser`, so that a dropped override counts for all of
 * them. The tap opens through the shared device dependencies, and live captions and the streaming
 * microphone get the same dependencies together with that tap, the speech service's address and
 * the token request.
 */
import { withoutWaiting } from '../bridge/without-waiting.ts'
import { MicChooser } from './choice/mic-chooser.ts'
import type { MicrophoneDeps } from './open-microphone.ts'
import { createPcmTap } from './pcm-tap.ts'
import { startLiveCaptions } from './streaming/live-captions.ts'
import type { ScribeDeps } from './streaming/scribe.ts'
import { type StreamingMicDeps, type StreamingOptions, startStreamingMic } from './streaming/streaming-mic.ts'

type SpeechText = Pick<ScribeDeps, 'keyterms' | 'correctTranscript'> & Pick<StreamingMicDeps, 'transcribe'>

export type Microphone = ReturnType<typeof createMicrophone>

/** The ways in which a page captures speech, all on one choice of input. Nothing opens before it is called. */
export function createMicrophone(page: Window, text: SpeechText) {
  const { jarn, navigator, localStorage: storage } = page
  const media = navigator.mediaDevices
  const chooser = new MicChooser({ media, storage, audioInputFacts: jarn.audioInputFacts })
  const device: MicrophoneDeps = {
    media,
    // Wrapped in a function because the method reads private fields and would fail if it were
    // called without its instance.
    chooseMicDevice: () => chooser.chooseMicDevice(),
    reportMicFailure: (errorName) => withoutWaiting(() => jarn.reportMicFailure(errorName)),
  }
  const openTap = createPcmTap(device)
  const streaming: StreamingMicDeps = {
    ...device,
    ...text,
    openTap,
    baseUri: page.jarnSpeech.sttStreamUrl,
    // A failed request gives an empty token instead of a rejection, so callers must handle the
    // empty string.
    fetchSttToken: () =>
      jarn.edge.sttToken().then(
        ({ token }) => token,
        () => '',
      ),
  }
  return {
    chooser,
    openTap,
    startLiveCaptions: (onText: (text: string) => void) => startLiveCaptions(streaming, onText),
    startStreamingMic: (options: StreamingOptions) => startStreamingMic(streaming, options),
  }
}
