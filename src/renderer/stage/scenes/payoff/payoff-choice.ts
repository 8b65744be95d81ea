/*
 * Turns the single choice that ends the panel into an analytics event and into the options that
 * complete the setup. Both functions branch on the same union. The events carry ids, positions and
 * the way of input, but not the user's own words.
 */
import type { SetupEndOptions } from '../../../../shared/setup/end.ts'
import { track, trackTyped } from '../../../shared/analytics/track.ts'

/** How the panel ended. `index` is the chip's position, from 0. */
export type PayoffChoice =
  | { via: 'chip'; id: string; index: number; detail?: string; detailVia?: 'typed' | 'spoken' }
  | { via: 'context_chip'; id: string; index: number }
  | { via: 'typed' | 'spoken'; said: string }
  | { via: 'not_now' }

export function trackChoice(choice: PayoffChoice): void {
  if (choice.via === 'chip') {
    const { id, index, detailVia = 'none' } = choice
    trackTyped('starter_task_run', { task: id, index, detail_via: detailVia })
  } else if (choice.via === 'context_chip')
    track('starter_context_run', { id: choice.id, index: choice.index })
  else if ('said' in choice) track('starter_freeform_run', { via: choice.via })
  else trackTyped('starter_tasks_dismissed', { via: choice.via })
}

export function endOptionsOf(choice: PayoffChoice): SetupEndOptions {
  if ('said' in choice) return { said: choice.said }
  if (choice.via === 'not_now') return {}
  // Spreading false, undefined or an empty text adds no key. Chip 'a' with detail 'b' gives {
  // starter: 'a', detail: 'b' }; without a detail, just { starter: 'a' }.
  return { starter: choice.id, ...('detail' in choice && choice.detail && { detail: choice.detail }) }
}
