/*
 * Reads and changes the volume and the mute of the default sound output. Each command opens the
 * device for itself, sets a value if one was given, and then reads the value back, so the reply
 * tells what the device holds and not what was asked for.
 */
import { clamp } from '../../../shared/util/clamp.ts'
import { type Command, numbersOf, Refusal } from '../../program/commands/command.ts'
import { out } from '../system/api.ts'
import { type ComObject, comMethod, usingObjects } from '../system/com.ts'
import { type ComLibrary, idBytes } from '../system/com-library.ts'

const DEVICES_CLASS = 'bcde0395-e52f-467c-8e3d-c4579291692e'
const DEVICES_INTERFACE = 'a95664d2-9614-4f35-a746-de8db63617e6'
const VOLUME_INTERFACE = '5cdf2c82-841e-4546-9722-0cf74078229a'

const OUTPUT = 0
/** The device for music, films and speech. */
const MULTIMEDIA = 1
const ANY_CONTEXT = 23

const devices = { defaultDevice: comMethod(4, 'int', 'int', out('void *')) }
const device = { activate: comMethod(3, 'void *', 'uint32_t', 'void *', out('void *')) }
/**
 * The numbers are positions in the interface's method table, so they must match its layout
 * exactly.
 */
const volume = {
  set: comMethod(7, 'float', 'void *'),
  get: comMethod(9, out('float')),
  setMuted: comMethod(14, 'int', 'void *'),
  isMuted: comMethod(15, out('int')),
}

/** The commands for the volume of the sound output. */
export function createVolumeCommands(com: Pick<ComLibrary, 'create'>) {
  /** Another device may be chosen at any time. */
  function withVolume<T>(use: (object: ComObject) => T): T {
    const found = com.create(DEVICES_CLASS, DEVICES_INTERFACE)
    if (!found) throw new Refusal('unavailable')
    // Whatever throws in here, `use` included, reaches the caller as 'unavailable'.
    try {
      return usingObjects((next) => {
        // Puts the enumerator in the care of `usingObjects`, together with the device and the
        // volume object.
        next((object) => (object[0] = found))
        const output = next((object) => devices.defaultDevice.call(found, OUTPUT, MULTIMEDIA, object))
        return use(
          next((object) =>
            device.activate.call(output, idBytes(VOLUME_INTERFACE), ANY_CONTEXT, null, object),
          ),
        )
      })
    } catch {
      // Without a device there is no output.
      throw new Refusal('unavailable')
    }
  }

  return {
    audiovol: ({ args }) =>
      withVolume((object) => {
        const [wanted] = numbersOf(args)
        // Without an argument the volume is only read. 1.4 is set as 1, and -0.2 as 0.
        if (wanted !== undefined) volume.set.call(object, clamp(wanted, 0, 1), null)
        const now: [number | null] = [null]
        volume.get.call(object, now)
        // The level is a 32-bit float, so 0.3 comes back as 0.30000001; two decimals make it 0.3
        // again.
        return { ok: true, volume: Math.round(now[0]! * 100) / 100 }
      }),
    audiomute: ({ args: [muted] }) =>
      withVolume((object) => {
        // Only '1' mutes. Any other argument turns the sound on, and none leaves it as it is.
        if (muted !== undefined) volume.setMuted.call(object, Number(muted === '1'), null)
        const now: [number | null] = [null]
        volume.isMuted.call(object, now)
        return { ok: true, muted: now[0] !== 0 }
      }),
  } satisfies Record<string, Command>
}
