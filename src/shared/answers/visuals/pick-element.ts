/*
 * Turns an answer section of unknown shape into one element choice: an element name, a fixed
 * reason and, for some elements, the view that its reader has already built. The visual is taken
 * out of the section, tested for math, then sorted by its kind, with tables and graphs going on to
 * pickers of their own. Readers report unusable input with an empty result, which leads to "none"
 * or to a plainer element, so the caller gets a choice in either case. The title helper works
 * apart from this and compares two titles by their letters and digits.
 */
import { trimmedText } from '../../util/cut-text.ts'
import { asObject, type JsonObject } from '../../util/json.ts'
import { listOf } from '../../util/present.ts'
import { type CodeView, codeOf, type DiffView, diffOf } from './code.ts'
import { comparisonOf } from './comparison.ts'
import { cellText } from './fields.ts'
import { barsOf, mathBlockOf } from './figures.ts'
import { type FlowLayout, flowLayoutOf, GRAPH_NODES_MAX, starCentreOf } from './graph.ts'
import {
  itemsOf,
  type RecordsView,
  recordsOf,
  type SourceRow,
  sourcesOf,
  type TimelineRow,
  timelineOf,
} from './lists.ts'
import { type SecureTableView, type SpecSheetView, securedTableOf, specOf, specSheetOf } from './tables.ts'

/** The widgets of these elements read the visual themselves. */
type PlainElement =
  | 'math-block'
  | 'show-ui'
  | 'prompt-card'
  | 'chart'
  | 'data-table'
  | 'comparison-card'
  | 'hub'
  | 'layers'
  | 'outline'
  | 'chips'
  | 'frame'
  | 'none'

/** `why` is a fixed reason for logs and diagnostics. */
export type AnswerElementChoice = { why: string } & (
  | { element: PlainElement }
  | { element: 'record-list'; records: RecordsView }
  | { element: 'code-block'; code: CodeView }
  | { element: 'code-diff'; diff: DiffView }
  | { element: 'sources'; sources: SourceRow[] }
  | { element: 'timeline'; events: TimelineRow[] }
  | { element: 'spec-sheet'; spec: SpecSheetView }
  | { element: 'secure-table'; secure: SecureTableView }
  | { element: 'flow-graph'; graph: FlowLayout }
)

const none = (why: string): AnswerElementChoice => ({ element: 'none', why })

/**
 * The secured reading goes first because both readers accept a two-column table. With columns
 * "owner" and "note" and three short rows, the sheet reader could succeed too, and the viewer and
 * the rule would be lost.
 */
function pickTable(visual: JsonObject): AnswerElementChoice {
  const secure = securedTableOf(visual)
  if (secure) return { element: 'secure-table', why: 'table kind with a row rule', secure }
  const spec = specSheetOf(visual)
  if (spec) return { element: 'spec-sheet', why: 'two-column table of figures', spec }
  return { element: 'data-table', why: 'table kind' }
}

function pickGraph(visual: JsonObject): AnswerElementChoice {
  // Counts the raw entries, before any layout is tried, so malformed nodes count towards the limit
  // too.
  const isLong = listOf(visual.nodes).length > GRAPH_NODES_MAX
  if (isLong && visual.kind === 'hub') return { element: 'outline', why: 'hub with too many nodes to draw' }
  // The nodes are passed off as the items of a "steps" visual so that the timeline reader accepts
  // them. Edges are left behind, so the order of the list has to carry the sequence. If no events
  // come out, the layout below still gets its try.
  const events = isLong && timelineOf({ kind: 'steps', items: visual.nodes })
  if (events) return { element: 'timeline', why: 'graph with too many nodes to draw', events }
  const graph = flowLayoutOf(visual)
  if (!graph) return none('graph with fewer than two nodes')
  if (visual.kind === 'flow') return { element: 'flow-graph', why: 'flow kind', graph }
  // Flows have returned by now, so this tests hubs alone. The edges decide, not the kind: a hub
  // without a star centre keeps its layout and is drawn as a flow.
  if (starCentreOf(graph.nodes, graph.edges))
    return { element: 'hub', why: 'hub kind, and the edges make a star' }
  return { element: 'flow-graph', why: 'hub kind with a multi-hop graph', graph }
}

