/*
 * Checks the JSON that a page reports and turns its controls into rows of the same form as
 * accessibility rows. `parseDigest` comes first and accepts or rejects the digest as a whole;
 * `digestRows` then places each control on the screen, withholds secret values and attaches the
 * target by which an action finds the control again.
 */
import { z } from 'zod'
import { CONTROL_LABEL_MAX, type GuideElement } from '../../../../shared/desktop/guide-element.ts'
import { mayKeepContent } from '../../../../shared/safety/password-fields.ts'
import { parseJson } from '../../../../shared/util/json.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import { axRowUrl } from '../../../desktop/accessibility/row-fields.ts'
import type { PageDigest } from '../../page-scripts/contract.ts'
import { mapDomBboxToScreen, type PageDisplay, type PagePlace } from './geometry.ts'

/**
 * A limit and not a cut: a digest with 301 controls fails the schema, and none of its rows are
 * used.
 */
export const MAX_CONTROLS = 300
const VALUE_MAX = 1000

/** The tags that accessibility rows have for the same controls, so that the same safety rules apply to both. */
const TAGS = new Map([
  ...['button', 'link', 'checkbox', 'radio', 'tab', 'combobox', 'slider', 'textarea'].map(
    (role) => [role, role] as const,
  ),
  ['textbox', 'textfield'],
  ['searchbox', 'textfield'],
  ['spinbutton', 'textfield'],
  ['switch', 'checkbox'],
  ['menuitemcheckbox', 'checkbox'],
  ['menuitemradio', 'radio'],
  ['option', 'row'],
  ['treeitem', 'row'],
])

/**
 * The record needs each of the named keys, so a box without `h` fails the digest.
 */
const numbers = <Key extends string>(...keys: Key[]) => z.record(z.enum(keys), z.number())
const box = numbers('x', 'y', 'w', 'h')

/**
 * The page could report anything, so the shape is checked here at run time. The type annotation
 * makes the compiler complain if the schema stops fitting `PageDigest`.
 */
const digestSchema: z.ZodType<PageDigest> = z.object({
  url: z.string(),
  title: z.string(),
  nonce: z.string(),
  geometry: numbers('screenX', 'screenY', 'outerWidth', 'outerHeight', 'innerWidth', 'innerHeight', 'dpr'),
  revision: z.object({
    document: z.string().max(2048),
    nav: z.number(),
    rev: z.number(),
    startedAt: z.number(),
    changedAt: z.number(),
    since: z.number(),
    readAt: z.number(),
    readyState: z.string(),
  }),
  controls: z
    .array(
      z.object({
        id: z.string().max(40),
        role: z.string(),
        label: z.string(),
        box,
        secure: z.boolean(),
        value: z.string().optional(),
        checked: z.literal([true, false, 'mixed']).optional(),
        selected: z.boolean().optional(),
        expanded: z.boolean().optional(),
        url: z.string().optional(),
      }),
    )
    .max(MAX_CONTROLS),
  frames: z.object({
    total: z.number(),
    missing: z.array(z.object({ origin: z.string(), reason: z.enum(['same-origin', 'cross-origin']) })),
  }),
})

export const parseDigest = (json: string): PageDigest | undefined =>
  digestSchema.safeParse(parseJson(json)).data

/** The page's controls that lie on the display. */
export function digestRows(
  { controls, revision }: PageDigest,
  place: PagePlace,
  display: PageDisplay,
  window?: { pid: number; windowId: number },
): GuideElement[] {
  // `index` is the place in the digest, so a dropped control leaves a gap: if the first of two is
  // off the display, the other keeps 1. `mergeDomIntoElements` numbers the rows anew.
  return controls.flatMap((control, index) => {
    const bbox = mapDomBboxToScreen(control.box, place, display)
    if (!bbox) return []
    const { id, role, secure, checked, selected, expanded, url } = control
    const label = oneLine(control.label, CONTROL_LABEL_MAX)
    const subrole = secure ? 'AXSecureTextField' : role === 'searchbox' ? 'AXSearchField' : undefined
    // The label is judged as well as the subrole, so a field labelled 'Passcode' loses its value
    // even when the page reports `secure: false`.
    const value = mayKeepContent({ label, subrole }) && oneLine(control.value ?? '', VALUE_MAX)
    // A radio button's state goes into `selected`, and it is spread last below, so it wins over
    // the page's own `selected`. Other controls keep `checked`, which may be 'mixed'.
    const toggle =
      role === 'radio' ? presentFields({ selected: checked === true }) : checked !== undefined && { checked }
    // An unknown role becomes a button. `browserAct` refuses a target without `id` or `document`,
    // and looks up the pinned tab by `document`.
    return {
      index,
      tag: TAGS.get(role) ?? 'button',
      label,
      bbox,
      inViewport: true,
      ...presentFields({ value }),
      ax: { ...presentFields({ subrole, selected, expanded, url: axRowUrl({ url }) }), ...toggle },
      target: {
        source: 'dom',
        id,
        document: revision.document,
        pid: window?.pid,
        windowId: window?.windowId,
      },
    }
  })
}
