/** Two soft chords, in hertz, that fade into each other. */
const CHORDS = [
  [130.81, 196, 246.94, 329.63],
  [110, 164.81, 220, 261.63],
]
const CHORD_SECONDS = 12
const LEVEL = 0.05
const DUCKED = 0.35
const HUSHED = 0.12
const RAMP_SECONDS = 0.4

export type AmbientMusic = ReturnType<typeof startAmbientMusic>

/** Plays a quiet background under the voice. */
export function startAmbientMusic() {
  const context = new AudioContext()
  const output = new GainNode(context, { gain: 0 })
  const warmth = new BiquadFilterNode(context, { type: 'lowpass', frequency: 900, Q: 0.4 })
  warmth.connect(output).connect(context.destination)
  let isHushed = false
  let isDucked = false

  function playChord(frequencies: number[], offset: number): void {
    const swell = new GainNode(context, { gain: 0.5 })
    // Each chord is loudest while the other one is silent.
    const wave = new OscillatorNode(context, { frequency: 1 / (2 * CHORD_SECONDS) })
    const depth = new GainNode(context, { gain: offset === 0 ? 0.5 : -0.5 })
    wave.connect(depth).connect(swell.gain)
    wave.start()
    for (const frequency of frequencies) {
      const tone = new OscillatorNode(context, { type: 'triangle', frequency, detune: offset * 4 })
      tone.connect(swell)
      tone.start()
    }
    swell.connect(warmth)
  }

  function ramp(level: number, seconds: number): void {
    output.gain.cancelScheduledValues(context.currentTime)
    output.gain.setTargetAtTime(level, context.currentTime, seconds / 3)
  }

  const update = () => ramp(LEVEL * (isHushed ? HUSHED : isDucked ? DUCKED : 1), RAMP_SECONDS)

  CHORDS.forEach(playChord)
  ramp(LEVEL, 4)

  return {
    stop(ms: number): void {
      ramp(0, ms / 1000)
      setTimeout(() => void context.close().catch(() => {}), ms)
    },
    /** Quieter while the user holds the keys. */
    hush(on: boolean): void {
      isHushed = on
      update()
    },
    /** Quieter while a voice clip plays. */
    duck(on: boolean): void {
      isDucked = on
      update()
    },
  }
}
