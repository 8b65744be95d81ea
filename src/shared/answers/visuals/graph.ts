import { asObject } from '../../util/json.ts'
import { objectsOf, presentFields } from '../../util/present.ts'
import { cellText, labelText } from './fields.ts'

export interface GraphNode {
  id: string
  label: string
  sub?: string
}

export interface GraphEdge {
  from: string
  to: string
  label?: string
}

export interface FlowLayout {
  nodes: (GraphNode & { column: number; row: number; state: 'active' | 'done' })[]
  edges: GraphEdge[]
}

/** A graph with more nodes has no room on the card. */
export const GRAPH_NODES_MAX = 6

export function nodesOf(visual: unknown): GraphNode[] {
  return objectsOf(asObject(visual)?.nodes)
    .map(({ id, label, sub }, index) => ({
      id: cellText(id) || `n${index}`,
      label: labelText(label) || cellText(id),
      ...presentFields({ sub: labelText(sub) }),
    }))
    .filter(({ label }) => label)
    .slice(0, GRAPH_NODES_MAX)
}

export function edgesOf(visual: unknown, nodes: readonly GraphNode[]): GraphEdge[] {
  const idOf = (end: unknown) => {
    const named = cellText(end)
    return (nodes.find(({ id }) => id === named) ?? nodes.find(({ label }) => label === named))?.id
  }
  return objectsOf(asObject(visual)?.edges)
    .map(({ from, to, label }) => ({
      from: idOf(from),
      to: idOf(to),
      ...presentFields({ label: labelText(label, 26) }),
    }))
    .filter((edge): edge is GraphEdge => edge.from !== edge.to && !!edge.from && !!edge.to)
}

/** The node that every edge touches and that is linked to all other nodes; undefined when there is none. */
export function starCentreOf(
  nodes: readonly GraphNode[],
  edges: readonly GraphEdge[],
): GraphNode | undefined {
  const touches = ({ from, to }: GraphEdge, { id }: GraphNode) => from === id || to === id
  if (nodes.length < 2 || !nodes.every((node) => edges.some((edge) => touches(edge, node)))) return undefined
  // Edges that enter and leave the same node form a path, not a star.
  return (
    nodes.find(({ id }) => edges.every(({ from }) => from === id)) ??
    nodes.find(({ id }) => edges.every(({ to }) => to === id))
  )
}

/** The edges without those that close a cycle, so that a step which leads back still comes after its source. */
function forwardEdges(nodes: readonly GraphNode[], edges: readonly GraphEdge[]): GraphEdge[] {
  const kept: GraphEdge[] = []
  const reaches = (start: string, goal: string): boolean =>
    start === goal || kept.some(({ from, to }) => from === start && reaches(to, goal))
  for (const { id } of nodes) {
    for (const edge of edges.filter(({ from }) => from === id))
      if (!reaches(edge.to, id) && !kept.some(({ from, to }) => from === id && to === edge.to))
        kept.push(edge)
  }
  return kept
}

export function flowLayoutOf(visual: unknown): FlowLayout | null {
  const nodes = nodesOf(visual)
  if (nodes.length < 2) return null
  const edges = edgesOf(visual, nodes)
  const forward = forwardEdges(nodes, edges)
  const depthOf = (id: string): number =>
    Math.max(0, ...forward.filter(({ to }) => to === id).map(({ from }) => depthOf(from) + 1))
  const columns = nodes.map(({ id }, index) => (edges.length > 0 ? depthOf(id) : index))
  return {
    nodes: nodes.map((node, index) => {
      const column = columns[index]!
      const row = columns.slice(0, index).filter((earlier) => earlier === column).length
      return { ...node, column, row, state: column === 0 && row === 0 ? 'active' : 'done' }
    }),
    edges,
  }
}
