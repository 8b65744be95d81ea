/*
 * Covers the path of a debug capture from its folder to the rows offered to the model. Validation
 * is tested with small changes to one valid capture, row building with controls from different
 * sources, and reading with a temporary folder that is repaired and broken step by step. The
 * expected messages are compared word for word, so a change of wording in the validator or the
 * reader shows up here.
 */
import { mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import sharp from 'sharp'
import { expect, it } from 'vitest'
import { tempFolder } from '../../../../../tests/temp-folder.testing.ts'
import { readCaptureDir } from './read.ts'
import { captureElements } from './rows.ts'
import { validateCapture } from './validate.ts'

/**
 * The frame ends exactly at the corner of the 100x50 image: 10 + 90 = 100 and 20 + 30 = 50. Moving
 * it by one pixel makes it invalid, which the table below relies on.
 */
const save = { label: 'Save', role: 'AXButton', frame: { x: 10, y: 20, w: 90, h: 30 }, source: 'ax' as const }
const capture = {
  app: { name: 'Notes', toolId: 'notes' },
  image: 'notes.png',
  width: 100,
  height: 50,
  menus: [{ path: ['File', 'Save'], keys: 'cmd+s' }],
  controls: [save],
}
/**
 * Replaces the whole `controls` list with one changed control, ready to be spread over `capture`.
 */
const withControl = (change: object) => ({ controls: [{ ...save, ...change }] })

// Each row holds a description, the properties that replace those of `capture`, and the complete
// list of errors in the order in which the validator reports them. The replacement is shallow, so
// a row that changes `app` must give its name again.
it.each([
  ['a frame that ends at the edge', {}, []],
  [
    'a frame one pixel beyond the edge',
    withControl({ frame: { x: 11, y: 20, w: 90, h: 30 } }),
    ['controls[0].frame: outside the 100x50 image'],
  ],
  [
    'an empty frame beyond the edge',
    withControl({ frame: { x: 500, y: 0, w: 0, h: 1 } }),
    ['controls[0].frame: integers x, y >= 0 and w, h >= 1'],
  ],
  [
    'a width of 0, which leaves the frames unchecked',
    { width: 0 },
    ['width/height: integers from 1 to 16384 (image pixels)'],
  ],
  [
    'a blank name and no controls',
    { app: { name: ' ' }, controls: [] },
    ['app.name: required, 1 to 120 characters', 'controls: 1 to 500 entries'],
  ],
  [
    'a long note with a dash',
    { state: `${'a'.repeat(400)}—` },
    ['state: string up to 400', 'state: no em dash'],
  ],
  [
    'an image outside the folder',
    { image: '../notes.png' },
    ['image: a plain file name ending .png, .jpg or .jpeg'],
  ],
  ['a menu without names', { menus: [{ path: [] }] }, ['menus[0]: { path: [1 to 8 names], keys?: "cmd+s" }']],
  [
    'unknown keys',
    { note: 1, app: { name: 'Notes', id: 1 }, ...withControl({ x: 1 }) },
    ['capture: unknown key "note"', 'app: unknown key "id"', 'controls[0]: unknown key "x"'],
  ],
])('reports every error of a capture with %s', (_what, change, errors) => {
  // An exact comparison, so an extra or missing error fails the test, and so does any warning.
  expect(validateCapture({ ...capture, ...change })).toEqual({
    ok: errors.length === 0,
    errors,
    warnings: [],
  })
})

it('accepts a capture with repeated and long labels, and warns', () => {
  // Has 48 characters, within the limit of 60, but 10 words, so the word limit of 8 alone causes
  // the warning.
  const help = 'Saves the note in the folder that you chose last'
  // "save " has the same form as "Save" and is reported with the index of the first one. "+" and
  // "-" must stay apart although they contain no letters.
  const controls = ['Save', '+', '-', 'save ', help].map((label) => ({ ...save, label }))
  expect(validateCapture({ ...capture, controls })).toMatchObject({
    ok: true,
    warnings: [
      'controls[3].label: "save " also at controls[0]',
      expect.stringMatching(/^controls\[4\]\.label: "Saves .*" reads like help text, not a label /),
    ],
  })
})

it('offers the menu titles and the accessibility controls, and nothing without such controls', () => {
  const menus = [{ path: ['Notes', 'Quit'] }, { path: ['File', 'New'] }, { path: ['File', 'Save'] }]
  const seen = { ...save, label: 'Seen', source: 'ocr' as const }
  // The app's name and the first menu are both "Notes", and "File" occurs twice, so each gives one
  // title. The recognized control comes first and is left out, yet "Save" keeps 1, its position in
  // the capture's own list.
  const rows = captureElements({ ...capture, menus, controls: [seen, save] })
  expect(rows.map(({ index, tag, label, control }) => [index, tag, label, control])).toEqual([
    [0, 'menubar', 'Apple', -1],
    [1, 'menubar', 'Notes', -1],
    [2, 'menubar', 'File', -1],
    [3, 'button', 'Save', 1],
  ])
  // With text recognition alone there are no rows at all, although the capture does have menus.
  expect(captureElements({ ...capture, menus, controls: [seen] })).toEqual([])
})

it('reads a capture folder, and names what is wrong with one', async () => {
  const folder = tempFolder()
  // Buffers are written as they are and anything else as JSON, so one helper makes both the images
  // and the JSON files.
  const write = (name: string, content: unknown) =>
    writeFileSync(join(folder, name), Buffer.isBuffer(content) ? content : JSON.stringify(content))
  const errorNow = () => {
    const read = readCaptureDir(folder)
    return read.ok ? undefined : read.error
  }
  // From here on each step mends the fault that the step before it reported, so the order of the
  // writes matters. The errors follow the order of the checks: JSON file, image present, image
  // type, image size.
  expect(errorNow()).toBe(`no capture.json in ${folder}`)
  // The height of 60 is valid by itself and still leaves room for the frame, so it goes unnoticed
  // until a real image of 100x50 is there to compare with.
  write('capture.json', { ...capture, height: 60 })
  expect(errorNow()).toBe('missing image notes.png')
  write('notes.png', Buffer.from('no image'))
  expect(errorNow()).toBe('image is not a PNG or JPEG')
  const create = { width: 100, height: 50, channels: 3, background: 'red' } as const
  write('notes.png', await sharp({ create }).png().toBuffer())
  expect(errorNow()).toBe('image is 100x50, capture.json says 100x60')
  write('capture.json', capture)
  expect(readCaptureDir(folder)).toMatchObject({ ok: true, capture, imageType: 'png', asks: null })
  write('click-asks.json', { asks: ['Save it'] })
  expect(readCaptureDir(folder)).toMatchObject({ ok: true, asks: ['Save it'] })
  // Written directly, because `write` would turn the text into a valid JSON string.
  writeFileSync(join(folder, 'click-asks.json'), '[')
  expect(errorNow()).toMatch(/^click-asks\.json: /)
  rmSync(join(folder, 'capture.json'))
  // A folder of that name passes the check for presence, and only reading it fails. The error must
  // still come back as a value.
  mkdirSync(join(folder, 'capture.json'))
  expect(errorNow()).toContain('EISDIR')
})
