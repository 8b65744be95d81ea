/*
 * Checks which flights are picked and how minutes are written.
 */
import { expect, it } from 'vitest'
import { compareFlights, duration, type Flight } from './flights.ts'

const flight = (airline: string, minutes: number, fare: number, bagFee = 0): Flight => ({
  airline,
  minutes,
  fare,
  bagFee,
  leaves: '8:00 AM',
  lands: '9:00 AM',
})

it('counts the bag in the lowest price, and the time in the best deal', () => {
  // With bags the totals are 180, 150 and 170, so Slow is cheapest. Adding $20 an hour gives 280,
  // 350 and 250, so Fast is best.
  const flights = [flight('Low fare', 300, 100, 80), flight('Slow', 600, 150), flight('Fast', 240, 160, 10)]
  const { cheapest, best } = compareFlights(flights)
  expect([cheapest.airline, best.airline]).toEqual(['Slow', 'Fast'])
})

it.each([
  [275, '4 h 35 min'],
  [120, '2 h'],
  [45, '45 min'],
])('writes %i minutes as "%s"', (minutes, text) => {
  expect(duration(minutes)).toBe(text)
})
