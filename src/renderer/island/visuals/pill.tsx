/*
 * Wraps its children in a toned span, or returns null for a falsy child, be it an empty string or
 * the number 0.
 */
import type { ReactNode } from 'react'
import type { Tone } from '../../../shared/answers/visuals/lists.ts'
import kit from './visuals.module.css'

/** Draws nothing without content. */
export function Pill({ tone = 'neutral', children }: { tone?: Tone; children: ReactNode }) {
  return children ? (
    <span className={kit.pill} data-tone={tone}>
      {children}
    </span>
  ) : null
}
