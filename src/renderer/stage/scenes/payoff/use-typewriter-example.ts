/*
 * Yields the text of a typing animation, one letter at a time. `delayOf` says how long the current
 * state stands and `advance` gives the state after it. Each timeout sets a new state, which reruns
 * the effect and starts the next timeout.
 */
import { useEffect, useState } from 'react'

const EXAMPLE_PROMPTS = [
  'Find a quiet room by the sea for next weekend',
  'Sort my Downloads folder by type',
  'Write a packing list for the weekend into Notes',
  'What’s next in my calendar?',
]
const TYPE_MS = 36
const DELETE_MS = 18
const FULL_MS = 1800
const EMPTY_MS = 280

interface Typed {
  example: number
  length: number
  isDeleting: boolean
}

const textOf = ({ example }: Typed) => EXAMPLE_PROMPTS[example] ?? ''

/**
 * 'Sort my Downloads folder by type' has 32 letters: 36 ms before each, 1800 ms when full, 18 ms
 * per deletion, then 280 ms empty.
 */
function delayOf(typed: Typed): number {
  if (typed.isDeleting) return typed.length === 0 ? EMPTY_MS : DELETE_MS
  return typed.length === textOf(typed).length ? FULL_MS : TYPE_MS
}

function advance(typed: Typed): Typed {
  const { example, length, isDeleting } = typed
  if (!isDeleting)
    return length < textOf(typed).length ? { ...typed, length: length + 1 } : { ...typed, isDeleting: true }
  if (length > 0) return { ...typed, length: length - 1 }
  // The remainder wraps the index: after example 3 comes (3 + 1) % 4 = 0.
  return { example: (example + 1) % EXAMPLE_PROMPTS.length, length: 0, isDeleting: false }
}

/** Types example asks one after the other while `active`. With reduced motion the first one stands still. */
export function useTypewriterExample(active: boolean, reduced: boolean): string {
  const [typed, setTyped] = useState<Typed>({ example: 0, length: 0, isDeleting: false })
  useEffect(() => {
    if (!active || reduced) return
    const timer = setTimeout(() => setTyped(advance), delayOf(typed))
    return () => clearTimeout(timer)
  }, [active, reduced, typed])
  return reduced ? EXAMPLE_PROMPTS[0]! : textOf(typed).slice(0, typed.length)
}
