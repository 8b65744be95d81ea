/*
 * Answers two system tools with output built from the practice Mac's present state, in the layout
 * that each tool prints. The exported table maps a tool's full path to its function, which gets
 * the Mac and the arguments and resolves to an exit code and text.
 */
import type { MacForTools } from '../helper/deps.ts'
import type { ToolRun } from '../helper/system-tools.ts'

const says = (stdout: string): ToolRun => ({ code: 0, stdout, stderr: '' })

const node = (name: string, properties: string[]) =>
  `+-o ${name}\n    {\n${properties.map((line) => `      ${line}\n`).join('')}    }\n`

/** Lists the lid and the built-in keyboard. */
async function ioreg({ hardware }: MacForTools, args: string[]): Promise<ToolRun> {
  // The lid is read at each call, so a change shows in the next answer. This query wins if the
  // arguments also name `IOHIDDevice`.
  if (args.includes('AppleClamshellState')) {
    return says(
      node('IOPMrootDomain', [`"AppleClamshellState" = ${hardware.state.lidClosed ? 'Yes' : 'No'}`]),
    )
  }
  const keyboard = [
    '"Product" = "Practice Keyboard"',
    '"VendorID" = 1452',
    '"PrimaryUsage" = 6',
    '"Built-In" = Yes',
  ]
  return says(args.includes('IOHIDDevice') ? node('Keyboard', keyboard) : node('Root', []))
}

async function systemProfiler(mac: MacForTools, args: string[]): Promise<ToolRun> {
  // The arguments must match exactly, in this order; anything else fails with code 1.
  if (args.join(' ') !== 'SPAudioDataType -json') {
    return { code: 1, stdout: '', stderr: 'Usage: system_profiler SPAudioDataType -json\n' }
  }
  const builtIn = { coreaudio_device_transport: 'coreaudio_device_type_builtin' }
  const bluetooth = { coreaudio_device_transport: 'coreaudio_device_type_bluetooth' }
  const headset = {
    _name: 'Practice AirPods',
    coreaudio_device_input: 1,
    coreaudio_device_output: 2,
    ...bluetooth,
  }
  const speakers = { _name: 'MacBook Pro Speakers', coreaudio_device_output: 2, ...builtIn }
  // The first output becomes the default one below: the headset while it is connected, with the
  // speakers second, otherwise the speakers alone.
  const [defaultOutput, ...otherOutputs] = mac.state().headset ? [headset, speakers] : [speakers]
  const devices = [
    { _name: 'MacBook Pro Microphone', coreaudio_device_input: 1, ...builtIn },
    { ...defaultOutput, coreaudio_default_audio_output_device: 'spaudio_yes' },
    ...otherOutputs,
  ]
  return says(JSON.stringify({ SPAudioDataType: [{ _name: 'coreaudio_device', _items: devices }] }))
}

export const hardwareTools = { '/usr/sbin/ioreg': ioreg, '/usr/sbin/system_profiler': systemProfiler }
