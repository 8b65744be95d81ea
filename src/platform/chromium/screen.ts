/*
 * Answers questions about displays and the pointer from the state that the Mac connection holds,
 * read anew at each call. Only a capture asks the Mac itself.
 */
import type { Display, Point, Screen } from '../screen.ts'
import type { Mac } from './mac.ts'

export function nearestDisplay(displays: Display[], { x, y }: Point): Display {
  const distance = ({ bounds }: Display) => {
    // Zero from the first to the last pixel, otherwise the distance to the nearer one. With start
    // 0 and length 100, 99 gives 0 and 100 gives 1.
    const toSide = (at: number, start: number, length: number) =>
      Math.max(start - at, 0, at - (start + length - 1))
    return Math.hypot(toSide(x, bounds.x, bounds.width), toSide(y, bounds.y, bounds.height))
  }
  // On a tie the earlier display stays. An empty list throws, because there is no initial value.
  return displays.reduce((best, display) => (distance(display) < distance(best) ? display : best))
}

export function createScreen(mac: Mac): Screen {
  return {
    displays: () => mac.state.displays,
    primaryDisplay: () => mac.state.displays[0]!,
    displayNearest: (point) => nearestDisplay(mac.state.displays, point),
    pointer: () => mac.state.pointer,
    async capture(size) {
      const sources = await mac.call('captureScreen', size)
      return sources.map(({ displayId, image }) => ({ displayId, image: Buffer.from(image, 'base64') }))
    },
    on: (_event, listener) =>
      mac.onChange((change) => {
        if (change.displays) listener()
      }),
  }
}
