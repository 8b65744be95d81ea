import { stay } from './lasting.ts'
import { write } from './write.ts'

/** Prints a line for each click and each scroll on the screen, until the process is ended. */
export async function run(args: string[]): Promise<void> {
  const mac = await stay('watchclicks', args, {
    pointerUsed: ({ kind, x, y }) =>
      void write(kind === 'click' ? `click ${Math.round(x)} ${Math.round(y)}\n` : 'scroll\n'),
  })
  mac.watch()
  await new Promise(() => {})
}
