// biome-ignore-all lint/suspicious/noArrayIndexKey: items have no identity but their position
import type { CSSProperties } from 'react'
import { FRAME_AREAS, type LabelledItem } from '../../../../shared/answers/visuals/lists.ts'
import { classNames } from '../../../shared/class-names.ts'
import { NodeIcon } from '../graphs/node-icon.tsx'
import kit from '../visuals.module.css'
import styles from './lists.module.css'

/**
 * Shared by all the drawings here, so that a caller can pick one from ITEM_SHAPES by name and
 * render it with the same props.
 */
interface ShapeProps {
  items: LabelledItem[]
}

/**
 * Each layer passes its share of the stack to the style sheet as --depth: with four items 0.25,
 * 0.5, 0.75 and 1. The last layer is at 1 whatever the count, and an empty list divides nothing.
 */
const Layers = ({ items }: ShapeProps) => (
  <ol className={styles.layers} data-slot="layers">
    {items.map(({ label, sub }, index) => (
      <li key={index} style={{ '--depth': (index + 1) / items.length } as CSSProperties}>
        <strong>{label}</strong>
        <small>{sub}</small>
      </li>
    ))}
  </ol>
)

/**
 * The list stays flat in the markup. An item's depth is only a data attribute, so any indentation
 * has to come from the style sheet.
 */
const Outline = ({ items }: ShapeProps) => (
  <ul className={classNames(kit.panel, kit.padded, styles.outline)} data-slot="outline">
    {items.map(({ label, sub, depth }, index) => (
      <li key={index} data-depth={depth}>
        {label}
        <small className={kit.sub}>{sub}</small>
      </li>
    ))}
  </ul>
)

/**
 * The second line appears only as a tooltip here, and the icon is found from the words of the
 * label.
 */
const Chips = ({ items }: ShapeProps) => (
  <ul className={classNames(kit.wrap, styles.chips)} data-slot="chips">
    {items.map(({ label, sub }, index) => (
      <li key={index} title={sub}>
        <NodeIcon label={label} size={12} />
        {label}
      </li>
    ))}
  </ul>
)

/** A window whose regions are the items. */
const Frame = ({ items }: ShapeProps) => (
  <div className={classNames(kit.panel, styles.frame)} data-slot="frame">
    <i />
    {FRAME_AREAS.map((area) => (
      <div key={area} data-area={area}>
        {items.map(
          (item, index) =>
            item.area === area && (
              <p key={index}>
                {item.label}
                <small className={kit.sub}>{item.sub}</small>
              </p>
            ),
        )}
      </div>
    ))}
  </div>
)

/** The drawings of the visuals that are only a list of labels. */
export const ITEM_SHAPES = { layers: Layers, outline: Outline, chips: Chips, frame: Frame }
