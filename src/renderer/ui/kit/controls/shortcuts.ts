import { isComposing, on, once, type Release, releaseAll, targetOf } from '../kernel/events.ts'
import { perDocument } from '../kernel/per-document.ts'
import { layers } from '../popups/layer-stack.ts'

const isApple = () => /^(Mac|iP)/.test(navigator.platform)

/** The key names of "aria-keyshortcuts" for other common names. */
const KEY_NAMES: Record<string, string> = {
  cmd: 'Meta',
  command: 'Meta',
  ctrl: 'Control',
  del: 'Delete',
  down: 'ArrowDown',
  esc: 'Escape',
  left: 'ArrowLeft',
  option: 'Alt',
  plus: 'Plus',
  return: 'Enter',
  right: 'ArrowRight',
  up: 'ArrowUp',
}

/** What people see: the symbols of Apple's menus, and words elsewhere. */
const APPLE_SYMBOLS: Record<string, string> = {
  Alt: '⌥',
  ArrowDown: '↓',
  ArrowLeft: '←',
  ArrowRight: '→',
  ArrowUp: '↑',
  Backspace: '⌫',
  Control: '⌃',
  Enter: '↩',
  Escape: 'esc',
  Meta: '⌘',
  Shift: '⇧',
}
const WORDS: Record<string, string> = { Control: 'Ctrl', Escape: 'Esc', Meta: 'Win' }

function keyNames(shortcut: string, apple: boolean): string[] {
  return shortcut.split('+').map((name) => {
    const lower = name.trim().toLowerCase()
    if (lower === 'mod') return apple ? 'Meta' : 'Control'
    return KEY_NAMES[lower] ?? name.trim().replace(/^./, (first) => first.toUpperCase())
  })
}

/** Writes a shortcut such as "mod+k" for the attribute "aria-keyshortcuts". */
export const ariaKeyshortcuts = (shortcut: string, apple = isApple()) => keyNames(shortcut, apple).join('+')

/** Writes a shortcut as people know it: ⌘K, or Ctrl+K. */
export function formatShortcut(shortcut: string, apple = isApple()) {
  const names = keyNames(shortcut, apple)
  return apple
    ? names.map((name) => APPLE_SYMBOLS[name] ?? name).join('')
    : names.map((name) => WORDS[name] ?? name).join('+')
}

type KeyPress = Pick<KeyboardEvent, 'key' | 'code' | 'metaKey' | 'ctrlKey' | 'altKey' | 'shiftKey'>

function matchesKey({ key, code }: KeyPress, name: string): boolean {
  const typed = key.toLowerCase()
  const wanted = name.toLowerCase()
  if (wanted === 'space') return typed === ' '
  if (wanted === 'plus') return typed === '+'
  if (typed === wanted) return true
  // Another layout or a modifier made another character of the key.
  const isPlain = (text: string) => /^[a-z0-9]$/.test(text)
  return (
    isPlain(wanted) && !isPlain(typed) && (code === `Key${wanted.toUpperCase()}` || code === `Digit${wanted}`)
  )
}

/** Whether a key event is the whole shortcut, with no modifier more. */
export function matchesShortcut(event: KeyPress, shortcut: string, apple = isApple()): boolean {
  const names = keyNames(shortcut, apple)
  return (
    matchesKey(event, names.at(-1)!) &&
    event.metaKey === names.includes('Meta') &&
    event.ctrlKey === names.includes('Control') &&
    event.altKey === names.includes('Alt') &&
    event.shiftKey === names.includes('Shift')
  )
}

const NO_TEXT = ['button', 'checkbox', 'radio', 'submit', 'reset', 'range', 'color', 'file', 'image']

const isTypingIn = (target: Node) =>
  target instanceof HTMLElement &&
  (target.isContentEditable ||
    target.matches('textarea, select') ||
    (target instanceof HTMLInputElement && !NO_TEXT.includes(target.type)))

const hasCommandModifier = (shortcut: string) =>
  keyNames(shortcut, isApple()).some((name) => name === 'Meta' || name === 'Control')

export interface ShortcutOptions {
  /** The shortcut runs only while `setScope` has switched this scope on. */
  scope?: string
  when?: () => boolean
  /** An element of the popup that the shortcut belongs to. It then wins over shortcuts of the page. */
  layer?: () => HTMLElement | undefined
  /** Also runs while the key is held down. */
  repeat?: boolean
  /** Also runs while the user types in a text field. Shortcuts with a command key always do. */
  allowInInput?: boolean
  /** What the shortcut does, for a list of all. */
  description?: string
}

