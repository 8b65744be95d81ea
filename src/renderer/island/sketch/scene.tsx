// biome-ignore-all lint/suspicious/noArrayIndexKey: objects have no identity but their position
import type { PropsOf } from '../../../shared/answers/show/components.ts'
import { Appearing, Label, Paths } from './marks.tsx'
import { ObjectArt } from './object-art.tsx'
import { sceneLayout } from './scene-layout.ts'
import styles from './sketch.module.css'

/**
 * Each object starts 120 ms after the one before it, so the order of the layout's objects is also
 * the order in which they appear.
 */
const OBJECT_DELAY_MS = 120
const LINK_DELAY_MS = 260
/**
 * Added to one object delay per object, so that no arrow starts before both its ends have started.
 * With 3 objects the last starts at 240 ms, link 0 at 300 + 3 × 120 = 660 ms and link 1 at 920 ms.
 */
const FIRST_LINK_MS = 300

/** Objects on a grid, joined by labelled arrows. */
export function Scene(props: PropsOf<'Scene'>) {
  const layout = sceneLayout(props)
  if (!layout) return null
  // An arrow that leads over objects can reach above y 0. The view box therefore starts `headroom`
  // higher and grows by the same amount, or the arrow's label would be cut off.
  const { width, height, headroom, objects, links } = layout
  return (
    <svg
      className={styles.sketch}
      style={{ maxWidth: width + 12 }}
      viewBox={`-6 ${-4 - headroom} ${width + 12} ${height + 8 + headroom}`}
      role="img"
      aria-label={objects.map(({ label, kind }) => label || kind).join(', ')}
      data-slot="scene"
    >
      {links.map(({ index, shaft, heads, hot, dashed, label }) => (
        <Appearing
          key={index}
          delayMs={FIRST_LINK_MS + objects.length * OBJECT_DELAY_MS + index * LINK_DELAY_MS}
        >
          <Paths drawables={[shaft]} hot={hot} dashes={dashed ? '6 6' : undefined} />
          <Paths drawables={heads} hot={hot} />
          <Label {...label} size={13} tone={hot && 'hot'} />
        </Appearing>
      ))}
      {objects.map((object, index) => (
        <ObjectArt key={index} {...object} delayMs={index * OBJECT_DELAY_MS} />
      ))}
    </svg>
  )
}
