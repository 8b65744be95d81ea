/*
 * Checks that the streak number and the seven dots agree on today and on the days before it.
 */
import { expect, it } from 'vitest'
import { daysDone, type Habit, streakOf } from './habits.ts'

const habit = (base: number): Habit => ({ name: 'Read', detail: '', icon: 'book', tint: '', base })
const drawn = (base: number, isChecked: boolean) =>
  daysDone(habit(base), isChecked)
    .map((isDone) => (isDone ? '●' : '○'))
    .join('')

// With a base of 4, the four days before today are filled. The first dot is filled by the pattern
// of every third day, which also gives the dots for a base of 0.
it.each([
  { base: 0, isChecked: false, streak: 0, days: '●○○●○○○' },
  { base: 0, isChecked: true, streak: 1, days: '●○○●○○●' },
  { base: 4, isChecked: false, streak: 4, days: '●○●●●●○' },
])('shows a streak of $streak for $base days before today and today as $isChecked', (given) => {
  expect(streakOf(habit(given.base), given.isChecked)).toBe(given.streak)
  expect(drawn(given.base, given.isChecked)).toBe(given.days)
})
