/**
 * Encodes messages between a page and the main process as JSON. A value that JSON can't represent becomes an
 * object with its kind under "$". Both sides load this file. A page's scripts can patch built-ins, so this
 * code uses copies taken before they run and never looks up a prototype.
 */
const { apply } = Reflect
const { isArray } = Array
const { isView } = ArrayBuffer
const { keys, hasOwn, is } = Object
const { parse, stringify } = JSON
const readKind = Object.prototype.toString
const { getTime } = Date.prototype
const NativeDate = Date

const getter = (prototype: object, name: PropertyKey) =>
  Object.getOwnPropertyDescriptor(prototype, name)!.get!
/**
 * The parent of the typed arrays' prototypes, which holds their getters. A DataView isn't below
 * it, so `viewKind` gives undefined for one and `encodeObject` ends in its TypeError.
 */
const viewPrototype = Object.getPrototypeOf(Uint8Array.prototype)
const viewKind = getter(viewPrototype, Symbol.toStringTag)
const viewBuffer = getter(viewPrototype, 'buffer')
const viewOffset = getter(viewPrototype, 'byteOffset')
const viewLength = getter(viewPrototype, 'byteLength')

const Bytes = Uint8Array
/**
 * Without a prototype, a kind such as "constructor" finds nothing here.
 */
const views = {
  __proto__: null,
  Int8Array,
  Uint8Array,
  Uint8ClampedArray,
  Int16Array,
  Uint16Array,
  Int32Array,
  Uint32Array,
  Float32Array,
  Float64Array,
  BigInt64Array,
  BigUint64Array,
} as unknown as Record<string, new (buffer: ArrayBufferLike) => ArrayBufferView>

type Base64 = { toBase64(): string; fromBase64(text: string): Uint8Array }
const { toBase64 } = Bytes.prototype as unknown as Base64
const { fromBase64 } = Bytes as unknown as Base64
const inNode = typeof Buffer === 'function'

/**
 * Encodes only the given range, so a view of two bytes on a buffer of ten sends two bytes.
 */
function textOf(buffer: ArrayBufferLike, offset: number, length: number): string {
  if (inNode) return Buffer.from(buffer, offset, length).toString('base64')
  return apply(toBase64, new Bytes(buffer, offset, length), [])
}

function bufferOf(text: string): ArrayBufferLike {
  // Copied, because Node allocates small buffers from a shared pool.
  if (inNode) return new Bytes(Buffer.from(text, 'base64')).buffer
  return apply(viewBuffer, apply(fromBase64, Bytes, [text]), [])
}

/**
 * `value` must be JSON text already, because it is inserted as it stands: `special('undefined')`
 * gives {"$":"undefined","value":null}.
 */
const special = (kind: string, value = 'null') => `{"$":"${kind}","value":${value}}`

function encodeObject(value: object): string {
  if (isArray(value)) {
    let text = '['
    for (let i = 0; i < value.length; i++) text += (i ? ',' : '') + encode(value[i])
    return `${text}]`
  }
  if (isView(value)) {
    const kind = apply(viewKind, value, [])
    // A typed array that `views` doesn't list falls through to the TypeError below, because the
    // reader couldn't rebuild it.
    if (kind && views[kind]) {
      const bytes = textOf(
        apply(viewBuffer, value, []),
        apply(viewOffset, value, []),
        apply(viewLength, value, []),
      )
      return special(kind, `"${bytes}"`)
    }
  }
  // A class instance usually counts as "[object Object]" too, so its own enumerable fields are
  // sent and it arrives as a plain object.
  const kind = apply(readKind, value, []) as string
  // The time goes through `encode`, because an invalid date's is NaN:
  // {"$":"Date","value":{"$":"Number","value":"NaN"}}.
  if (kind === '[object Date]') return special('Date', encode(apply(getTime, value, [])))
  if (kind === '[object ArrayBuffer]') {
    // A view over the whole buffer, so that the saved `byteLength` getter of views can measure it.
    const bytes = new Bytes(value as ArrayBuffer)
    return special('ArrayBuffer', `"${textOf(value as ArrayBuffer, 0, apply(viewLength, bytes, []))}"`)
  }
  if (kind !== '[object Object]') throw new TypeError(`a message can't carry ${kind}: it is plain data`)
  const names = keys(value)
  let text = '{'
  for (let i = 0; i < names.length; i++) {
    const name = names[i]!
    text += `${i ? ',' : ''}${stringify(name)}:${encode((value as Record<string, unknown>)[name])}`
  }
  // An object with a "$" of its own is wrapped, or the reader would take it for a mark: { $:
  // 'Date' } becomes {"$":"Object","value":{"$":"Date"}}.
  return hasOwn(value, '$') ? special('Object', `${text}}`) : `${text}}`
}

/** Throws for values that are not plain data, as structured cloning does. */
export function encode(value: unknown): string {
  switch (typeof value) {
    case 'string':
      return stringify(value)
    case 'boolean':
      return value ? 'true' : 'false'
    case 'number':
      // A template would write "0" and lose the sign, while `JSON.parse` reads "-0" back as -0.
      if (is(value, -0)) return '-0'
      // The difference is 0 for finite numbers only: for NaN and both infinities it is NaN. They
      // travel as text, which `reviveSpecial` turns back with a unary plus.
      return value - value === 0 ? `${value}` : special('Number', `"${value}"`)
    case 'undefined':
      return special('undefined')
    case 'object':
      return value === null ? 'null' : encodeObject(value)
    default:
      throw new TypeError(`a message can't carry a ${typeof value}: it is plain data`)
  }
}

function reviveSpecial(kind: string, value: unknown): unknown {
  switch (kind) {
    case 'undefined':
      return undefined
    case 'Number':
      return +(value as string)
    case 'Date':
      return new NativeDate(revive(value) as number)
    case 'ArrayBuffer':
      return bufferOf(value as string)
    case 'Object':
      // Goes straight to the fields, because another look at "$" would take the wrapped object for
      // a mark again.
      return reviveFields(value as Record<string, unknown>)
    default:
      return new views[kind]!(bufferOf(value as string))
  }
}

function reviveFields(fields: Record<string, unknown>): Record<string, unknown> {
  const names = keys(fields)
  // Changes the freshly parsed object in place. `JSON.parse` makes "__proto__" an own key, so this
  // assignment replaces that field and not the prototype.
  for (let i = 0; i < names.length; i++) fields[names[i]!] = revive(fields[names[i]!])
  return fields
}

function revive(value: unknown): unknown {
  if (typeof value !== 'object' || value === null) return value
  if (isArray(value)) {
    for (let i = 0; i < value.length; i++) value[i] = revive(value[i])
    return value
  }
  const fields = value as Record<string, unknown>
  return hasOwn(fields, '$') ? reviveSpecial(fields.$ as string, fields.value) : reviveFields(fields)
}

export const decode = (text: string): unknown => revive(parse(text))
