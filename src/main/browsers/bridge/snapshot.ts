/*
 * Reads a tab by running one script in each of its frames and merges the replies into a single
 * snapshot. The caller supplies the frames and the evaluate function, so nothing here depends on
 * the protocol. Replies are untrusted text: they are parsed, checked against a schema, and
 * stripped of password values before they enter the result.
 */
import { z } from 'zod'
import { isPasswordField } from '../../../shared/safety/password-fields.ts'
import { parseJson } from '../../../shared/util/json.ts'
import { buildFrameSnapshotJs } from '../page-scripts/bridge-scripts.ts'
import { type FrameSnapshot, SECURE_ROLE } from '../page-scripts/contract.ts'
import type { DomFrame, DomNode, DomSnapshot, SnapshotTarget, Transport } from './contract.ts'

const DEFAULT_MAX_NODES = 400
const DEFAULT_MAX_DEPTH = 64

/** Validates what a frame's script says of an element. */
export const nodeFactsSchema = z.object({
  nodeId: z.string(),
  backendNodeId: z.number(),
  role: z.string(),
  tag: z.string(),
  inputType: z.string().optional(),
  autocomplete: z.string().optional(),
  label: z.string(),
  disabled: z.boolean(),
  isDefaultButton: z.literal(true).optional(),
  inForm: z.literal(true).optional(),
})

/**
 * The texts fall back one by one, but the nodes stand or fall together: a single malformed element
 * empties the list of its frame.
 */
const frameSnapshotSchema: z.ZodType<FrameSnapshot> = z.object({
  url: z.string().catch(''),
  origin: z.string().catch(''),
  title: z.string().catch(''),
  nodes: z
    .array(
      nodeFactsSchema.extend({
        value: z.string().optional(),
        checked: z.boolean().optional(),
        rect: z.object({ x: z.number(), y: z.number(), w: z.number(), h: z.number() }),
        depth: z.number(),
      }),
    )
    .catch([]),
})

interface TabToRead extends Pick<SnapshotTarget, 'maxNodes' | 'maxDepth'> {
  transport: Transport
  tabId: string
  /** The top frame first. */
  frames: readonly DomFrame[]
  /**
   * Set by the caller before it looks up the tab and frames, so the reported time includes those
   * steps.
   */
  startedAt: number
  /** Runs a script in a frame and returns its text. */
  evaluate(frameId: string, expression: string): Promise<string>
}

/**
 * Reads all frames of a tab at once. A lower frame that fails is listed without nodes. Rejects when the top
 * frame fails, because a page that hangs must not pass for an empty one.
 */
export async function snapshotTab(tab: TabToRead): Promise<DomSnapshot> {
  const { transport, tabId, maxDepth = DEFAULT_MAX_DEPTH } = tab
  // A limit of zero or less still allows one node.
  const maxNodes = Math.max(1, tab.maxNodes ?? DEFAULT_MAX_NODES)
  const read = await Promise.all(
    tab.frames.map(async (frame, at) => {
      // Every frame may return the full limit, because the others' counts are not known yet. With
      // 400, two full frames give 800 nodes and the cut at the end keeps the first 400, so the top
      // frame goes first.
      const reply = tab.evaluate(frame.frameId, buildFrameSnapshotJs(frame.frameId, maxNodes, maxDepth))
      // Only the first frame's rejection gets through. A lower frame's failure becomes text that
      // yields no data.
      const { data } = frameSnapshotSchema.safeParse(
        parseJson(await (at === 0 ? reply : reply.catch(() => ''))),
      )
      // Uses || because the schema turns a missing text into an empty one, which must also give
      // way to what the driver reported.
      const place = { url: data?.url || frame.url, origin: data?.origin || frame.origin }
      const nodes = (data?.nodes ?? []).map((node): DomNode => {
        const { value, ...withoutValue } = node
        // For a password field the value is left out altogether and the role replaced, so later
        // code can recognise the field without seeing its content.
        const facts = isPasswordField({ ...node, autofill: node.autocomplete })
          ? { ...withoutValue, role: SECURE_ROLE }
          : node
        return { ...facts, ...place, frameId: frame.frameId, tabId }
      })
      return { frame: { ...frame, ...place }, title: data?.title ?? '', nodes }
    }),
  )
  // Undefined when the driver listed no frames, which gives a snapshot with empty texts and no
  // nodes.
  const [top] = read
  return {
    ok: true,
    connected: true,
    transport,
    tabId,
    url: top?.frame.url ?? '',
    origin: top?.frame.origin ?? '',
    title: top?.title ?? '',
    frames: read.map(({ frame }) => frame),
    nodes: read.flatMap(({ nodes }) => nodes).slice(0, maxNodes),
    ms: Math.max(0, Date.now() - tab.startedAt),
    screenshots: 0,
  }
}
