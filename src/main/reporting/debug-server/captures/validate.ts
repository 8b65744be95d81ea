/*
 * Checks an unknown value against the shape of a debug capture and words each problem as a message
 * that begins with its place. The check functions return lists in which `false` marks a passed
 * check; `validateCapture` joins these lists in a fixed order and filters out the `false` entries.
 * Nothing throws on odd input, since each value is tested before it is used. Label warnings are
 * collected separately and do not affect the result.
 */
import { asObject, type JsonObject } from '../../../../shared/util/json.ts'
import type { Size } from '../../../desktop/perception/images/size.ts'
import { CONTROL_SOURCES, labelForm } from './capture.ts'

const TOOL_ID = /^[a-z0-9][a-z0-9_-]{0,59}$/
/**
 * Has no room for a slash and forbids two dots in a row, so the name stays within the capture's
 * folder when joined to it. The extension must be in lower case: "notes.png" passes, while
 * "../notes.png" and "notes.PNG" do not.
 */
const IMAGE_NAME = /^(?!.*\.\.)\w[\w .-]{0,119}\.(?:png|jpe?g)$/
const LABEL_MAX_CHARS = 60
const LABEL_MAX_WORDS = 8

/** A message, or false where the check passed. */
type Finding = string | false

/**
 * Counts UTF-16 units and accepts the empty string; `isName` is the variant that requires
 * something other than white space.
 */
const isText = (value: unknown, max: number): value is string =>
  typeof value === 'string' && value.length <= max
const isName = (value: unknown, max: number) => isText(value, max) && value.trim() !== ''
const isOptionalText = (value: unknown, max: number) => value === undefined || isText(value, max)
/**
 * `Number.isInteger` also turns down NaN and the infinities, so the sums in `checkFrame` work with
 * real integers.
 */
const isInteger = (value: unknown, min: number, max = Number.POSITIVE_INFINITY): value is number =>
  typeof value === 'number' && Number.isInteger(value) && value >= min && value <= max
const isList = (value: unknown, min: number, max: number): value is unknown[] =>
  Array.isArray(value) && value.length >= min && value.length <= max
const matches = (value: unknown, pattern: RegExp) => typeof value === 'string' && pattern.test(value)
const hasEmDash = (value: unknown) => matches(value, /—/)

/**
 * Expects what is left of an object after its known keys were taken out. A new field must
 * therefore be added to the destructuring of its check, or it is reported here as unknown.
 */
const unknownKeys = (place: string, others: JsonObject) =>
  Object.keys(others).map((key) => `${place}: unknown key "${key}"`)

function checkApp(value: unknown): Finding[] {
  const app = asObject(value)
  // One message is enough here; going on would add an error for the missing name as well.
  if (!app) return ['app: required object']
  const { name, bundleId, version, toolId, ...others } = app
  return [
    ...unknownKeys('app', others),
    !isName(name, 120) && 'app.name: required, 1 to 120 characters',
    !isOptionalText(bundleId, 200) && 'app.bundleId: string up to 200',
    !isOptionalText(version, 60) && 'app.version: string up to 60',
    toolId !== undefined && !matches(toolId, TOOL_ID) && 'app.toolId: lower case id like "blender"',
  ]
}

function checkMenus(menus: unknown): Finding[] {
  if (!isList(menus, 0, 3000)) return ['menus: an array of up to 3000 items']
  return menus.flatMap((menu, index) => {
    // An entry that is not an object becomes an empty one. Its path is then undefined, which fails
    // the list check and gives the general message.
    const { path, keys, ...others } = asObject(menu) ?? {}
    // A malformed menu gives a single message that shows the whole expected shape. Unknown keys
    // are named only once the known ones are right.
    return isList(path, 1, 8) && path.every((name) => isName(name, 120)) && isOptionalText(keys, 40)
      ? unknownKeys(`menus[${index}]`, others)
      : [`menus[${index}]: { path: [1 to 8 names], keys?: "cmd+s" }`]
  })
}

