/** Rewrites the many ways in which a planner writes an action into the one form that is parsed. */
import { trimmedText } from '../../../../../shared/util/cut-text.ts'
import { asObject, type JsonObject } from '../../../../../shared/util/json.ts'
import { presentFields } from '../../../../../shared/util/present.ts'

/**
 * Splits 'AXButton "Save"' into the role AXButton and the label Save, without the quotes. A bare
 * 'AXLink' matches too and leaves the label undefined.
 */
const AX_ROLE_RE = /^(AX[A-Z][A-Za-z]+)(?:[\s:]+["']?(.+?)["']?)?$/
const LABEL_KEYS = ['label', 'title', 'name', 'label_has']
const SELECTOR_KEYS = ['target', 'match', 'element', 'selector']

const without = (object: JsonObject, fields: readonly string[]): JsonObject =>
  Object.fromEntries(Object.entries(object).filter(([field]) => !fields.includes(field)))

const labelIn = (object: JsonObject) => LABEL_KEYS.map((field) => trimmedText(object[field])).find(Boolean)

/**
 * Text becomes a label to look for. Anything else goes on unchanged, for the parser's schema to
 * accept or refuse.
 */
const asSelector = (value: unknown) => (trimmedText(value) ? { label_has: trimmedText(value) } : value)

/**
 * The label inside the string wins over one beside it. The fields that were used up are removed,
 * because the parser refuses an action with a field it doesn't know.
 */
function normalizeRolePress(action: JsonObject): JsonObject {
  const [, role, label] = AX_ROLE_RE.exec(trimmedText(action.press)) ?? []
  if (role) {
    const press = { role, ...presentFields({ label_has: label ?? labelIn(action) }) }
    return { ...without(action, [...LABEL_KEYS, 'role']), press }
  }
  const press = asObject(action.press)
  // An explicit `label_has` is kept; otherwise the first filled field of `LABEL_KEYS` takes its
  // place.
  const label_has = press && press.label_has === undefined && labelIn(press)
  return label_has ? { ...action, press: { ...without(press, LABEL_KEYS), label_has } } : action
}

/**
 * Builds a new object with the operation's own fields, so extras such as "why" are dropped.
 * Undefined means an unknown verb or a missing selector; the action then keeps its `action` field,
 * and the parser refuses it.
 */
function opOfVerb(verb: string, action: JsonObject): JsonObject | undefined {
  const first = (...fields: string[]) =>
    fields.map((field) => action[field]).find((value) => value !== undefined)
  switch (verb) {
    case 'key':
    case 'hotkey':
    case 'shortcut':
      return { key: first('key', 'keys', 'combo', 'text') }
    case 'press':
    case 'click':
    case 'tap': {
      // The key counts for "press" alone and comes before any selector: "press" with key " tab "
      // gives the key "tab".
      const key = verb === 'press' && trimmedText(first('key', 'keys'))
      const selector = first(...SELECTOR_KEYS, 'click', 'label', 'text')
      return key ? { key } : selector === undefined ? undefined : { press: asSelector(selector) }
    }
    case 'type':
      return { type: first('text', 'value', 'type') }
    case 'paste':
      // A paste without text becomes '', which the parser turns into cmd+v.
      return { paste: first('text', 'value', 'paste') ?? '' }
    case 'wait':
    case 'sleep':
      return { wait: first('ms', 'wait', 'duration') }
    case 'focus': {
      const focus = first(...SELECTOR_KEYS, 'focus')
      return focus === undefined ? undefined : { focus }
    }
    case 'dialog_file':
      return { dialog_file: first('path', 'dialog_file', 'file') }
    case 'wait_download': {
      const { wait_download, dir, ext, ms } = action
      // Fields inside a `wait_download` object override those beside it.
      return typeof wait_download === 'string'
        ? { wait_download, ms }
        : { wait_download: { dir, ext, ms, ...asObject(wait_download) } }
    }
    default:
      return undefined
  }
}

export function normalizeActionObj(raw: JsonObject): JsonObject {
  const action = normalizeRolePress(raw)
  if (typeof action.action !== 'string') {
    const isClick = 'click' in action && !('press' in action)
    return isClick ? { ...without(action, ['click']), press: asSelector(action.click) } : action
  }
  const op = opOfVerb(action.action.trim().toLowerCase(), action)
  // `expect` is added only if given, since the parser goes by which fields exist and would refuse
  // one that is undefined.
  return op ? { ...op, ...(action.expect !== undefined && { expect: action.expect }) } : action
}
