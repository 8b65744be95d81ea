/*
 * Checks which services an ask names, with pairs of a service's use and the plain use of the same
 * word.
 */
import { expect, it } from 'vitest'
import { servicesNamedIn } from './services-named.ts'

const SERVICES = ['Linear', 'Close', 'Monday', 'Notion', 'Square', 'Files'].map((name) => ({
  service: name.toLowerCase(),
  name,
}))

// "files tickets.html" has the shape of a service followed by its object, so only the exclusion of
// ordinary names keeps Files out.
it.each([
  ['what changed in Linear today', 'linear'],
  ['show my linear issues', 'linear'],
  ["what are Notion's latest pages", 'notion'],
  ['add this to our Notion', 'notion'],
  ['does it run in linear time', ''],
  ['remind me on monday morning', ''],
  ['I want to close the window', ''],
  ['put it in square brackets', ''],
  ['find the bug in the Linear integration', ''],
  ['Put the files tickets.html and hours.html in place of the old ones', ''],
  ['move the deals from Close to Notion', 'close notion'],
  ['how is my collinear issue', ''],
  ['', ''],
])('in "%s" finds the services "%s"', (ask, services) => {
  // The doubled list shows that each service comes back once.
  const named = servicesNamedIn(ask, [...SERVICES, ...SERVICES])
  expect(named.map(({ service }) => service).join(' ')).toBe(services)
})