interface Shortcut extends ShortcutOptions {
  keys: string | (() => string | undefined)
  handler(event: KeyboardEvent): void
}

const keysOf = ({ keys }: Shortcut) => (typeof keys === 'function' ? keys() : keys)

/** Runs the shortcuts of a document. Of several with the same keys, one runs. */
export function createShortcuts(doc = document) {
  const shortcuts = new Set<Shortcut>()
  const scopes = new Set<string>()
  let stopListening: Release | undefined

  /** The rank of a shortcut's layer, from 0 for the page. Nothing while the shortcut can't run. */
  function rankOf({ layer, scope, when }: Shortcut): number | undefined {
    if ((scope !== undefined && !scopes.has(scope)) || when?.() === false) return undefined
    const open = layers(doc).active()
    const blocking = open.findLastIndex((each) => each.blocking) + 1
    const el = layer?.()
    if (layer && !el?.checkVisibility()) return undefined
    if (el && layers(doc).inPersistent(el)) return Number.POSITIVE_INFINITY
    const rank = el ? open.findLastIndex((each) => each.contains(el)) + 1 : 0
    return rank < blocking ? undefined : rank
  }

  function press(event: KeyboardEvent) {
    if (event.defaultPrevented || isComposing(event)) return
    const isTyping = isTypingIn(targetOf(event))
    let best: { shortcut: Shortcut; rank: number } | undefined
    for (const shortcut of shortcuts) {
      const keys = keysOf(shortcut)
      if (!keys || (event.repeat && !shortcut.repeat) || !matchesShortcut(event, keys)) continue
      if (isTyping && !shortcut.allowInInput && !hasCommandModifier(keys)) continue
      const rank = rankOf(shortcut)
      if (rank !== undefined && rank >= (best?.rank ?? 0)) best = { shortcut, rank }
    }
    if (!best) return
    event.preventDefault()
    best.shortcut.handler(event)
  }

  function stopIfEmpty() {
    if (shortcuts.size > 0) return
    stopListening?.()
    stopListening = undefined
  }

  return {
    /** Adds a shortcut such as "mod+k" and returns its removal. */
    register(keys: Shortcut['keys'], handler: Shortcut['handler'], options: ShortcutOptions = {}): Release {
      const shortcut = { ...options, keys, handler }
      shortcuts.add(shortcut)
      stopListening ??= on(doc, 'keydown', press)
      return once(() => {
        shortcuts.delete(shortcut)
        stopIfEmpty()
      })
    },
    /** The shortcuts that would run now, for a help screen. `hint` is how people know the keys. */
    list: () =>
      [...shortcuts].flatMap((shortcut) => {
        const keys = keysOf(shortcut)
        if (!keys || rankOf(shortcut) === undefined) return []
        const { description, scope } = shortcut
        return [
          { keys, hint: formatShortcut(keys), ariaKeyshortcuts: ariaKeyshortcuts(keys), description, scope },
        ]
      }),
    /** Scopes are off until they are switched on. */
    setScope: (name: string, isActive: boolean) => void (isActive ? scopes.add(name) : scopes.delete(name)),
    isScopeActive: (name: string) => scopes.has(name),
    destroy() {
      shortcuts.clear()
      scopes.clear()
      stopIfEmpty()
    },
  }
}

/** The shortcuts of the page, in which the kit's controls register theirs. */
export const pageShortcuts = perDocument(createShortcuts)

/** Keeps a shortcut of the page registered while `keys` returns one. `subscribe` reports when that may have changed. */
export function bindPartShortcut(
  keys: () => string | undefined,
  handler: (event: KeyboardEvent) => void,
  optionsFor: (keys: string) => ShortcutOptions,
  subscribe: (update: () => void) => Release,
): Release {
  let registered: string | undefined
  let unregister: Release | undefined
  function update() {
    const next = keys()
    if (next === registered) return
    registered = next
    unregister?.()
    unregister = next ? pageShortcuts().register(next, handler, optionsFor(next)) : undefined
  }
  update()
  return releaseAll([subscribe(update), () => unregister?.()])
}
