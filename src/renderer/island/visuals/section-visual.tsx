/*
 * Chooses and draws the widget for the visual of one answer section. SectionVisual settles the
 * title, asks pickElement for an element and wraps the widget in a figure with a Boundary. Widget
 * asks pickElement again and maps the choice to a component. Some choices carry their parsed data
 * along; for the others the shared helpers parse the visual here, during rendering. No state is
 * kept between renders.
 */
import type { AnswerSection, AnswerVisual } from '../../../shared/answers/records.ts'
import { UNTITLED_VISUAL } from '../../../shared/answers/sections.ts'
import { comparisonOf } from '../../../shared/answers/visuals/comparison.ts'
import { barsOf, mathBlockOf } from '../../../shared/answers/visuals/figures.ts'
import { edgesOf, nodesOf, starCentreOf } from '../../../shared/answers/visuals/graph.ts'
import { itemsOf } from '../../../shared/answers/visuals/lists.ts'
import { pickElement, visualTitleFor } from '../../../shared/answers/visuals/pick-element.ts'
import { dataTableOf } from '../../../shared/answers/visuals/tables.ts'
import { textOr } from '../../../shared/util/json.ts'
import { Boundary } from './boundary.tsx'
import { AnswerCode } from './code/answer-code.tsx'
import { CodeDiff } from './code/code-diff.tsx'
import { PromptCard, promptLinesOf } from './code/prompt-card.tsx'
import { Chart } from './figures/chart.tsx'
import { MathBlock } from './figures/math-block.tsx'
import { FlowGraph } from './graphs/flow-graph.tsx'
import { Hub } from './graphs/hub.tsx'
import { ITEM_SHAPES } from './lists/item-shapes.tsx'
import { RecordList } from './lists/record-list.tsx'
import { Sources } from './lists/sources.tsx'
import { Timeline } from './lists/timeline.tsx'
import { onDemand } from './on-demand.tsx'
import { ComparisonCard } from './tables/comparison-card.tsx'
import { DataTable } from './tables/data-table.tsx'
import { SecureTable } from './tables/secure-table.tsx'
import { SpecSheet } from './tables/spec-sheet.tsx'
import kit from './visuals.module.css'

/**
 * The import stands inside the callback, so loading this module does not load the show module with
 * it, as a static import would.
 */
const ShowUi = onDemand(async () => (await import('../show/show-ui.tsx')).ShowUi)

/** These widgets have a head line of their own and get no caption. */
const SELF_TITLED = ['code-block', 'code-diff', 'secure-table', 'prompt-card', 'math-block']

interface WidgetProps {
  visual: AnswerVisual
  /** The visual's title, unless it repeats another. */
  title: string
  /** The card is narrower than its full width. */
  compact: boolean
}

/**
 * Runs inside the Boundary of SectionVisual, so an error thrown while the visual is parsed here
 * empties this visual and not the whole answer. A case without anything to draw returns null or
 * false, which React renders as nothing.
 */
function Widget({ visual, title, compact }: WidgetProps) {
  const choice = pickElement({ visual })
  switch (choice.element) {
    case 'none':
      return null
    case 'record-list':
      return <RecordList items={choice.records.items} more={choice.records.more} />
    case 'math-block': {
      // The assertion holds only as long as pickElement chooses this element just for visuals that
      // mathBlockOf can read. The same bond exists for comparisonOf and starCentreOf below, so
      // change the choice and the parser together.
      const { expr, latex, note, label } = mathBlockOf(visual)!
      // The title is handed over only when the formula has a label. SectionVisual adds no caption
      // for this element, so without a label the title appears nowhere.
      return <MathBlock label={label && title} steps={[{ expression: expr, latex, note }]} />
    }
    case 'show-ui':
      return <ShowUi program={textOr(visual.ui, '')} />
    case 'prompt-card': {
      const lines = promptLinesOf(visual)
      // The comparison yields false for an empty list, which draws nothing. A bare `lines.length
      // &&` would print a 0.
      return lines.length > 0 && <PromptCard title={title} lines={lines} />
    }
    case 'code-block':
      return <AnswerCode {...choice.code} />
    case 'code-diff':
      return <CodeDiff {...choice.diff} />
    case 'sources':
      return <Sources sources={choice.sources} />
    case 'timeline':
      // The spread follows `time`, so an event's own time replaces its number. A third event
      // without that property gets "3".
      return <Timeline events={choice.events.map((event, index) => ({ time: `${index + 1}`, ...event }))} />
    case 'spec-sheet':
      return <SpecSheet rows={choice.spec.rows} />
    case 'chart':
      return <Chart bars={barsOf(visual) ?? []} />
    case 'secure-table':
      return <SecureTable secure={choice.secure} />
    case 'data-table': {
      const table = dataTableOf(visual)
      // An initial says nothing about a row that may begin with a year or a figure.
      return table.rows.length > 0 && <DataTable {...table} renderLead={() => null} />
    }
    case 'comparison-card':
      return <ComparisonCard {...comparisonOf(visual.nodes)!} />
    case 'flow-graph':
      return <FlowGraph {...choice.graph} compact={compact} />
    case 'hub': {
      const nodes = nodesOf(visual)
      // Edges are read against the nodes, and the centre is then found from both, so this order is
      // fixed.
      const edges = edgesOf(visual, nodes)
      return <Hub centre={starCentreOf(nodes, edges)!} nodes={nodes} edges={edges} compact={compact} />
    }
    default: {
      // Each element without a case of its own must be a key of ITEM_SHAPES. A new element needs
      // either a case above or an entry there.
      const Shape = ITEM_SHAPES[choice.element]
      const items = itemsOf(visual)
      return items.length > 0 && <Shape items={items} />
    }
  }
}

interface SectionVisualProps {
  section: AnswerSection
  cardTitle: string
  compact: boolean
}

/** Draws the element that is chosen for a section's visual, under its title. */
export function SectionVisual({ section, cardTitle, compact }: SectionVisualProps) {
  if (!section.visual) return null
  // The placeholder title is blanked in a copy, which leaves the section as it was. The copy is a
  // new object at each render, whereas Boundary gets `section.visual` itself as its input, which
  // stays the same object from render to render of one section.
  const visual = section.visual.title === UNTITLED_VISUAL ? { ...section.visual, title: '' } : section.visual
  // A section's heading is the first line of its text, and the title of a visual that has none of its own.
  const [heading = ''] = section.text.split('\n', 1)
  // The inner call weighs the visual's own title against the card's, the outer one weighs the
  // result against the section's heading.
  const title = visualTitleFor(heading, visualTitleFor(cardTitle, visual.title))
  const { element } = pickElement(section)
  // Must come before the figure is built, or a section without an element would leave an empty
  // frame.
  if (element === 'none') return null
  const captioned = title && !SELF_TITLED.includes(element)
  return (
    <figure className={kit.visual} data-kind={visual.kind}>
      {captioned && <figcaption>{title}</figcaption>}
      <Boundary name="answer-visual" input={section.visual}>
        <Widget visual={visual} title={title} compact={compact} />
      </Boundary>
    </figure>
  )
}
