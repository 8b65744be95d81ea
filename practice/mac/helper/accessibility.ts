import { setTimeout as sleep } from 'node:timers/promises'
import type { Rectangle } from '../../../src/platform/screen.ts'
import type { DevTools } from '../chromium/devtools.ts'
import type { MacForHelper } from './deps.ts'

export interface ScreenElement {
  /** The same for as long as the element lives: the DevTools session of its page, and its node there. */
  id: string
  /** An ARIA role, "text" for a text on its own, or "webarea" for a page in the browser. */
  role: string
  name: string
  value?: string
  /** The address of a link or a page. */
  url?: string
  enabled: boolean
  focused: boolean
  selected?: boolean
  expanded?: boolean
  checked?: boolean | 'mixed'
  /** In screen coordinates, also where it is scrolled out of sight. */
  bounds: Rectangle
}

export interface ScreenWindow {
  app: string
  /** Null for a window that has no process of a practice app. */
  pid: number | null
  title: string
  bounds: Rectangle
  elements: ScreenElement[]
}

export interface ScreenReading {
  /** The front window first. */
  windows: ScreenWindow[]
  /** What belongs to no window: the menu bar, the dock, the system's own alerts. */
  desktop: ScreenElement[]
}

interface AccessibleNode {
  nodeId: string
  ignored: boolean
  backendDOMNodeId?: number
  childIds?: string[]
  role?: { value: string }
  name?: { value: string }
  value?: { value: unknown }
  properties?: { name: string; value: { value: unknown } }[]
}

interface Document {
  session: string
  root: AccessibleNode | undefined
  nodes: Map<string, AccessibleNode>
  places: Map<number, Place>
}

interface Place {
  /** Within its document, in pixels of the device. */
  bounds: [number, number, number, number]
  paintOrder: number
  /** Where the element is a window: what the desktop wrote on it. */
  window?: { app: string; pid: number | null }
}

const FRAME_TIMEOUT_MS = 1000

const roles: Record<string, string> = { StaticText: 'text', RootWebArea: 'webarea' }
const neverElements = new Set(['InlineTextBox', 'ListMarker', 'LabelText', 'Iframe'])

/** Reads everything on the screen as an accessibility client does, the pages in the practice browser among it. */
export function createScreenReader({ devtools, screen }: Pick<MacForHelper, 'devtools' | 'screen'>) {
  /** The frames with a process of their own, by their session. */
  const frames = new Map<string, { frameId: string; parent: string }>()
  devtools.on('Target.attachedToTarget', ({ sessionId, targetInfo }, parent) => {
    if (targetInfo.type === 'iframe' && parent)
      frames.set(sessionId, { frameId: targetInfo.targetId, parent })
  })
  devtools.on('Target.detachedFromTarget', ({ sessionId }) => frames.delete(sessionId))

  return async function readScreen(): Promise<ScreenReading> {
    const inside = new Map<string, Document>()
    const [top, metrics] = await Promise.all([
      readDocuments(devtools, screen, inside),
      devtools.send('Page.getLayoutMetrics', {}, screen),
      ...[...frames].map(async ([session, { frameId, parent }]) => {
        // A frame may go while it is read, and one that hangs doesn't keep the others from being read.
        const owner = devtools.send('DOM.getFrameOwner', { frameId }, parent).catch(() => null)
        const document = await Promise.race([
          readDocuments(devtools, session, inside).catch(() => undefined),
          sleep(FRAME_TIMEOUT_MS, undefined, { ref: false }),
        ])
        const node = (await owner)?.backendNodeId
        if (document && node) inside.set(`${parent}:${node}`, document)
      }),
    ])
    const ratio = metrics.layoutViewport.clientWidth / metrics.cssLayoutViewport.clientWidth
    return top ? arrange(top, inside, ratio) : { windows: [], desktop: [] }
  }
}

