import { clamp } from '../../../../shared/util/clamp.ts'
import { type RunAx, readVolume } from '../run-ax.ts'

export const DUCK_TO = 0.15
/** For sound that cannot be paused. */
export const DUCK_TO_BLEED = 0.05
/** Devices round the volume to their own steps. */
const DUCK_EPSILON = 0.03

export interface Ducked {
  priorVolume: number
  duckedTo: number
}

/** From 0 to 1. */
export interface VolumeChange {
  before: number
  after: number
}

interface DuckingDeps {
  runAx: RunAx
  /** A benchmark that plays its test speech through the output must not have it lowered. */
  isBenchmarkLoopback(): Promise<boolean>
  onChange(): void
}

/** Lowers the output volume and sets it back. The caller runs one operation at a time. */
export function createDucking({ runAx, isBenchmarkLoopback, onChange }: DuckingDeps) {
  let ducked: Ducked | undefined

  function setDucked(next: Ducked | undefined): void {
    ducked = next
    onChange()
  }

  return {
    ducked: () => ducked,
    setDucked,

    async duckSystemAudio(target: number): Promise<void> {
      if (await isBenchmarkLoopback()) {
        console.log('[jarn-media] benchmark BlackHole output — stimulus ducking disabled')
        return
      }
      const volume = await readVolume(runAx)
      if (!(volume > target + DUCK_EPSILON)) return
      // A volume that is still lowered is not the user's own.
      const priorVolume =
        ducked && Math.abs(volume - ducked.duckedTo) <= DUCK_EPSILON ? ducked.priorVolume : volume
      // Recorded first and kept after a failure: a command that timed out may still take effect.
      setDucked({ priorVolume, duckedTo: target })
      if ((await runAx('audiovol', String(target))) === null) return
      console.log(`[jarn-media] ducked system audio ${volume.toFixed(2)} → ${target}`)
    },

    /** Sets the user's own volume. While it is lowered, the change takes effect when it is set back. */
    async changeVolume(next: (before: number) => number): Promise<VolumeChange | undefined> {
      const volume = await readVolume(runAx)
      if (!Number.isFinite(volume)) return undefined
      const isLowered = ducked && Math.abs(volume - ducked.duckedTo) <= DUCK_EPSILON
      const before = isLowered ? ducked!.priorVolume : volume
      const after = clamp(next(before), 0, 1)
      if (isLowered) {
        setDucked({ ...ducked!, priorVolume: after })
        return { before, after }
      }
      if ((await runAx('audiovol', String(after))) === null) return undefined
      if (after > before) await runAx('audiomute', '0')
      return { before, after: await readVolume(runAx) }
    },

    async restoreSystemAudio(): Promise<void> {
      if (!ducked) return
      const { priorVolume, duckedTo } = ducked
      if (Math.abs((await readVolume(runAx)) - duckedTo) > DUCK_EPSILON) {
        console.log('[jarn-media] volume changed by the user while ducked — leaving it alone')
      } else {
        // After a failure the volume stays saved, for the next release, the quit or the next start.
        if ((await runAx('audiovol', String(priorVolume))) === null) return
        console.log(`[jarn-media] restored system audio → ${priorVolume.toFixed(2)}`)
      }
      setDucked(undefined)
    },
  }
}
