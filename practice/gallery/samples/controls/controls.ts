import { BUTTONS } from './buttons.tsx'
import type { ControlSample } from './control-sample.ts'
import { TOASTS } from './toasts.tsx'

export const CONTROLS: Record<string, ControlSample> = { ...BUTTONS, ...TOASTS }
