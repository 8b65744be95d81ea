import { PAGE_KEYS } from '../../../../../shared/kept/page-keys.ts'
import { type CaptureSettings, SPEECH_SETTINGS } from '../../../../shared/microphone/open-microphone.ts'

/** Set to "1" in the page's storage to measure the line with recorded audio on a virtual input. */
const BENCHMARK_VIRTUAL_AUDIO_KEY = PAGE_KEYS.benchmarkAudio.at

/** A device may refuse the enriched set; the minimal one is the fallback. */
export type Attempt = 'enriched' | 'minimal'

const SETTINGS: Record<Attempt, CaptureSettings> = {
  minimal: SPEECH_SETTINGS,
  enriched: { ...SPEECH_SETTINGS, voiceIsolation: true, channelCount: 1, sampleRate: 48_000 },
}

const UNPROCESSED: CaptureSettings = {
  echoCancellation: false,
  noiseSuppression: false,
  autoGainControl: false,
  voiceIsolation: false,
}

export const isBenchmarkInput = (storage: Pick<Storage, 'getItem'>, label: string): boolean =>
  /blackhole/i.test(label) && storage.getItem(BENCHMARK_VIRTUAL_AUDIO_KEY) === '1'

export const audioSettings = (attempt: Attempt, benchmark: boolean): CaptureSettings => ({
  ...SETTINGS[attempt],
  ...(benchmark && UNPROCESSED),
})
