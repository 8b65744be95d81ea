/*
 * Replaces the PCM tap in tests with one that the test feeds by hand. Opening it registers the
 * sample callback, `hear` sends a constant sound to every open tap, and an abort or `unplug`
 * removes it.
 */
import { summarizeInputs } from './choice/inputs.ts'
import type { MicChoice } from './choice/rules.ts'
import { SAMPLE_RATE, toBase64Pcm16 } from './pcm.ts'
import type { OpenPcmTap } from './pcm-tap.ts'

/**
 * The RMS of a constant signal is its level, so the `rms` of a helper chunk matches its samples.
 */
const constantSound = (level: number, ms: number) => new Float32Array((SAMPLE_RATE * ms) / 1000).fill(level)

/** A chunk of the helper's audio that ends now. */
export const helperChunk = (rms: number, ms: number) => ({
  rms,
  b64: toBase64Pcm16(constantSound(rms, ms)),
  endAt: Date.now(),
})

/** A microphone device that the test speaks into. */
export function fakeTap(choice: Partial<MicChoice> = {}) {
  const open = new Map<(samples: Float32Array) => void, (() => void) | undefined>()
  const openTap: OpenPcmTap = async (onSamples, signal, onUnplugged) => {
    open.set(onSamples, onUnplugged)
    signal.addEventListener('abort', () => open.delete(onSamples))
    return {
      deviceId: '',
      label: 'Built-in Microphone',
      reason: 'system-default',
      inputs: summarizeInputs([]).summary,
      bluetoothInput: false,
      bluetoothOutput: false,
      ...choice,
    }
  }
  return {
    openTap,
    isOpen: () => open.size > 0,
    unplug(): void {
      // Copied and cleared first, so a callback that opens a new tap at once does not lose it.
      const unplugged = [...open.values()]
      open.clear()
      for (const onUnplugged of unplugged) onUnplugged?.()
    },
    hear(level: number, ms: number): void {
      for (const onSamples of open.keys()) onSamples(constantSound(level, ms))
    },
  }
}
