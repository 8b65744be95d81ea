/*
 * Answers "simctl" calls with an exit code and text, as the command line tool would. Nothing stays
 * in memory between calls: the devices live in the files behind `openDevices`. `list` and `create`
 * come first because they need no existing device; the other actions read the one named by their
 * first argument, and `change` writes it back whole.
 */
import { randomUUID } from 'node:crypto'
import { existsSync } from 'node:fs'
import { basename } from 'node:path'
import type { MacForTools } from '../helper/deps.ts'
import type { ToolRun } from '../helper/system-tools.ts'
import { type Device, openDevices } from './devices.ts'

const RUNTIME = 'com.apple.CoreSimulator.SimRuntime.iOS-18-2'
const TYPE = 'com.apple.CoreSimulator.SimDeviceType.'
const devicetypes = [
  { name: 'iPhone 4s', identifier: `${TYPE}iPhone-4s` },
  { name: 'iPhone 16', identifier: `${TYPE}iPhone-16` },
]
const runtimes = [{ identifier: RUNTIME, name: 'iOS 18.2', version: '18.2', isAvailable: true }]

/** The tool prints an old form of property list. */
function listedApp(bundle: string): string {
  // "Notes.app" becomes the name "Notes" and the identifier "com.example.notes".
  const name = bundle.replace(/\.app$/, '')
  const fields = { ApplicationType: 'User', CFBundleExecutable: name, CFBundleName: name }
  const lines = Object.entries(fields).map(([key, value]) => `        ${key} = "${value}";\n`)
  return `    "com.example.${name.toLowerCase()}" =     {\n${lines.join('')}    };\n`
}

const says = (stdout = ''): ToolRun => ({ code: 0, stdout, stderr: '' })
const fails = (stderr: string): ToolRun => ({ code: 1, stdout: '', stderr: `${stderr}\n` })

/** Xcode's "xcrun", with the one tool that Jarn uses: "simctl". */
export async function xcrun({ home }: MacForTools, [tool, action, ...args]: string[]): Promise<ToolRun> {
  if (tool !== 'simctl') return fails(`xcrun: error: unable to find utility "${tool}"`)
  const devices = openDevices(home)
  if (action === 'list')
    return says(JSON.stringify({ devicetypes, runtimes, devices: { [RUNTIME]: devices.list() }, pairs: {} }))
  // For `create` these are the name, the type and the runtime. For the other actions the first is
  // the device's udid.
  const [first = '', second = '', third] = args
  if (action === 'create') {
    // The iPhone 4s is listed as a type but refused here.
    if (!second.endsWith('iPhone-16') || third !== RUNTIME) return fails('Incompatible device')
    const udid = randomUUID().toUpperCase()
    devices.write({ udid, name: first, runtime: RUNTIME, state: 'Shutdown', apps: [], front: '' })
    return says(`${udid}\n`)
  }
  const device = devices.read(first)
  if (!device) return fails(`Invalid device: ${first}`)
  const change = (fields: Partial<Device>, stdout?: string) => {
    devices.write({ ...device, ...fields })
    return says(stdout)
  }
  switch (action) {
    case 'boot':
      return change({ state: 'Booted' })
    case 'bootstatus':
      return says('Device already booted, nothing to do.\n')
    case 'install':
      // The path must exist, but just its last part is kept: "/tmp/Notes.app" is stored as
      // "Notes.app", the form `listedApp` expects.
      if (!existsSync(second)) return fails(`No such file or directory: ${second}`)
      return change({ apps: [...device.apps, basename(second)] })
    case 'launch':
      // `front` is what `spawn` reports later and what the simulated screen shows.
      return change({ front: second }, `${second}: 4242\n`)
    case 'listapps':
      return says(`{\n${device.apps.map(listedApp).join('')}}\n`)
    case 'spawn':
      // Repeats the 4242 that `launch` printed, with the identifier launched last.
      return says(second === 'launchctl' ? `4242\t0\tUIKitApplication:${device.front}[0x1][1]\n` : '')
    case 'shutdown':
      return change({ state: 'Shutdown' })
    case 'delete':
      devices.remove(first)
      return says()
    default:
      return fails(`Unrecognized subcommand: ${action}`)
  }
}