function checkFrame(place: string, frame: unknown, size: Size | null): Finding[] {
  const { x, y, w, h, ...others } = asObject(frame) ?? {}
  // Returns early because the sums below need numbers. An empty frame far outside the image
  // therefore gives this message and not the one about the edge.
  if (!(isInteger(x, 0) && isInteger(y, 0) && isInteger(w, 1) && isInteger(h, 1)))
    return [`${place}: integers x, y >= 0 and w, h >= 1`]
  // A frame may touch the edge but not cross it: in an image 100 wide, x 10 with w 90 ends at 100
  // and passes, while x 11 ends at 101 and fails. Without a valid image size there is nothing to
  // compare with, so the check is skipped.
  const isOutside = size !== null && (x + w > size.width || y + h > size.height)
  return [
    ...unknownKeys(place, others),
    isOutside && `${place}: outside the ${size.width}x${size.height} image`,
  ]
}

function checkControl(place: string, value: unknown, size: Size | null): Finding[] {
  const control = asObject(value)
  if (!control) return [`${place}: not an object`]
  const { label, role, where, source, frame, ...others } = control
  return [
    ...unknownKeys(place, others),
    !isName(label, 200) && `${place}.label: required, 1 to 200 characters`,
    !isOptionalText(role, 40) && `${place}.role: string up to 40`,
    !isOptionalText(where, 200) && `${place}.where: string up to 200`,
    hasEmDash(where) && `${place}.where: no em dash`,
    !CONTROL_SOURCES.some((known) => known === source) &&
      `${place}.source: one of ${CONTROL_SOURCES.join(', ')}`,
    ...checkFrame(`${place}.frame`, frame, size),
  ]
}

/**
 * Looks at all the controls together, since a repeated label shows only in comparison with the
 * earlier ones. It also runs on captures with errors, so it cannot assume that an entry is an
 * object or that its label is a string.
 */
function labelWarnings(controls: unknown[]): string[] {
  const warnings: string[] = []
  const firstWith = new Map<string, number>()
  for (const [index, control] of controls.entries()) {
    const label = asObject(control)?.label
    if (typeof label !== 'string') continue
    const named = `controls[${index}].label: "${label}"`
    if (label.length > LABEL_MAX_CHARS || label.trim().split(/\s+/).length > LABEL_MAX_WORDS)
      warnings.push(
        `${named} reads like help text, not a label (over ${LABEL_MAX_CHARS} characters or ${LABEL_MAX_WORDS} words)`,
      )
    // Compares forms, not the raw text, so "save " at index 3 matches "Save" at index 0. The map
    // keeps the first index, and every later repeat refers back to that one.
    const form = labelForm(label)
    if (firstWith.has(form)) warnings.push(`${named} also at controls[${firstWith.get(form)}]`)
    else firstWith.set(form, index)
  }
  return warnings
}

/** Reports every error of a `DebugCapture` at once. Warnings do not make it invalid. */
export function validateCapture(value: unknown): { ok: boolean; errors: string[]; warnings: string[] } {
  const capture = asObject(value)
  if (!capture) return { ok: false, errors: ['capture is not an object'], warnings: [] }
  // Defaults apply only to undefined. A `scale` or `menus` of null keeps its value and is reported
  // as an error.
  const { app, image, width, height, scale = 1, state, menus = [], controls, ...others } = capture
  // Null when either side is invalid. The error is then reported once for the image, and not again
  // for every frame.
  const size = isInteger(width, 1, 16_384) && isInteger(height, 1, 16_384) ? { width, height } : null
  // A missing, empty or overlong list becomes an empty one, so it gives the single "1 to 500
  // entries" error and its controls are not checked one by one.
  const entries = isList(controls, 1, 500) ? controls : []
  // The order of the entries is the order of the messages that the caller sees. A value can fail
  // two checks: a state of 401 characters that ends in a dash gives both state errors.
  const errors = [
    ...unknownKeys('capture', others),
    ...checkApp(app),
    !matches(image, IMAGE_NAME) && 'image: a plain file name ending .png, .jpg or .jpeg',
    !size && 'width/height: integers from 1 to 16384 (image pixels)',
    !(typeof scale === 'number' && scale > 0 && scale <= 4) && 'scale: number above 0, at most 4',
    !isOptionalText(state, 400) && 'state: string up to 400',
    hasEmDash(state) && 'state: no em dash',
    ...checkMenus(menus),
    entries.length === 0 && 'controls: 1 to 500 entries',
    ...entries.flatMap((control, index) => checkControl(`controls[${index}]`, control, size)),
  ].filter((finding) => finding !== false)
  return { ok: errors.length === 0, errors, warnings: labelWarnings(entries) }
}
