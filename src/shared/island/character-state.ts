/** What the character beside the pointer is shown doing. */
const CHARACTER_STATES = [
  'idle',
  'listening',
  'thinking',
  'speaking',
  'waiting',
  'celebrating',
  'reading',
  'prompting',
  'typing',
  'navigating',
] as const

export type CharacterState = (typeof CHARACTER_STATES)[number]
