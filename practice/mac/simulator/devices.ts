import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

export interface Device {
  udid: string
  name: string
  runtime: string
  state: 'Booted' | 'Shutdown'
  /** The names of the installed bundles. */
  apps: string[]
  /** What was launched last. */
  front: string
}

/** The simulated iPhones of the practice Mac. Each is a file, because several processes use them. */
export function openDevices(home: string) {
  const folder = join(home, 'Library/Developer/CoreSimulator/Devices')
  const fileOf = (udid: string) => join(folder, `${udid}.json`)
  const read = (udid: string): Device | undefined =>
    existsSync(fileOf(udid)) ? JSON.parse(readFileSync(fileOf(udid), 'utf8')) : undefined
  return {
    read,
    list: (): Device[] =>
      existsSync(folder) ? readdirSync(folder).flatMap((name) => read(name.replace('.json', '')) ?? []) : [],
    write(device: Device): void {
      mkdirSync(folder, { recursive: true })
      writeFileSync(fileOf(device.udid), JSON.stringify(device))
    },
    remove: (udid: string) => rmSync(fileOf(udid)),
  }
}
