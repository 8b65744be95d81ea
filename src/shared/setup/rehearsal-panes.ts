/** The lists in System Settings that the rehearsal draws, with their titles. */
export const PANE_TITLE = {
  mic: 'Microphone',
  screen: 'Screen Recording',
  ax: 'Accessibility',
  input: 'Input Monitoring',
} as const
export type RehearsalPane = keyof typeof PANE_TITLE

export const isRehearsalPane = (value: unknown): value is RehearsalPane =>
  typeof value === 'string' && Object.hasOwn(PANE_TITLE, value)
