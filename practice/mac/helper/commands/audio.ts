import { writeFile } from 'node:fs/promises'
import {
  type Commands,
  numbersOf,
  pause,
  Refusal,
  readOptions,
} from '../../../../src/helper/program/commands/command.ts'
import { clamp } from '../../../../src/shared/util/clamp.ts'
import { toWav } from '../../../speech/pcm.ts'
import type { MacForHelper } from '../deps.ts'

const CAPTURE_RATE = 24_000
const TONE_HZ = 440
const TONE_PEAK = 8000
const SILENCE_DB = -96

/** The practice player makes no sound, so a capture holds a steady tone while it plays. */
async function captureOutput(mac: MacForHelper, args: readonly string[], signal: AbortSignal) {
  const { options } = readOptions(args)
  const [seconds = 0] = numbersOf([options.seconds])
  if (!options.out) throw new Refusal('usage')
  if (mac.state().permissions.screen !== 'granted')
    throw new Refusal('screen-recording-denied', { message: 'Screen Recording is not allowed.' })
  const { readMusic } = await import('../music.ts')
  const peak = (await readMusic(mac))?.state === 'playing' ? TONE_PEAK : 0
  await pause(seconds * 1000, signal)
  const samples = Int16Array.from(
    { length: seconds * CAPTURE_RATE },
    (_, at) => peak * Math.sin((2 * Math.PI * TONE_HZ * at) / CAPTURE_RATE),
  )
  await writeFile(options.out, toWav({ samples, rate: CAPTURE_RATE }))
  const decibels = (level: number) => Math.max(SILENCE_DB, Math.round(20 * Math.log10(level / 32_768)))
  return {
    ok: true as const,
    duration_ms: seconds * 1000,
    sample_rate: CAPTURE_RATE,
    samples: samples.length,
    rms_db: decibels(peak / Math.SQRT2),
    peak_db: decibels(peak),
    silent: peak === 0,
    active_pct: peak === 0 ? 0 : 100,
    clipping_pct: 0,
  }
}

export const createAudioCommands = (mac: MacForHelper): Commands => ({
  audiocap: ({ args, signal }) => captureOutput(mac, args, signal),
})

export const createVolumeCommands = ({ hardware }: Pick<MacForHelper, 'hardware'>): Commands => ({
  audiovol({ args }) {
    const [volume] = numbersOf(args)
    if (volume !== undefined) hardware.change({ volume: clamp(volume, 0, 1) })
    return { ok: true, volume: hardware.state.volume }
  },
  audiomute({ args: [muted] }) {
    if (muted !== undefined) hardware.change({ muted: muted === '1' })
    return { ok: true, muted: hardware.state.muted }
  },
})
