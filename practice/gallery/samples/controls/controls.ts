/*
 * Gathers the control samples of all groups into one record, in which they are looked up by name.
 */
import { BUTTONS } from './buttons.tsx'
import { CHOICES } from './choices.tsx'
import { CONNECTIONS } from './connections.tsx'
import type { ControlSample } from './control-sample.ts'
import { FORMS } from './forms.tsx'
import { GLASS } from './glass.tsx'
import { GLASS_SURFACES } from './glass-surfaces.tsx'
import { POPUPS } from './popups.tsx'
import { SHEETS } from './sheets.tsx'
import { SWEEP_SAMPLES } from './sweep.tsx'
import { TOASTS } from './toasts.tsx'

/**
 * Names must be unique across the groups, because a later spread silently replaces an earlier
 * entry of the same name.
 */
export const CONTROLS: Record<string, ControlSample> = {
  ...BUTTONS,
  ...FORMS,
  ...CHOICES,
  ...GLASS,
  ...GLASS_SURFACES,
  ...SWEEP_SAMPLES,
  ...POPUPS,
  ...SHEETS,
  ...TOASTS,
  ...CONNECTIONS,
}
