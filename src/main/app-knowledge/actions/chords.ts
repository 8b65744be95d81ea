const SYMBOLS = [
  ['⌃', 'ctrl'],
  ['⌥', 'alt'],
  ['⇧', 'shift'],
  ['⌘', 'cmd'],
] as const

/** Returns a chord in the form that the input takes: "shift+cmd+p" for "⌘⇧P". */
export function normalizeAtlasKeys(keys: string): string {
  const modifiers = SYMBOLS.filter(([symbol]) => keys.includes(symbol)).map(([, name]) => name)
  const rest = keys.replace(/[⌃⌥⇧⌘]/g, '').trim()
  const key = modifiers.length > 0 ? rest.replace(/^\+(?=.)|(?<=.)\+$/g, '').trim() : rest
  return [...modifiers, key.toLowerCase()].filter(Boolean).join('+')
}
