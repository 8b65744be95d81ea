import { setTimeout as sleep } from 'node:timers/promises'
import type { Rectangle } from '../../../src/platform/screen.ts'
import type { DevTools } from '../chromium/devtools.ts'

export interface ScreenElement {
  /** The same for as long as the element lives. */
  id: string
  /** The DevTools session of its page, and its node there. */
  session: string
  node: number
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
  /** It accepts text. */
  editable?: true
  multiline?: true
  /** A password field: its value is never read. */
  secure?: true
  /** Return presses it in its dialog. In a web page no system tells. */
  isDefault?: true
  /** What a tooltip says of it. */
  help?: string
  /** How far its content is scrolled, in percent, along each way that it scrolls. */
  scroll?: { v?: number; h?: number }
  /** In screen coordinates, also where it is scrolled out of sight. */
  bounds: Rectangle
  /** The part of it that is not scrolled out of sight. */
  inSight: Rectangle
  visible: boolean
  /** The group that contains it. */
  group: { role: string; name: string }
  /** The id of the element around it. */
  parent?: string
}

export interface ScreenWindow {
  id: number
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
  /** How far it is scrolled, and its whole size, in pixels of the device. */
  scrolled: number[]
}

interface Place {
  /** Within its document, in pixels of the device. */
  bounds: [number, number, number, number]
  paintOrder: number
  /** It clips overflowing content. */
  clips: boolean
  scroll?: ScreenElement['scroll']
  secure: boolean
  isDefault: boolean
  help: string
  /** For a window: the facts that the desktop attached to it. */
  window?: { id: number; app: string; pid: number | null }
}

const FRAME_TIMEOUT_MS = 1000
/** A busy machine slows every page, a hung page only itself. */
const FRAME_TIMEOUT_FACTOR = 5
/** The timeout passes in steps: a machine that stands still for a moment skips only one of them. */
const FRAME_TIMEOUT_STEPS = 5

/** Resolves when a frame has had far longer than the page around it needed for the same. */
async function frameTimeout(page: Promise<unknown>): Promise<void> {
  const startedAt = performance.now()
  await page
  const timeoutMs = Math.max(FRAME_TIMEOUT_MS, FRAME_TIMEOUT_FACTOR * (performance.now() - startedAt))
  for (let step = 0; step < FRAME_TIMEOUT_STEPS; step++)
    await sleep(timeoutMs / FRAME_TIMEOUT_STEPS, undefined, { ref: false })
}

const isStyled = `document.readyState === 'complete' ||
  [...document.querySelectorAll('link[rel=stylesheet]')].every(({ sheet }) => sheet)`

const roles: Record<string, string> = { StaticText: 'text', RootWebArea: 'webarea' }
const neverElements = new Set(['InlineTextBox', 'ListMarker', 'LabelText', 'Iframe'])
const groups = new Set(
  'alertdialog banner complementary form grid group listbox log main navigation radiogroup region tablist toolbar'.split(
    ' ',
  ),
)

/** Reads everything on the screen as an accessibility client does, including the pages in the practice browser. */
export function createScreenReader({ devtools, screen }: { devtools: DevTools; screen: string }) {
  /** The frames with a process of their own, by their session. */
  const frames = new Map<string, { frameId: string; parent: string }>()
  devtools.on('Target.attachedToTarget', ({ sessionId, targetInfo }, parent) => {
    if (targetInfo.type === 'iframe' && parent)
      frames.set(sessionId, { frameId: targetInfo.targetId, parent })
  })
  devtools.on('Target.detachedFromTarget', ({ sessionId }) => frames.delete(sessionId))
  /** The frames that still owe an answer to an earlier reading. Waiting for them again would delay each reading. */
  const hung = new Set<string>()

  /** A page that still waits for its styles shows nothing yet. */
  async function readPage(session: string, inside: Map<string, Document>) {
    const [document, { result }] = await Promise.all([
      readDocuments(devtools, session, inside),
      devtools.send('Runtime.evaluate', { expression: isStyled }, session),
    ])
    return result.value ? document : undefined
  }

  /** Reads a frame of `page`, unless it takes far longer than the page itself. */
  async function readFrame(session: string, inside: Map<string, Document>, page: Promise<unknown>) {
    if (hung.has(session)) return undefined
    let answered = false
    const reading = readPage(session, inside)
      .catch(() => undefined)
      .finally(() => {
        answered = true
        hung.delete(session)
      })
    const document = await Promise.race([reading, frameTimeout(page)])
    if (!answered) hung.add(session)
    return document
  }

  /** Frames whose session `skip` accepts are read as empty. */
  return async function readScreen(skip: (session: string) => boolean = () => false): Promise<ScreenReading> {
    const inside = new Map<string, Document>()
    const page = readDocuments(devtools, screen, inside)
    const [top, metrics] = await Promise.all([
      page,
      devtools.send('Page.getLayoutMetrics', {}, screen),
      ...[...frames].map(async ([session, { frameId, parent }]) => {
        if (skip(session)) return
        // A frame may close while it is read.
        const owner = devtools.send('DOM.getFrameOwner', { frameId }, parent).catch(() => null)
        const document = await readFrame(session, inside, page)
        const node = (await owner)?.backendNodeId
        if (document && node) inside.set(`${parent}:${node}`, document)
      }),
    ])
    const ratio = metrics.layoutViewport.clientWidth / metrics.cssLayoutViewport.clientWidth
    return top ? arrange(top, inside, ratio) : { windows: [], desktop: [] }
  }
}

