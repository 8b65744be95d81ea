import { stay } from './lasting.ts'
import { tell } from './write.ts'

/** Prints a line for each pattern of knocks on the Mac, until the process is ended. */
export async function run(args: string[]): Promise<void> {
  if (args.includes('--probe')) return tell({ available: true })
  const mac = await stay('knock', args, {
    sensed(event) {
      if (event.kind === 'knock') void tell({ knock: event.count, peakMg: event.peakMg })
    },
  })
  await mac.peer.call('watchSensors')
  await tell({ ready: true, devices: 1 })
  await new Promise(() => {})
}
