const DEFAULT_VAD_THRESHOLD_DBFS = -40
const DEFAULT_VAD_MARGIN_DB = 12
const VAD_NOISE_FLOOR_ALPHA = 0.95
const DEFAULT_INITIAL_NOISE_FLOOR_DBFS = -60
/** A frame at or below this level comes from a disabled track and says nothing about the room. */
const DIGITAL_SILENCE_DBFS = -120

const DEFAULTS = {
  thresholdDbfs: DEFAULT_VAD_THRESHOLD_DBFS,
  adaptive: true,
  marginDb: DEFAULT_VAD_MARGIN_DB,
  emaAlpha: VAD_NOISE_FLOOR_ALPHA,
  initialNoiseFloorDbfs: DEFAULT_INITIAL_NOISE_FLOOR_DBFS,
}

const rmsToDbfs = (rms: number) => (rms > 0 ? 20 * Math.log10(rms) : DIGITAL_SILENCE_DBFS)

/** Tells speech from noise by level, with a threshold that follows the room's noise floor. */
export class AdaptiveEnergyVad {
  readonly #config: typeof DEFAULTS
  #noiseFloorDbfs: number

  constructor(config: Partial<typeof DEFAULTS> = {}) {
    this.#config = { ...DEFAULTS, ...config }
    this.#noiseFloorDbfs = this.#config.initialNoiseFloorDbfs
  }

  effectiveThresholdDbfs(): number {
    const { adaptive, thresholdDbfs, marginDb } = this.#config
    return adaptive ? Math.max(thresholdDbfs, this.#noiseFloorDbfs + marginDb) : thresholdDbfs
  }

  /** A frame that is not speech also moves the noise floor. */
  isSpeechDbfs(level: number): boolean {
    if (level > this.effectiveThresholdDbfs()) return true
    const { adaptive, emaAlpha } = this.#config
    if (adaptive && level > DIGITAL_SILENCE_DBFS)
      this.#noiseFloorDbfs = emaAlpha * this.#noiseFloorDbfs + (1 - emaAlpha) * level
    return false
  }

  isSpeechRms(rms: number): boolean {
    return this.isSpeechDbfs(rmsToDbfs(rms))
  }

  reset(): void {
    this.#noiseFloorDbfs = this.#config.initialNoiseFloorDbfs
  }
}
