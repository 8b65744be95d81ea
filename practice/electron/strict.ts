/*
 * Puts proxies around the fake's objects, so that a use which Electron's declarations don't cover
 * fails with an error that names it. Reading a member checks that it is declared, belongs to the
 * system and is played; calling it checks readiness and then the arguments. Only reads are
 * trapped, so an assignment goes straight to the target. Constructors check readiness and
 * arguments too, and their static members are wrapped like other objects.
 */
import type { EventEmitter } from 'node:events'
import type { Declarations, Member } from './declarations.ts'

/**
 * Emitter methods whose event name is checked; others, such as emit, pass unchecked.
 */
const SUBSCRIBING = new Set(['on', 'once', 'addListener', 'off', 'removeListener'])

/** Their declarations do not say so. */
const NEEDS_READY = new Set(['BrowserWindow', 'Notification', 'Tray'])

export type Strict = ReturnType<typeof createStrict>

/** Wraps the fake's objects so that they refuse whatever Electron's declarations do not name. */
export function createStrict({ types }: Declarations, system: string, isReady: () => boolean) {
  function memberOf(type: string, name: string): Member | undefined {
    const found = types.get(type)
    return found?.members.get(name) ?? (found?.parent ? memberOf(found.parent, name) : undefined)
  }

  const hasEvent = (type: string, event: string): boolean => {
    const found = types.get(type)
    return found !== undefined && (found.events.has(event) || hasEvent(found.parent ?? '', event))
  }

  /** Returns what is wrong with an argument, or nothing. */
  function faultOf(value: unknown, declared: string): string | undefined {
    // Each element is held against the whole declaration, and the first fault counts.
    if (Array.isArray(value)) return value.map((each) => faultOf(each, declared)).find(Boolean)
    // Buffers, dates and instances of classes pass unread; only plain objects are taken for
    // options.
    if (typeof value !== 'object' || value === null || Object.getPrototypeOf(value) !== Object.prototype)
      return
    // Its keys are no options.
    if (declared.startsWith('Record<')) return
    // Takes the first word that names a known type: "FocusOptions | undefined" gives FocusOptions.
    const type = (declared.match(/\w+/g) ?? []).find((name) => types.has(name))
    // A type without members, such as that of environment variables, takes any key.
    if (!type || types.get(type)!.members.size === 0) return
    for (const [name, field] of Object.entries(value)) {
      const member = memberOf(type, name)
      const fault = member ? faultOf(field, member.overloads[0]!.join()) : `${type} has no option "${name}"`
      if (fault) return fault
    }
    return undefined
  }

  function checkArguments(called: string, args: unknown[], overloads: string[][]): void {
    // One fault or undefined for each overload. A single undefined lets the call pass; if all have
    // faults, the first overload's is reported.
    const faults = overloads.map((declared) =>
      args.map((value, index) => faultOf(value, declared[index] ?? '')).find(Boolean),
    )
    if (overloads.length > 0 && !faults.includes(undefined)) throw new TypeError(`${called}: ${faults[0]}`)
  }

  /** Wraps an object. `usable` throws when the object can't be used yet, or no longer. */
  function object<T extends object>(type: string, target: T, usable: (member: string) => void = () => {}): T {
    return new Proxy(target, {
      get(_target, name) {
        const value: unknown = Reflect.get(target, name)
        // A promise asks each value that it resolves with for "then".
        if (typeof name === 'symbol' || name in Object.prototype || name === 'then') return value
        // Inherited members belong to the emitter. They are bound to the target, so that "this" is
        // not the proxy.
        if (name in (target as EventEmitter) && !Object.hasOwn(target, name)) {
          if (!SUBSCRIBING.has(name)) return typeof value === 'function' ? value.bind(target) : value
          return (event: string, listener: () => void) => {
            if (!hasEvent(type, event)) throw new TypeError(`${type} has no event "${event}"`)
            return Reflect.apply(value as () => unknown, target, [event, listener])
          }
        }
        const member = memberOf(type, name)
        if (!member) throw new TypeError(`${type} has no member "${name}"`)
        // Comes before the check for unplayed members, so that code may probe for another system's
        // member without an error.
        if (member.systems && !member.systems.includes(system)) return undefined
        if (!Object.hasOwn(target, name)) throw new Error(`The fake does not play ${type}.${name} yet.`)
        if (typeof value !== 'function') return value
        return (...args: unknown[]) => {
          usable(name)
          // With "before", a call is refused once ready; with "after", until then. Members without
          // either pass.
          if (member.ready && (member.ready === 'after') !== isReady())
            throw new Error(`${type}.${name} can only be called ${member.ready} the application is ready`)
          checkArguments(`${type}.${name}`, args, member.overloads)
          // Called without "this", so the fake's methods have to keep their state in closures.
          return (value as (...args: unknown[]) => unknown)(...args)
        }
      },
    })
  }

  /** Makes a class whose instances come from `create`. */
  function constructable(type: string, create: (...args: never[]) => object, statics: object = {}): unknown {
    return new Proxy(class {}, {
      construct(_class, args) {
        if (NEEDS_READY.has(type) && !isReady())
          throw new Error(`${type} can't be created before the application is ready`)
        checkArguments(`new ${type}`, args, types.get(type)?.members.get('constructor')?.overloads ?? [])
        // Has to be an object, or "new" throws a TypeError.
        return create(...(args as never[]))
      },
      get: (_class, name) => (name === 'prototype' ? undefined : Reflect.get(object(type, statics), name)),
    })
  }

  return { object, constructable }
}
