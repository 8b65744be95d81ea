import { floatInputRms } from './pcm.ts'

const FFT_SIZE = 1024

/** Reports the stream's RMS on every animation frame. Returns a function that stops the meter and reports 0. */
export function startLevelMeter(stream: MediaStream, onLevel: (rms: number) => void): () => void {
  let context: AudioContext | undefined
  let frame = 0
  try {
    context = new AudioContext()
    const analyser = new AnalyserNode(context, { fftSize: FFT_SIZE, smoothingTimeConstant: 0.8 })
    context.createMediaStreamSource(stream).connect(analyser)
    const samples = new Float32Array(FFT_SIZE / 2)
    const measure = () => {
      frame = requestAnimationFrame(measure)
      analyser.getFloatTimeDomainData(samples)
      onLevel(floatInputRms(samples))
    }
    frame = requestAnimationFrame(measure)
  } catch {
    // The recording works without a meter.
  }
  return () => {
    cancelAnimationFrame(frame)
    context?.close().catch(() => {})
    onLevel(0)
  }
}
