// The visuals as a model is asked to write them. The readers beside this file accept more and never throw.
import { z } from 'zod'
import { FRAME_AREAS, RECORD_TONES } from './lists.ts'

/**
 * Carries no length limit. Sizes such as "at most 12 characters" stand only in the descriptions,
 * so a longer text still parses.
 */
const text = z.string()
/**
 * The field may be left out, but null is rejected.
 */
const note = text.optional()
/**
 * A bare set of fields, not a schema, so that it can be spread into objects that add an id, a
 * value or a depth.
 */
const labelled = { label: text, sub: note }
/**
 * Edges refer to nodes by id, but only the string type is checked: an edge to an id that no node
 * has still parses. The edges list is required, though it may be empty.
 */
const graph = {
  nodes: z.array(z.object({ id: text, ...labelled })),
  edges: z.array(z.object({ from: text, to: text, label: note })),
}

/**
 * The Kind parameter keeps each kind as a literal type, which lets the union tell its members
 * apart. Fields are spread last, so one called "kind" or "title" would replace the shared one.
 */
const visual = <Kind extends string, Fields extends z.ZodRawShape>(kind: Kind, use: string, fields: Fields) =>
  z.object({ kind: z.literal(kind), title: note, ...fields }).describe(use)

/**
 * The kind selects the one member to validate against, so errors concern that shape alone and an
 * unlisted kind fails. Counts in the descriptions guide the writer without being enforced: a chart
 * with nine bars parses.
 */
export const answerVisualSchema = z.discriminatedUnion('kind', [
  visual('table', 'facts in 2-5 columns, short cells', {
    columns: z.array(text),
    rows: z.array(z.array(text)),
    secured: z
      .object({ column: text, viewer: text, rule: text })
      .optional()
      .describe('only to explain row-level security: rows whose column is not the viewer are covered'),
  }),
  visual('spec', '2-6 properties of one thing', { rows: z.array(z.object({ label: text, value: text })) }),
  visual('records', 'up to 20 things that were found', {
    items: z.array(
      z.object({
        title: text,
        meta: note,
        pill: note,
        tone: z.enum(RECORD_TONES).optional(),
        url: note,
        at: z.number().optional().describe('epoch ms'),
      }),
    ),
    more: z.number().optional(),
  }),
  visual(
    'compare',
    'two options; at most 6 nodes, alternating: name of A, name of B, trait of A, trait of B…',
    {
      nodes: z.array(z.object(labelled)),
    },
  ),
  visual('chart', 'up to 8 amounts in one unit; sub is the amount as shown, such as "$95"', {
    bars: z.array(z.object({ ...labelled, value: z.number() })),
  }),
  visual('timeline', '2-6 dated events; time has at most 12 characters', {
    events: z.array(z.object({ time: text, title: text, detail: note })),
  }),
  visual('steps', '2-10 instructions in order', { items: z.array(z.object(labelled)) }),
  visual('flow', 'a process of 2-6 nodes with labels of one or two words', graph),
  visual('hub', 'one centre with an edge to each of 2-5 others', graph),
  visual('layers', 'a stack, top first', { items: z.array(z.object(labelled)) }),
  visual('outline', 'a hierarchy; depth is 0-2', {
    items: z.array(z.object({ ...labelled, depth: z.number().optional() })),
  }),
  visual('chips', 'an unordered set of short names', { items: z.array(z.object({ label: text })) }),
  visual('frame', 'the regions of a screen or page', {
    items: z.array(z.object({ ...labelled, area: z.enum(FRAME_AREAS) })),
  }),
  visual('sources', 'up to 4 sites that the answer rests on', {
    items: z.array(z.object({ domain: text, title: text })),
  }),
  visual('math', 'one formula; expr is its plain-text form', { expr: text, latex: note }),
  visual('code', 'a shell language is shown as a terminal', { language: text, code: text }),
  visual('diff', 'a change of up to 16 lines of 80 characters', {
    filename: text,
    lines: z.array(z.object({ type: z.enum(['add', 'del', 'ctx']), text })),
  }),
  visual('snippet', 'a prompt for the user to copy', { lines: z.array(z.object({ text, note })) }),
  visual('show', 'a show program, for computed figures, plots and drawn explanations', { ui: text }),
])

/**
 * The type before parsing, which is what a writer has to supply. It would stay so if a field
 * gained a default or a transform.
 */
export type WrittenVisual = z.input<typeof answerVisualSchema>
