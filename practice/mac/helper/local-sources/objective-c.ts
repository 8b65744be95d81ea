/**
 * Objective-C values as JavaScript for Automation holds them, with its traps: nil is an object, numbers and booleans are
 * objects too, a method without arguments is a property, and an unknown one fails.
 */
type Members = Record<string, (...args: never[]) => unknown>

const NIL = Object.freeze({ isNil: () => true, js: undefined })
/** What `ObjC.unwrap` makes of each object. */
const plain = new WeakMap<object, unknown>([[NIL, undefined]])

export function objectOf(name: string, members: Members, js?: unknown): object {
  const all: Members = { isEqual: (other: unknown) => other === object, ...members }
  const object: object = new Proxy(
    {},
    {
      get(_, key) {
        if (key === 'isNil') return () => false
        if (key === 'js') return plain.get(object)
        if (key === Symbol.toPrimitive) return () => `[id ${name}]`
        if (typeof key === 'symbol') return undefined
        const member = Object.hasOwn(all, key) ? all[key]! : undefined
        if (!member) throw new TypeError(`-[${name} ${key}]: unrecognized selector`)
        if (member.length === 0) return wrapped((member as () => unknown)())
        return (...args: never[]) => {
          if (args.length !== member.length)
            throw new TypeError(`-[${name} ${key}]: ${member.length} arguments expected`)
          return wrapped(member(...args))
        }
      },
      set(_, key) {
        throw new TypeError(`-[${name} ${String(key)}] is read-only here: call its setter`)
      },
    },
  )
  plain.set(object, js ?? object)
  return object
}

const listOf = (values: readonly unknown[]) =>
  objectOf(
    'NSArray',
    {
      count: () => values.length,
      objectAtIndex(at: number) {
        if (!(at < values.length)) throw new RangeError('NSRangeException')
        return values[at]
      },
    },
    values.map(wrapped),
  )

/** In seconds since 1970. */
export const dateOf = (seconds: number): object =>
  objectOf('NSDate', { timeIntervalSince1970: () => seconds }, new Date(seconds * 1000))

export function wrapped(value: unknown): unknown {
  if (value === undefined || value === null) return NIL
  if (typeof value === 'string') return objectOf('NSString', { length: () => value.length }, value)
  if (typeof value === 'number' || typeof value === 'boolean') return Object(value)
  if (value instanceof Date) return dateOf(value.getTime() / 1000)
  return Array.isArray(value) ? listOf(value) : value
}

export function unwrapped(value: unknown): unknown {
  if (value instanceof Number || value instanceof Boolean) return value.valueOf()
  return plain.has(value as object) ? plain.get(value as object) : value
}

export const isNil = (value: unknown): boolean => value === NIL || value === null || value === undefined

export const textOf = (value: unknown): string => String(unwrapped(value))

export const secondsOf = (date: object): number =>
  Number((date as { timeIntervalSince1970: number }).timeIntervalSince1970)

const pad = (value: number) => String(value).padStart(2, '0')

/** "2026-09-24" */
export const dayText = (date: Date): string =>
  `${date.getFullYear()}-${pad(date.getMonth() + 1)}-${pad(date.getDate())}`

/** "2026-09-24T15:00:00" */
export function localText(seconds: number): string {
  const date = new Date(seconds * 1000)
  return `${dayText(date)}T${[date.getHours(), date.getMinutes(), date.getSeconds()].map(pad).join(':')}`
}

/** What a part of a date reads as when it isn't set. */
const UNSET = Number.MAX_SAFE_INTEGER

/** Without a time, the text has only the day; a birthday without a year begins with "--". */
export function componentsOf(text: string): object {
  const [, year, month, day, hour, minute] =
    /^(\d{4}|-)-(\d\d)-(\d\d)(?:T(\d\d):(\d\d))?/.exec(text)?.map((part) => part && Number(part)) ?? []
  const part = (value: unknown) => () => (Number.isInteger(value) ? value : UNSET)
  return objectOf(
    'NSDateComponents',
    {
      year: part(year),
      month: part(month),
      day: part(day),
      hour: part(hour),
      minute: part(minute),
      timeZone: () => null,
    },
    text,
  )
}

/** A class whose objects are made by "alloc" and "init". */
export const classOf = (name: string, create: () => object, members: Members = {}): object =>
  objectOf(name, { alloc: () => objectOf(name, { init: create }), ...members })
