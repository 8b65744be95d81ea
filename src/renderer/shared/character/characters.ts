import { type CharacterArt, COLOR_HEADS, NO_CHARACTER } from '../../../shared/character/catalog.ts'

export interface CharacterChoice {
  id: string
  name: string
  /** The drawing of an animated character. */
  art?: CharacterArt
  /** The tint of a colour style. For an animated character it is shown until its still exists. */
  accent?: string
}

const animated = (art: CharacterArt, name: string, accent: string): CharacterChoice => ({
  id: art,
  name,
  art,
  accent,
})

const COLOR_NAMES: Record<string, string> = {
  blue: 'Blue',
  mint: 'Mint',
  amber: 'Amber',
  rose: 'Rose',
  violet: 'Violet',
}

/** What the user can pick, in the order of the tiles. */
export const CHARACTERS: CharacterChoice[] = [
  animated('talking', 'Jarn', '#8db8ff'),
  animated('chilllooping', 'Chill', '#7fe0bd'),
  animated('vibe', 'Vibe', '#b79bff'),
  animated('learn', 'Scholar', '#ffcf6b'),
  animated('prompt', 'Coder', '#a3adc2'),
  animated('rocket', 'Rocket', '#aeb8d0'),
  animated('santajarn', 'Santa', '#ee4450'),
  ...Object.entries(COLOR_HEADS).map(([id, accent]) => ({ id, name: COLOR_NAMES[id] ?? id, accent })),
  { id: NO_CHARACTER, name: 'None' },
]

export const ANIMATED_ARTS = CHARACTERS.flatMap(({ art }) => art ?? [])
