import type { MacSystem, Ref } from './functions.ts'

interface Method {
  /** The types of the result and the parameters, in the system's letters. */
  types: string
  /** Made by `koffi.register`, and never unregistered. */
  call: Ref
}

/** Makes an object whose methods are functions of this program. No other class may have the name. */
export function createOwnObject(
  { functions: mac, messages }: MacSystem,
  name: string,
  methods: Record<string, Method>,
): Ref {
  const made = mac.objc_allocateClassPair(mac.objc_getClass('NSObject'), name, 0)
  for (const [selector, { types, call }] of Object.entries(methods))
    mac.class_addMethod(made, mac.sel_registerName(selector), call, types)
  mac.objc_registerClassPair(made)
  return messages.objectFor(made, mac.sel_registerName('new'))!
}