/** Chooses the element that draws a section's visual. A malformed visual gets "none". */
export function pickElement(section: unknown): AnswerElementChoice {
  const visual = asObject(asObject(section)?.visual)
  if (!visual) return none('no visual')
  // Must stay ahead of the switch: an arithmetic chart has a kind with a case of its own below and
  // would be drawn as bars.
  if (mathBlockOf(visual)) return { element: 'math-block', why: 'math kind or arithmetic chart' }
  const { kind } = visual
  switch (kind) {
    case 'records': {
      const records = recordsOf(visual)
      return records
        ? { element: 'record-list', why: 'records kind', records }
        : none('records kind with no rows')
    }
    case 'show':
      return trimmedText(visual.ui)
        ? { element: 'show-ui', why: 'show kind' }
        : none('show kind with no program')
    case 'snippet':
      return { element: 'prompt-card', why: 'snippet is a prompt to copy' }
    case 'code': {
      const code = codeOf(visual)
      return code ? { element: 'code-block', why: 'code kind', code } : none('code kind with nothing in it')
    }
    case 'diff': {
      const diff = diffOf(visual)
      return diff ? { element: 'code-diff', why: 'diff kind', diff } : none('diff kind with no usable lines')
    }
    case 'sources': {
      const sources = sourcesOf(visual)
      return sources
        ? { element: 'sources', why: 'sources kind', sources }
        : none('sources kind with no named domain')
    }
    // Both kinds share one reader and one element; here the kind changes only the reason.
    case 'steps':
    case 'timeline': {
      const events = timelineOf(visual)
      const why = kind === 'steps' ? 'steps kind, an ordered procedure' : 'timeline kind, dated events'
      return events ? { element: 'timeline', why, events } : none(`${kind} kind with no titled rows`)
    }
    case 'spec': {
      const spec = specOf(visual)
      return spec ? { element: 'spec-sheet', why: 'spec kind', spec } : none('spec kind with no rows')
    }
    case 'table':
      return pickTable(visual)
    // Nodes alternate between two options, so indexes 0, 2 and 4 belong to the first and 1, 3 and
    // 5 to the second. Only a count of exactly three is diverted to the outline.
    case 'compare':
      // The third would be taken for a trait of the first.
      if (itemsOf(visual).length === 3) return { element: 'outline', why: 'compare of three options' }
      return comparisonOf(visual.nodes)
        ? { element: 'comparison-card', why: 'compare kind' }
        : none('compare with nothing to compare')
    case 'hub':
    case 'flow':
      return pickGraph(visual)
    case 'chart': {
      // Reads the bars a second time as label and value rows, to see whether a chart would lose
      // some. With values 5 and "n/a" the sheet has two rows; if only one bar is usable, 2 > 1
      // selects the sheet. Equal counts stay a chart.
      const spec = specOf({ ...visual, kind: 'spec', rows: visual.bars })
      if (spec && spec.rows.length > (barsOf(visual)?.length ?? 0))
        return { element: 'spec-sheet', why: 'chart with values that are no numbers', spec }
      return { element: 'chart', why: 'chart kind' }
    }
    // These kinds are also element names, so the narrowed kind is returned as the element. A kind
    // added here must be in PlainElement too.
    case 'layers':
    case 'outline':
    case 'chips':
    case 'frame':
      return itemsOf(visual).length > 0
        ? { element: kind, why: `${kind} kind` }
        : none(`${kind} kind with no labelled items`)
    default:
      return none(`unknown kind ${cellText(kind)}`)
  }
}

/**
 * Keeps the span from the first letter or digit to the last, so " Q3 Sales: " becomes "q3 sales"
 * while marks inside stay. Whitespace is collapsed first because the dot does not match line
 * breaks.
 */
function comparableTitle(title: string): string {
  return /[\p{L}\p{N}](?:.*[\p{L}\p{N}])?/u.exec(title.toLowerCase().replace(/\s+/g, ' '))?.[0] ?? ''
}

/** The visual's title, or "" when it only repeats the card's. */
export function visualTitleFor(cardTitle: unknown, visualTitle: unknown): string {
  const title = trimmedText(visualTitle)
  // A title of marks alone, such as "***", gives "" here. The check for that below keeps it from
  // matching a card title that is empty or also has only marks.
  const comparable = comparableTitle(title)
  return comparable && comparable === comparableTitle(trimmedText(cardTitle)) ? '' : title
}
