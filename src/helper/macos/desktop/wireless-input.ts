import { AUDIO_SYSTEM, type AudioObjects, INPUT_DEVICE } from './audio-objects.ts'

const CONNECTION = 0x7472616e
const [BLUETOOTH, BLUETOOTH_LOW_ENERGY] = [0x626c7565, 0x626c6561]

/** Whether the chosen microphone is connected by Bluetooth. Undefined where CoreAudio doesn't tell. */
export function isInputWireless({ numberOf }: AudioObjects): boolean | undefined {
  const device = numberOf(AUDIO_SYSTEM, INPUT_DEVICE)
  const connection = device && numberOf(device, CONNECTION)
  return connection ? [BLUETOOTH, BLUETOOTH_LOW_ENERGY].includes(connection) : undefined
}
