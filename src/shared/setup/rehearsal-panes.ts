/** The lists in System Settings that the rehearsal draws, with their titles. */
export const REHEARSAL_PANES = {
  mic: 'Microphone',
  screen: 'Screen Recording',
  ax: 'Accessibility',
  input: 'Input Monitoring',
} as const
export type RehearsalPane = keyof typeof REHEARSAL_PANES

export const isRehearsalPane = (value: unknown): value is RehearsalPane =>
  typeof value === 'string' && Object.hasOwn(REHEARSAL_PANES, value)
