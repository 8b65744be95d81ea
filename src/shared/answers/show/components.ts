// The components that a show program can call. The parser and the planner's prompt both read this table.
import { z } from 'zod'
import { asObject } from '../../util/json.ts'

/**
 * An unquoted number becomes its string, so 42 arrives as "42" and 1.50 as "1.5". A boolean or
 * null fails, which drops the whole element if the prop is required.
 */
const text = z.union([z.string(), z.number()]).transform(String).pipe(z.string())
const cells = z.array(z.array(text))
/**
 * The items stay unchecked here. Calls among them have already become elements, but bare strings
 * and plain objects pass too, so a reader must test each item with isElement.
 */
const nodes = z.array(z.unknown())
/**
 * Only the type of `expr` is checked, not its syntax: a malformed formula passes and later
 * evaluates to NaN. One entry without a label fails the whole list.
 */
const series = z.array(z.object({ label: text, expr: text }))
/** A program may also pass the object itself, by the name of its line. */
const reference = z.preprocess(
  (value) => asObject(asObject(value)?.props)?.label ?? value,
  z.union([z.number(), z.string()]),
)
/**
 * `optional` has to stay the outermost wrapper, because elementOf looks at the schema's outer type
 * to decide whether a bad value is skipped or the element is dropped.
 */
const flag = z.boolean().optional()

/** The order of the props is the order of a call's arguments. */
const component = <Props extends z.ZodRawShape>(description: string, props: Props) => ({
  description,
  props: z.object(props),
})

/**
 * elementOf pairs arguments with props by index, so Plot(s, 0, 10) fills series, from and to.
 * Inserting or moving a prop changes what programs mean; a new optional one belongs at the end.
 */
export const SHOW_COMPONENTS = {
  Stack: component('Children top to bottom, or side by side with "row".', {
    children: nodes,
    direction: z.enum(['column', 'row']).optional(),
  }),
  Text: component('One or two sentences.', { text, tone: z.enum(['muted', 'strong']).optional() }),
  Stepper: component('Frames shown one at a time with Back / Next; plays itself once.', { frames: nodes }),
  Frame: component('One step of a Stepper: a picture and its caption.', {
    caption: text,
    body: z.unknown().optional(),
  }),
  Grid: component(
    'A grid of cells (a matrix, a board, a memory layout). highlight = [[row, col], ...], 0-based.',
    { cells, highlight: z.array(z.array(z.number())).optional(), label: text.optional() },
  ),
  Plot: component('Curves computed from formulas over a range, with a slider. Code computes every value.', {
    series,
    from: z.number(),
    to: z.number(),
    variable: text.optional(),
    log: flag,
    xLabel: text.optional(),
  }),
  Bars: component('Bars whose lengths are computed from formulas.', { items: series, unit: text.optional() }),
  Value: component('One computed figure, large.', { label: text, expr: text, unit: text.optional() }),
  Table: component('A small table. A cell that starts with "=" is a formula and is computed.', {
    columns: z.array(text),
    rows: cells,
  }),
  Flow: component('Boxes joined by arrows, left to right.', { steps: z.array(text) }),
  Note: component('A highlighted takeaway line.', { text }),
  Scene: component('A hand-drawn scene: objects on a grid joined by labeled arrows.', {
    objects: nodes,
    links: nodes.optional(),
  }),
  Obj: component('One drawn object in a Scene, at column col (0-4) and row row (0-2).', {
    kind: text,
    label: text,
    col: z.number().optional(),
    row: z.number().optional(),
    hot: flag,
    note: text.optional(),
  }),
  Link: component('A hand-drawn arrow between two Scene objects, by their 0-based index.', {
    from: reference,
    to: reference,
    label: text.optional(),
    style: z.enum(['solid', 'dashed', 'both']).optional(),
    hot: flag,
  }),
  Sequence: component('An exchange: parties across the top, messages drawn down the page in order.', {
    actors: nodes,
    messages: nodes,
    upto: z.number().optional(),
  }),
  Actor: component('One party of a Sequence, drawn as an object.', { kind: text, label: text }),
  Msg: component('One message of a Sequence, from one actor to another by 0-based index.', {
    from: reference,
    to: reference,
    label: text,
    note: text.optional(),
    hot: flag,
  }),
}

export type ComponentName = keyof typeof SHOW_COMPONENTS
/**
 * This takes the output side of the schema, after the transforms, so a `text` prop is a string
 * here even where the program wrote a number.
 */
export type PropsOf<Name extends ComponentName> = z.output<(typeof SHOW_COMPONENTS)[Name]['props']>

/** A component call whose props have passed their schemas. */
export type ElementNode = {
  /**
   * Indexing the mapped type by all names turns it into a union with one member per component, so
   * a check of `typeName` also narrows `props`.
   */
  [Name in ComponentName]: { type: 'element'; typeName: Name; props: PropsOf<Name> }
}[ComponentName]

/**
 * Only the tag is tested, not the props. That suffices for program values because the evaluator
 * removes a `type` key from object literals, which leaves elementOf as the source of tagged
 * values.
 */
export const isElement = (value: unknown): value is ElementNode =>
  (value as Partial<ElementNode> | null | undefined)?.type === 'element'
