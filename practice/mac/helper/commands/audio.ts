import { createSoundCaptureCommand } from '../../../../src/helper/macos/desktop/sound-capture.ts'
import { type Commands, numbersOf, pause } from '../../../../src/helper/program/commands/command.ts'
import { clamp } from '../../../../src/shared/util/clamp.ts'
import { soundBeat } from '../../sound/beat.ts'
import type { MacForHelper } from '../deps.ts'
import { readMusic } from '../music.ts'

const CAPTURE_RATE = 16_000
const SONG_BPM = 112

/** The practice player makes no sound, so a capture has a beat while it plays. Without the permission, it has zeros. */
export function createSoundCapture(mac: MacForHelper) {
  const isPlaying = async () => (await readMusic(mac))?.state === 'playing'
  return createSoundCaptureCommand({
    isPlaying,
    async record(seconds, _own, signal) {
      const isHeard = mac.state().permissions.screen === 'granted' && (await isPlaying())
      await pause(seconds * 1000, signal)
      return {
        samples: soundBeat(SONG_BPM, seconds, CAPTURE_RATE).map((each) => (isHeard ? each : 0)),
        rate: CAPTURE_RATE,
      }
    },
  })
}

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
