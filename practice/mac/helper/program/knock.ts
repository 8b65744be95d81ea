import { writeLine } from '../../../../src/helper/program/json-lines.ts'
import { startSession } from './session.ts'

/** Prints a line for each pattern of knocks on the Mac, until the process is ended. */
export async function run(args: string[]): Promise<void> {
  if (args.includes('--probe')) return writeLine({ available: true })
  const { mac, listeners } = await startSession('knock', args)
  listeners.sensed = (event) => {
    if (event.kind === 'knock') writeLine({ knock: event.count, peakMg: event.peakMg })
  }
  await mac.call('watchSensors')
  writeLine({ ready: true, devices: 1 })
  await new Promise(() => {})
}
