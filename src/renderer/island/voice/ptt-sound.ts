const NOTES_HZ = [660, 880]
const NOTE_S = 0.07
/** Quiet and short, because the microphone is already open. */
const PEAK_GAIN = 0.08

/** Two rising notes that tell the user that a knock has opened a turn. */
export function playPttSound(): void {
  const context = new AudioContext()
  const start = context.currentTime
  const end = start + NOTES_HZ.length * NOTE_S
  const tone = new OscillatorNode(context)
  const volume = new GainNode(context, { gain: 0 })
  NOTES_HZ.forEach((hz, index) => {
    const at = start + index * NOTE_S
    tone.frequency.setValueAtTime(hz, at)
    volume.gain.linearRampToValueAtTime(PEAK_GAIN, at + NOTE_S / 6).linearRampToValueAtTime(0, at + NOTE_S)
  })
  tone.connect(volume).connect(context.destination)
  tone.onended = () => void context.close()
  tone.start(start)
  tone.stop(end)
}
