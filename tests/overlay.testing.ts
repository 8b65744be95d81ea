import type { Person } from '../practice/person.ts'
import type { Point, Rectangle } from '../src/platform/screen.ts'
import { type Frame, frameOf, grown } from '../src/shared/desktop/frame.ts'

const OVERLAY_FRAME = `document.querySelector('[data-app=Jarn]:not([inert]) > iframe[title="Jarn Overlay" i]')`
/** The space between a ring and its target. */
const RING_PADDING = 4

const boundsOf = (element: string) => `${element}?.getBoundingClientRect().toJSON() ?? null`

/** Looks at the practice apps and at what Jarn draws over them. All rectangles are on the screen. */
export function watchOverlay(person: () => Person) {
  const onScreen = <T>(script: string) => person().call('run', { script }) as Promise<T>
  const inOverlay = <T>(script: string) =>
    person().call('runInPage', { page: 'overlay.html', script }) as Promise<T>
  const overlayBounds = () => onScreen<Rectangle | null>(boundsOf(OVERLAY_FRAME))
  const place = async (selector: string) =>
    frameOf(await onScreen(boundsOf(`document.querySelector('${selector}')`)))

  /** Null when it is not drawn, or the overlay is hidden. */
  async function drawn(selector: string): Promise<Frame | null> {
    const origin = await overlayBounds()
    const rect =
      origin && (await inOverlay<Rectangle | null>(boundsOf(`document.querySelector('${selector}')`)))
    return rect && { ...frameOf(rect), x: origin.x + rect.x, y: origin.y + rect.y }
  }

  return {
    onScreen,
    inOverlay,
    overlayBounds,
    place,
    drawn,
    /** Whether a ring is drawn around exactly this element. */
    async rings(selector: string): Promise<boolean> {
      const [ring, target] = await Promise.all([
        drawn('.jarn-ring:not(.jarn-ring--fading) .jarn-ring-outline'),
        place(selector),
      ])
      const wanted = grown(target, RING_PADDING)
      return (
        !!ring && (['x', 'y', 'w', 'h'] as const).every((side) => Math.abs(ring[side] - wanted[side]) <= 2)
      )
    },
    async dragWindow(app: string, by: Point): Promise<void> {
      const { x, y } = await place(`[data-app=${app}]`)
      const from = { x: x + 120, y: y + 12 }
      await person().call('drag', { from, to: { x: from.x + by.x, y: from.y + by.y } })
    },
  }
}