/** Reads a session's pages: answers its own, and notes those in frames of the same process by their element. */
async function readDocuments(devtools: DevTools, session: string, inside: Map<string, Document>) {
  const { documents, strings } = await devtools.send(
    'DOMSnapshot.captureSnapshot',
    { computedStyles: [], includePaintOrder: true },
    session,
  )
  const read: Document[] = await Promise.all(
    // biome-ignore lint/suspicious/noExplicitAny: the protocol's snapshot of a document.
    documents.map(async (snapshot: any): Promise<Document> => {
      const frameId = strings[snapshot.frameId]
      const tree = await devtools.send('Accessibility.getFullAXTree', { frameId }, session)
      const nodes: AccessibleNode[] = tree.nodes
      return {
        session,
        root: nodes[0],
        nodes: new Map(nodes.map((node) => [node.nodeId, node])),
        places: placesOf(snapshot, strings),
      }
    }),
  )
  for (const [at, { nodes }] of documents.entries()) {
    const { index, value } = nodes.contentDocumentIndex
    for (const [entry, node] of index.entries()) {
      inside.set(`${session}:${documents[at].nodes.backendNodeId[node]}`, read[value[entry]]!)
    }
  }
  return read[0]
}

// biome-ignore lint/suspicious/noExplicitAny: the protocol's snapshot of a document.
function placesOf({ nodes, layout, scrollOffsetX = 0, scrollOffsetY = 0 }: any, strings: string[]) {
  const places = new Map<number, Place>()
  for (const [entry, node] of layout.nodeIndex.entries()) {
    const [x, y, width, height] = layout.bounds[entry]
    const place: Place = {
      bounds: [x - scrollOffsetX, y - scrollOffsetY, width, height],
      paintOrder: layout.paintOrders[entry],
    }
    const attributes: number[] = nodes.attributes[node]
    const attribute = (name: string) => {
      const at = attributes.findIndex((text, index) => index % 2 === 0 && strings[text] === name)
      return at < 0 ? undefined : strings[attributes[at + 1]!]
    }
    const app = attribute('data-app')
    if (app) place.window = { app, pid: Number(attribute('data-pid')) || null }
    places.set(nodes.backendNodeId[node], place)
  }
  return places
}

function arrange(top: Document, inside: Map<string, Document>, ratio: number): ScreenReading {
  const windows: { window: ScreenWindow; paintOrder: number }[] = []
  const desktop: ScreenElement[] = []

  /** `within` is the list for what is found; `said` the name of the element around it. */
  function visit(
    document: Document,
    node: AccessibleNode,
    origin: { x: number; y: number },
    within: ScreenElement[],
    said: string,
  ) {
    const { session } = document
    const place = document.places.get(node.backendDOMNodeId ?? 0)
    const [x, y, width, height] = (place?.bounds ?? [0, 0, 0, 0]).map(
      (length) => length / ratio,
    ) as Place['bounds']
    const bounds = { x: origin.x + x, y: origin.y + y, width, height }

    if (document === top && place?.window) {
      within = []
      const window = { ...place.window, title: node.name?.value ?? '', bounds, elements: within }
      windows.push({ window, paintOrder: place.paintOrder })
    } else if (place && !node.ignored && node !== top.root) {
      const element = elementOf(node, `${session}:${node.backendDOMNodeId}`, bounds)
      const repeated = element?.role === 'text' && said.includes(element.name)
      if (element && !repeated) {
        within.push(element)
        said = element.name
      }
    }

    const page = inside.get(`${session}:${node.backendDOMNodeId}`)
    if (page?.root) visit(page, page.root, bounds, within, '')
    for (const id of node.childIds ?? []) {
      const child = document.nodes.get(id)
      if (child) visit(document, child, origin, within, said)
    }
  }

  if (top.root) visit(top, top.root, { x: 0, y: 0 }, desktop, '')
  windows.sort((a, b) => b.paintOrder - a.paintOrder)
  return { windows: windows.map(({ window }) => window), desktop }
}

/** Undefined for what only holds others together. */
function elementOf(node: AccessibleNode, id: string, bounds: Rectangle): ScreenElement | undefined {
  const role = node.role?.value ?? ''
  const property = (name: string) => node.properties?.find((each) => each.name === name)?.value.value
  const name = node.name?.value ?? ''
  const value = node.value?.value
  if (neverElements.has(role) || !(name || value !== undefined || property('focusable'))) return undefined
  const state = (name: string) => {
    const found = property(name)
    return found === undefined
      ? {}
      : { [name]: found === 'mixed' ? found : found === true || found === 'true' }
  }
  return {
    id,
    role: roles[role] ?? role.toLowerCase(),
    name,
    ...(value === undefined ? {} : { value: String(value) }),
    ...(property('url') ? { url: String(property('url')) } : {}),
    enabled: property('disabled') !== true,
    focused: role !== 'RootWebArea' && property('focused') === true,
    ...state('selected'),
    ...state('expanded'),
    ...state('checked'),
    bounds,
  }
}
