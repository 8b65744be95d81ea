/** The kind of an option or of a part's property with a type of its own. */
export interface ValueKind<T> {
  readonly kind: 'value'
  readonly type?: T
}

export const value = <T>(): ValueKind<T> => ({ kind: 'value' })

interface SimpleKinds {
  string: string
  number: number
  boolean: boolean
  /** Gets a generated unique id when the author gives none. Tells parts of one slot apart. */
  id: string
  /** Tells parts of one slot apart by a value that the author gives. */
  key: string
}

export type Kinds = Record<string, keyof SimpleKinds | ValueKind<unknown>>

/** The record that a map of kinds describes. */
export type ValuesOf<Map extends Kinds> = {
  [Name in keyof Map]?:
    | (Map[Name] extends ValueKind<infer T>
        ? T
        : Map[Name] extends keyof SimpleKinds
          ? SimpleKinds[Map[Name]]
          : never)
    | undefined
}

/** Splits a component's properties into those that the kinds name and the rest. */
export function splitProps<Map extends Kinds>(kinds: Map, props: object) {
  const named: Record<string, unknown> = {}
  const rest: Record<string, unknown> = {}
  for (const [name, each] of Object.entries(props)) (Object.hasOwn(kinds, name) ? named : rest)[name] = each
  return { named: named as ValuesOf<Map>, rest }
}