/** Reads a session's documents. Returns its own, and records those of same-process frames by their element. */
async function readDocuments(devtools: DevTools, session: string, inside: Map<string, Document>) {
  const { documents, strings } = await devtools.send(
    'DOMSnapshot.captureSnapshot',
    { computedStyles: ['overflow-x', 'overflow-y'], includePaintOrder: true, includeDOMRects: true },
    session,
  )
  const trees: Promise<{ nodes: AccessibleNode[] }>[] = documents.map(({ frameId }: { frameId: number }) =>
    devtools.send('Accessibility.getFullAXTree', { frameId: strings[frameId] }, session),
  )
  // A nested page may close meanwhile and then never answers.
  const nestedTree = (at: number) =>
    Promise.race([trees[at]!.catch(() => undefined), frameTimeout(trees[0]!)])
  const read: Document[] = await Promise.all(
    // biome-ignore lint/suspicious/noExplicitAny: the protocol's snapshot of a document.
    documents.map(async (snapshot: any, at: number): Promise<Document> => {
      const nodes = (await (at === 0 ? trees[0] : nestedTree(at)))?.nodes ?? []
      return {
        session,
        root: nodes[0],
        nodes: new Map(nodes.map((node) => [node.nodeId, node])),
        places: placesOf(snapshot, strings),
        scrolled: [
          snapshot.scrollOffsetX ?? 0,
          snapshot.scrollOffsetY ?? 0,
          snapshot.contentWidth,
          snapshot.contentHeight,
        ],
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
    const attributes: number[] = nodes.attributes[node]
    const attribute = (name: string) => {
      const at = attributes.findIndex((text, index) => index % 2 === 0 && strings[text] === name)
      return at < 0 ? undefined : strings[attributes[at + 1]!]
    }
    // The overflow of a document's root elements applies to the whole viewport.
    const clips =
      !/^(HTML|BODY)$/.test(strings[nodes.nodeName[node]]!) &&
      layout.styles[entry].some((style: number) => strings[style] !== 'visible')
    const place: Place = {
      bounds: [x - scrollOffsetX, y - scrollOffsetY, width, height],
      paintOrder: layout.paintOrders[entry],
      clips,
      scroll: clips ? scrollOf(layout.scrollRects[entry], layout.clientRects[entry]) : undefined,
      secure: attribute('type') === 'password',
      isDefault: /\bprimary\b/.test(attribute('class') ?? ''),
      help: attribute('title') ?? '',
    }
    const app = attribute('data-app')
    if (app) {
      const [id, pid] = ['data-window', 'data-pid'].map((name) => Number(attribute(name)) || null)
      place.window = { id: id ?? 0, app, pid: pid ?? null }
    }
    places.set(nodes.backendNodeId[node], place)
  }
  return places
}

/** Returns undefined when nothing is scrolled out of view. */
function scrollOf([left, top, wide, high]: number[] = [], [, , width, height]: number[] = []) {
  const along = (at = 0, length = 0, seen = 0) =>
    length > seen ? Math.round((100 * at) / (length - seen)) : undefined
  const [v, h] = [along(top, high, height), along(left, wide, width)]
  if (v === undefined && h === undefined) return undefined
  return { ...(v === undefined ? {} : { v }), ...(h === undefined ? {} : { h }) }
}

/** The intersection. */
export function meet(a: Rectangle, b: Rectangle): Rectangle {
  const [x, y] = [Math.max(a.x, b.x), Math.max(a.y, b.y)]
  const width = Math.max(0, Math.min(a.x + a.width, b.x + b.width) - x)
  const height = Math.max(0, Math.min(a.y + a.height, b.y + b.height) - y)
  return { x, y, width, height }
}

function arrange(top: Document, inside: Map<string, Document>, ratio: number): ScreenReading {
  const windows: { window: ScreenWindow; paintOrder: number }[] = []
  const desktop: ScreenElement[] = []

  interface Around {
    /** Where the document is shown. */
    origin: Rectangle
    /** The list that collects the results. */
    within: ScreenElement[]
    /** The name of the element around it. */
    said: string
    /** The id of the element around it. */
    parent?: string | undefined
    group: ScreenElement['group']
    /** Its visible area. */
    clip: Rectangle
    /** It is within a link of a web page. */
    isCaption?: boolean
  }

  function visit(document: Document, node: AccessibleNode, around: Around) {
    let { within, said, parent, group, clip } = around
    const { origin } = around
    const { session } = document
    const place = document.places.get(node.backendDOMNodeId ?? 0)
    const [x, y, width, height] = (place?.bounds ?? [0, 0, 0, 0]).map(
      (length) => length / ratio,
    ) as Place['bounds']
    // A page keeps its place while its content moves.
    const isPage = document !== top && node === document.root
    const bounds = isPage ? origin : { x: origin.x + x, y: origin.y + y, width, height }
    const role = node.role?.value ?? ''

    if (document === top && place?.window) {
      within = []
      const window = { ...place.window, title: node.name?.value ?? '', bounds, elements: within }
      windows.push({ window, paintOrder: place.paintOrder })
    } else if (place && !node.ignored && node !== top.root) {
      const element = elementOf(node, place, session, bounds)
      const repeated = element?.role === 'text' && said.includes(element.name) && !around.isCaption
      if (element && !repeated) {
        const seen = meet(clip, bounds)
        const page = element.role === 'webarea'
        const scroll =
          page && scrollOf(document.scrolled, [0, 0, origin.width * ratio, origin.height * ratio])
        within.push({
          ...element,
          ...(place.isDefault && document === top ? { isDefault: true } : {}),
          ...(scroll ? { scroll } : {}),
          inSight: seen,
          visible: seen.width > 0 && seen.height > 0,
          group,
          ...(parent && { parent }),
        })
        said = element.name
        parent = element.id
      }
    }
    if (groups.has(role) && !node.ignored) group = { role, name: node.name?.value ?? '' }
    if (place?.clips) clip = meet(clip, bounds)

    const page = inside.get(`${session}:${node.backendDOMNodeId}`)
    if (page?.root) {
      const inner = { origin: bounds, within, said: '', parent, group, clip: meet(clip, bounds) }
      visit(page, page.root, inner)
    }
    // As in a real browser, a web page's button has no elements inside it.
    if (document !== top && role === 'button') return
    // The caption of its link is one.
    const isCaption = around.isCaption || (document !== top && role === 'link')
    for (const id of node.childIds ?? []) {
      const child = document.nodes.get(id)
      if (child) visit(document, child, { origin, within, said, isCaption, parent, group, clip })
    }
  }

  const all = { x: 0, y: 0, width: Infinity, height: Infinity }
  const start = { origin: all, within: desktop, said: '', group: { role: '', name: '' }, clip: all }
  if (top.root) visit(top, top.root, start)
  windows.sort((a, b) => b.paintOrder - a.paintOrder)
  return { windows: windows.map(({ window }) => window), desktop }
}

/** Returns undefined for a plain container. */
function elementOf(
  node: AccessibleNode,
  { secure, help, scroll }: Place,
  session: string,
  bounds: Rectangle,
): Omit<ScreenElement, 'inSight' | 'visible' | 'group'> | undefined {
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
    id: `${session}:${node.backendDOMNodeId}`,
    session,
    node: node.backendDOMNodeId ?? 0,
    role: roles[role] ?? role.toLowerCase(),
    name,
    ...(value === undefined || secure ? {} : { value: String(value) }),
    ...(property('url') ? { url: String(property('url')) } : {}),
    enabled: property('disabled') !== true,
    focused: role !== 'RootWebArea' && property('focused') === true,
    ...state('selected'),
    ...state('expanded'),
    ...state('checked'),
    ...(property('editable') ? { editable: true } : {}),
    ...(property('multiline') ? { multiline: true } : {}),
    ...(secure ? { secure } : {}),
    ...(help ? { help } : {}),
    ...(scroll ? { scroll } : {}),
    bounds,
  }
}
