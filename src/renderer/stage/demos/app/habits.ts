export interface Habit {
  name: string
  detail: string
  icon: 'water' | 'book' | 'run' | 'moon' | 'dumbbell'
  tint: string
  /** The streak in days before today. */
  base: number
}

export const HABITS: readonly Habit[] = [
  { name: 'Drink water', detail: '8 glasses', icon: 'water', tint: '#2f8fd8', base: 12 },
  { name: 'Read', detail: '10 pages', icon: 'book', tint: '#8a5fd0', base: 4 },
  { name: 'Run', detail: '3 miles', icon: 'run', tint: '#df6a2c', base: 0 },
  { name: 'Sleep early', detail: 'Lights out by 11', icon: 'moon', tint: '#3e55a8', base: 2 },
  { name: 'Lift weights', detail: '20 minutes', icon: 'dumbbell', tint: '#2c8d62', base: 6 },
]

export const DEFAULT_CHECKED: readonly string[] = ['Drink water', 'Sleep early']

/** The last seven days, with today last. */
export const DAY_LETTERS = ['F', 'S', 'S', 'M', 'T', 'W', 'T']
const TODAY = DAY_LETTERS.length - 1

export const streakOf = ({ base }: Habit, isChecked: boolean) => base + (isChecked ? 1 : 0)

/** Returns for each of the seven days whether the habit was done. */
export const daysDone = ({ base }: Habit, isChecked: boolean): boolean[] =>
  DAY_LETTERS.map((_, i) => (i === TODAY ? isChecked : TODAY - 1 - i < base || i % 3 === 0))
