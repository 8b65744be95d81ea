import type { Point } from '../../src/platform/screen.ts'
import type { ScreenPage } from './chromium/screen-page.ts'

export type FileDrag = ReturnType<typeof createFileDrag>

/** Carries a file that Jarn lets the person drag to the app under the pointer. */
export function createFileDrag(screen: Pick<ScreenPage, 'call' | 'tell'>, pointer: () => Point) {
  let pressed = false
  let carried: string | undefined

  async function drop() {
    const path = carried
    carried = undefined
    if (path) await screen.call('dropFile', { path, at: pointer() })
  }

  return {
    async start({ path, image }: { path: string; image: string }) {
      carried = path
      await screen.call('carryFile', { image, at: pointer() })
      // A quick person has released the button before Jarn could answer the first move.
      if (!pressed) await drop()
    },
    pressed() {
      pressed = true
    },
    moved(to: Point) {
      if (carried) screen.tell('carryFile', { at: to })
    },
    released() {
      pressed = false
      void drop()
    },
  }
}
