/*
 * Turns the profiler's JSON into a transport for each named input and one for the default output.
 * Groups are flattened into a single device list, from which inputs and outputs are picked by the
 * key they carry, so a device with both keys counts on both sides.
 */
import type { AudioInputFacts, AudioTransport } from '../../../shared/ipc/audio.ts'
import { asObject, type JsonObject, parseJson } from '../../../shared/util/json.ts'

const TRANSPORTS: [RegExp, AudioTransport][] = [
  [/builtin/, 'builtin'],
  [/usb/, 'usb'],
  [/bluetooth/, 'bluetooth'],
  [/virtual|aggregate/, 'virtual'],
]

function transportFromProfiler({ coreaudio_device_transport: value }: JsonObject): AudioTransport {
  // A missing transport is tested as the text "undefined", which matches no pattern and gives
  // 'other'.
  return TRANSPORTS.find(([pattern]) => pattern.test(String(value).toLowerCase()))?.[1] ?? 'other'
}

const objectsIn = (list: unknown): JsonObject[] =>
  Array.isArray(list) ? list.map(asObject).filter((item) => item !== null) : []

/** Reads the output of "system_profiler SPAudioDataType -json". Malformed text has no devices. */
export function parseAudioProfiler(text: string): Omit<AudioInputFacts, 'lidClosed'> {
  const groups = objectsIn(asObject(parseJson(text))?.SPAudioDataType)
  const devices = groups.flatMap((group) => objectsIn(group._items))
  const inputs = devices.filter(
    (device) => typeof device._name === 'string' && device.coreaudio_device_input !== undefined,
  )
  const outputs = devices.filter((device) => device.coreaudio_device_output !== undefined)
  // The default output device wins wherever it stands in the list. Without one, the last device
  // flagged for system sounds is used.
  const output =
    outputs.find((device) => device.coreaudio_default_audio_output_device === 'spaudio_yes') ??
    outputs.findLast((device) => device.coreaudio_default_audio_system_device === 'spaudio_yes')
  // Inputs with the same name share one key, and the later one's transport stays.
  return {
    transports: Object.fromEntries(inputs.map((device) => [device._name, transportFromProfiler(device)])),
    defaultOutputTransport: output ? transportFromProfiler(output) : null,
  }
}
