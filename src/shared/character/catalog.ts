/** The drawings of the character. The frame pages hold one for each name. */
const CHARACTER_ARTS = [
  'talking',
  'chilllooping',
  'vibe',
  'learn',
  'prompt',
  'rocket',
  'flyingloop',
  'santajarn',
] as const

export type CharacterArt = (typeof CHARACTER_ARTS)[number]

export const DEFAULT_CHARACTER: CharacterArt = 'talking'
/** The pick that shows no character. */
export const NO_CHARACTER = 'none'

/** The picks that show a flat head in one colour. */
export const COLOR_HEADS: Readonly<Record<string, string>> = {
  blue: '#5b93ff',
  mint: '#2fc79a',
  amber: '#f5a524',
  rose: '#f2668b',
  violet: '#9a7bff',
}

export const isCharacterArt = (id: unknown): id is CharacterArt => CHARACTER_ARTS.includes(id as CharacterArt)

export const isCharacterId = (id: unknown): id is string =>
  isCharacterArt(id) || id === NO_CHARACTER || (typeof id === 'string' && Object.hasOwn(COLOR_HEADS, id))
