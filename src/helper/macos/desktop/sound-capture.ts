import { writeFile } from 'node:fs/promises'
import type { HelperReplies } from '../../../shared/desktop/helper/commands.ts'
import { wavHeader } from '../../../shared/voice/wav-header.ts'
import { soundStatistics } from '../../media/sound-statistics.ts'
import { type Command, numbersOf, Refusal, readOptions } from '../../program/commands/command.ts'

/** What the computer plays, without the sound of the processes in `own`. */
export interface SystemSound {
  /** Returns mono 16-bit sound. It is all zeros, or empty, when the system doesn't allow the recording. */
  record(
    seconds: number,
    own: ReadonlySet<number>,
    signal: AbortSignal,
  ): Promise<{ samples: Int16Array; rate: number }>
  /** Whether another process plays something at this moment. */
  isPlaying(own: ReadonlySet<number>): boolean | Promise<boolean>
}

export const SETTING_IS_OFF =
  '"System Audio Recording" is off for Jarn in System Settings, under Privacy & Security'

/** The command that records what the computer plays into a WAV file, and describes it. */
export const createSoundCaptureCommand =
  ({ record, isPlaying }: SystemSound): Command<HelperReplies['audiocap']> =>
  async ({ args, signal }) => {
    const { options } = readOptions(args)
    const [seconds = 0] = numbersOf([options.seconds])
    if (!options.out || seconds <= 0) throw new Refusal('usage')
    const own = new Set((options['exclude-pids'] ?? '').split(',').map(Number))
    const { samples, rate } = await record(seconds, own, signal)
    // No function of macOS tells whether it allows the recording.
    if (samples.every((sample) => sample === 0) && (await isPlaying(own)))
      throw new Refusal('inaudible', {
        message: `No sound arrives, although another app uses the sound output. It is paused or muted, or ${SETTING_IS_OFF}.`,
      })
    const bytes = new Uint8Array(samples.buffer, samples.byteOffset, samples.byteLength)
    await writeFile(options.out, Buffer.concat([wavHeader(bytes.length, rate), bytes]))
    return { ok: true, ...soundStatistics(samples, rate) }
  }
