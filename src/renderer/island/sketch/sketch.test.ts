/*
 * Checks where a scene's objects and links end up, and how written kinds and labels are read. Most
 * scenes are written as short programs, parsed by `showTree` and handed to `sceneLayout`, so a
 * change in the parser can fail these tests as well as one in the layout. The expected numbers are
 * drawing units, and they depend on the layout's cell size and margins.
 */
import { expect, it } from 'vitest'
import type { PropsOf } from '../../../shared/answers/show/components.ts'
import { objectKindOf } from '../../../shared/answers/show/object-kinds.ts'
import { showTree } from '../../../shared/answers/show/parse-show.ts'
import { labelLines } from './label-lines.ts'
import { sceneLayout } from './scene-layout.ts'

/**
 * Row 2 is the only row used, so it becomes the first. Column 9 is held to column 4 at x 420; the
 * fourth object asks for that same place and moves to the free column 3 at x 290.
 */
const OBJECTS =
  '[Obj("user", "Users", 1, 2), Obj("cache", "Fast store", 2, 2), Obj("db", "Orders", 9, 2), Obj("db", "Twin", 4, 2)]'
const layoutOf = (links: string) =>
  sceneLayout(showTree(`root = Scene(${OBJECTS}, [${links}])`)!.props as PropsOf<'Scene'>)!

it('shifts a scene to its first used row and column, and holds objects within the grid', () => {
  expect(layoutOf('')).toMatchObject({
    width: 520,
    height: 132,
    objects: [{ x: 30, y: 14 }, { x: 160 }, { x: 420 }, { x: 290 }],
  })
})

// A lone link runs at y 42; these two lie 7 above and 7 below it. The ends are given by label, by
// an index in quotes and by a plain index.
it('draws links in both directions 14 apart, with the labels outside', () => {
  const [there, back] = layoutOf('Link("users", "cache", "get"), Link("1", 0, "value")').links
  expect([there!.label.at[1], there!.start[1], back!.start[1], back!.label.at[1]]).toEqual([26, 35, 49, 67])
})

// The straight way from object 0 to object 2 would cross the ones at x 160 and 290, so the link
// starts at y 10 and not at 42. Its label at -41 is why the headroom must exceed 41.
it('leads a link over the objects between its ends, with its label above it', () => {
  const { links, headroom } = layoutOf('Link(0, 2, "skips"), Link(0, 1, "next")')
  expect(links[0]).toMatchObject({ start: [65, 10], end: [455, 10], label: { at: [260, -41] } })
  expect(headroom).toBeGreaterThan(41)
  expect(links[1]!.start[1]).toBe(42)
})

it('places objects without a position in a row, and joins them by the names of their lines', () => {
  const program = 'root = Scene([a, b], [Link(a, b, "asks")])\na = Obj("user", "Ann")\nb = Obj("db", "Notes")'
  const { objects, links } = sceneLayout(showTree(program)!.props as PropsOf<'Scene'>)!
  expect(objects[1]!.x).toBeGreaterThan(objects[0]!.x)
  expect(links).toMatchObject([{ label: { text: 'asks' } }])
})

// The first row takes five objects. The sixth stands right below the fifth and the seventh to the
// left of it, so the second row runs backwards.
it('continues a row that is full in the next one, without an object on another', () => {
  const steps = Array.from({ length: 7 }, (_, index) => `Obj("server", "Step ${index}")`)
  const { objects } = sceneLayout(showTree(`root = Scene([${steps}])`)!.props as PropsOf<'Scene'>)!
  expect(objects.slice(4)).toMatchObject([
    { x: 469, y: 14 },
    { x: 469, y: 150 },
    { x: 357, y: 150 },
  ])
})

// In turn: a link to itself, an index past the end, a negative index and an unknown name.
it.each(['Link(0, 0)', 'Link(0, 7)', 'Link(-1, 0)', 'Link("nobody", 1)'])('does not draw %s', (link) => {
  expect(layoutOf(link).links).toEqual([])
})

// A plain object inherits `constructor`, so a bare lookup by key would find a function instead of
// no kind.
it.each([
  ['Load Balancer', 'balancer'],
  ['S3', 'bucket'],
  ['Server 2', 'server'],
  ['constructor', undefined],
])('reads the kind %s as %s', (written, kind) => {
  expect(objectKindOf(written)).toBe(kind)
})

// Text beyond two lines ends in an ellipsis. A word without a space to break at is split by a
// hyphen.
it.each([
  ['one two three four five six seven', ['one two three', 'four five six…']],
  ['internationalisation', ['internationalis-', 'ation']],
])('wraps the label %j', (text, lines) => {
  expect(labelLines(text)).toEqual(lines)
})
