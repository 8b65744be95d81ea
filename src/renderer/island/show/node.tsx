// biome-ignore-all lint/suspicious/noArrayIndexKey: a program's nodes have no identity but their position
import { isElement } from '../../../shared/answers/show/components.ts'
import { renderInlineRich } from '../answer/text/rich-text.tsx'
import { Scene } from '../sketch/scene.tsx'
import { Sequence } from '../sketch/sequence.tsx'
import kit from '../visuals/visuals.module.css'
import { Bars, Table, Value } from './computed.tsx'
import { Grid } from './grid.tsx'
import { Plot } from './plot.tsx'
import styles from './show.module.css'
import { Stepper } from './stepper.tsx'

/**
 * Longer runs are cut here, so Stepper receives at most eight frames.
 */
const MAX_FRAMES = 8
const FLOW_DELAY_MS = 120

/**
 * Empty steps go before the numbering, so delays and arrows count just the steps shown: ['a', '',
 * 'b'] gives delays of 0 and 120 ms and a single arrow, in front of 'b'.
 */
const Flow = ({ steps }: { steps: string[] }) => (
  <ol className={styles.flow}>
    {steps.filter(Boolean).map((step, index) => (
      <li key={index} className={kit.enter} style={{ animationDelay: `${index * FLOW_DELAY_MS}ms` }}>
        {index > 0 && <i aria-hidden="true">→</i>}
        <span>{step}</span>
      </li>
    ))}
  </ol>
)

/**
 * Each entry goes back through Node, which is how Stack and Frame nest to any depth.
 */
const nodesOf = (list: unknown[]) => list.map((n, index) => <Node key={index} n={n} />)

/**
 * Accepts unknown because a child may be a bare string, which becomes a paragraph, or a value that
 * is no element, which draws nothing instead of throwing.
 */
export function Node({ n }: { n: unknown }) {
  if (typeof n === 'string') return <p className={styles.text}>{renderInlineRich(n)}</p>
  if (!isElement(n)) return null
  switch (n.typeName) {
    case 'Stack':
      return (
        <div className={styles.stack} data-direction={n.props.direction}>
          {nodesOf(n.props.children)}
        </div>
      )
    case 'Text':
      return (
        <p className={styles.text} data-tone={n.props.tone}>
          {renderInlineRich(n.props.text)}
        </p>
      )
    case 'Note':
      return <p className={styles.note}>{renderInlineRich(n.props.text)}</p>
    case 'Stepper':
      // The filter comes before the cut, so that a stray value does not use up one of the eight
      // places. Stepper makes a dot for each entry it gets, and a value that draws nothing would
      // show as a blank step.
      return <Stepper frames={nodesOf(n.props.frames.filter(isElement).slice(0, MAX_FRAMES))} />
    case 'Frame':
      return (
        <div className={styles.frame}>
          <Node n={n.props.body} />
          {n.props.caption && <p>{renderInlineRich(n.props.caption)}</p>}
        </div>
      )
    case 'Grid':
      return <Grid {...n.props} />
    case 'Plot':
      return <Plot {...n.props} />
    case 'Bars':
      return <Bars {...n.props} />
    case 'Value':
      return <Value {...n.props} />
    case 'Table':
      return <Table {...n.props} />
    case 'Flow':
      return <Flow {...n.props} />
    case 'Scene':
      return <Scene {...n.props} />
    case 'Sequence':
      return <Sequence {...n.props} />
    default:
      // The parts of a scene or a sequence draw nothing by themselves.
      return null
  }
}
