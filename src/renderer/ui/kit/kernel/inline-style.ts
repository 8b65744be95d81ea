import { once, type Release } from './events.ts'

/** Sets an inline style property. The release puts the old value back unless somebody else has changed it since. */
export function setStyle({ style }: HTMLElement, name: string, value: string): Release {
  const before = { value: style.getPropertyValue(name), priority: style.getPropertyPriority(name) }
  style.setProperty(name, value)
  const ours = style.getPropertyValue(name)
  return once(() => {
    if (style.getPropertyValue(name) !== ours) return
    if (before.value) style.setProperty(name, before.value, before.priority)
    else style.removeProperty(name)
  })
}

/** Keeps custom properties from passing to the content of the element that they are set on. */
export function registerUninherited(names: readonly string[]) {
  for (const name of names)
    try {
      CSS.registerProperty({ name, syntax: '*', inherits: false })
    } catch {
      // It is registered already.
    }
}
