import type { CSSProperties } from 'react'
import type { Attributes } from '../kernel/part.ts'

/** React's names of the attributes that the kit writes, where they differ. */
const PROP_NAMES: Record<string, string> = {
  autocomplete: 'autoComplete',
  // The attribute holds the default, and the property the current state.
  checked: 'defaultChecked',
  for: 'htmlFor',
  inputmode: 'inputMode',
  readonly: 'readOnly',
  spellcheck: 'spellCheck',
  tabindex: 'tabIndex',
}

/** An attribute that is present without a value is true for React. */
const FLAGS = new Set(['checked', 'disabled', 'hidden', 'inert', 'readonly', 'required'])

function styleObject(css: string): CSSProperties {
  const entries = css.split(';').flatMap((declaration) => {
    const colon = declaration.indexOf(':')
    if (colon < 1) return []
    const name = declaration.slice(0, colon).trim()
    const key = name.startsWith('--')
      ? name
      : name.replace(/-(\w)/g, (_, letter: string) => letter.toUpperCase())
    return [[key, declaration.slice(colon + 1).trim()]]
  })
  return Object.fromEntries(entries)
}

/** Turns attributes into element properties. Those that the author set stay the author's. */
export function toReactProps(
  attributes: Attributes,
  author: Record<string, unknown>,
): Record<string, unknown> {
  const props: Record<string, unknown> = {}
  for (const [name, value] of Object.entries(attributes)) {
    const prop = PROP_NAMES[name] ?? name
    if (value === undefined) continue
    if (name === 'style') props[prop] = styleObject(value)
    else if (author[prop] === undefined || author[prop] === null) props[prop] = FLAGS.has(name) ? true : value
  }
  return props
}
