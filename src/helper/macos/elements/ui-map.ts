import type { Point } from '../../../shared/desktop/frame.ts'
import type { HelperInputs, UiMapReply } from '../../../shared/desktop/helper/commands.ts'
import { type Command, Refusal, requestOf } from '../../program/commands/command.ts'
import { tagOf } from '../../program/element-kind.ts'
import { rounded } from '../desktop/places.ts'
import type { Ref } from '../system/functions.ts'
import { createFinder, type FindDeps } from './find-element.ts'
import { ifReadable } from './read-window.ts'

type Row = NonNullable<UiMapReply['rows']>[number]

const SCAN_MS = 4000

const ATTRIBUTES = [
  ...(['AXRole', 'AXSubrole', 'AXRoleDescription', 'AXIdentifier', 'AXEnabled'] as const),
  ...(['AXTitle', 'AXDescription', 'AXPlaceholderValue', 'AXHelp'] as const),
  ...(['AXPosition', 'AXSize', 'AXChildren'] as const),
] as const

/** Where a label may come from, the best first. */
const LABELS = [
  ['title', 'AXTitle'],
  ['description', 'AXDescription'],
  ['placeholder', 'AXPlaceholderValue'],
  ['help', 'AXHelp'],
] as const

/** What people work on, which is no part of the app's own controls. */
const CONTENT = new Set(['AXWebArea', 'AXTable', 'AXOutline', 'AXList', 'AXBrowser', 'AXTextArea'])
const TOOLBARS = new Set(['AXToolbar', 'AXTabGroup'])

export type ControlMap = ReturnType<typeof createControlMap>

/** Maps the controls around the content of an app's front window, and reads their tooltips. */
export function createControlMap(deps: FindDeps) {
  const { objects, attributes } = deps
  const { textOf, booleanOf, pointOf, sizeOf, listOf, elementOf } = objects
  const { refAt } = createFinder(deps)

  function describe(ref: Ref) {
    const facts = attributes.readAll(ref, ATTRIBUTES)
    const [place, size] = [pointOf(facts.AXPosition), sizeOf(facts.AXSize)]
    const [labelSource, name] = LABELS.find(([, attribute]) => textOf(facts[attribute])) ?? [
      'none',
      undefined,
    ]
    const [role, subrole] = [textOf(facts.AXRole) ?? '', textOf(facts.AXSubrole)]
    const [roleDescription, help, identifier] = [
      textOf(facts.AXRoleDescription),
      textOf(facts.AXHelp),
      textOf(facts.AXIdentifier),
    ]
    return {
      about: {
        role,
        ...(subrole ? { subrole } : {}),
        ...(roleDescription ? { roleDescription } : {}),
        ...(help ? { help } : {}),
        ...(identifier ? { identifier } : {}),
        ...(booleanOf(facts.AXEnabled) === false ? { enabled: false as const } : {}),
      },
      role,
      subrole,
      label: (name && textOf(facts[name])) ?? '',
      labelSource,
      roleDescription,
      frame: place && size && rounded({ x: place.x, y: place.y, w: size.x, h: size.y }),
      children: listOf(facts.AXChildren),
    }
  }

  function scan(pid: number): UiMapReply {
    const front = elementOf(attributes.read(attributes.app(pid), 'AXFocusedWindow'))
    const window = front ? describe(front) : undefined
    if (!window?.frame) throw new Refusal('no-window')
    const deadline = performance.now() + SCAN_MS
    const rows: Row[] = []
    let partial = false

    function visit(children: readonly Ref[], group: Row['group'], inToolbar: boolean): void {
      for (const ref of children) {
        if (performance.now() > deadline) {
          partial = true
          return
        }
        const element = ifReadable(() => describe(ref))
        if (!element || CONTENT.has(element.role)) continue
        const { about, role, subrole, label, labelSource, roleDescription, frame } = element
        if (tagOf(role, subrole) && role !== 'AXScrollArea' && frame && frame.w > 0 && frame.h > 0) {
          const order = rows.length
          const place = { frame, ...(group && { group }), order, inContent: false, inToolbar }
          rows.push({ id: order, ...about, label, labelSource, ...place })
        }
        const below = { role, label, ...(roleDescription ? { roleDescription } : {}) }
        visit(element.children, below, inToolbar || TOOLBARS.has(role))
      }
    }

    visit(window.children, undefined, false)
    const { role, subrole, label: title, frame } = window
    return { ok: true, window: { role, ...(subrole ? { subrole } : {}), title, frame }, rows, partial }
  }

  /** Elements tell their tooltips, so the pointer needn't move. */
  function readTooltips(points: readonly Point[]): UiMapReply {
    const results = points.map((point, i) => {
      const ref = refAt(point)
      const text = ref && textOf(attributes.read(ref, 'AXHelp'))
      return { i, ...(text ? { text } : {}), window: false, via: 'help' }
    })
    return { ok: true, results, restored: true }
  }

  return {
    scan: (pid: number) => objects.release(() => scan(pid)),
    readTooltips: (points: readonly Point[]) => objects.release(() => readTooltips(points)),
  }
}

export const createUiMapCommand =
  ({ scan, readTooltips }: ControlMap): Command<UiMapReply> =>
  ({ input }) => {
    const asked = requestOf<HelperInputs['uimap']>(input)
    return asked.op === 'scan' ? scan(asked.pid) : readTooltips(asked.points)
  }
