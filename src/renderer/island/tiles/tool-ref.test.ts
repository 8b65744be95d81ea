/*
 * Pins down which labels lead to a tool's logo and which sources are taken from a text.
 */
import { expect, it } from 'vitest'
import { handoffSources, toolRefFor } from './tool-ref.ts'

it.each([
  ['GitHub Copilot', { host: 'github.com' }],
  ['gpt-4o', { host: 'openai.com' }],
  ['Node.js', { host: 'nodejs.org' }],
  ['Docs.Example.COM', { host: 'docs.example.com' }],
  ['see (www.example.com/a)', { host: 'example.com' }],
  ['Chrome', { name: 'Google Chrome' }],
  ['linear', { host: 'linear.app' }],
])('finds the logo of %j', (label, tool) => {
  expect(toolRefFor(label)).toMatchObject(tool)
})

// Case matters for a name that is also a common word: "linear" above finds a logo, "Linear"
// doesn't.
it.each(['Linear', 'We also looked at Stripe last week', 'localhost', '?!'])(
  'finds no logo for %j',
  (label) => {
    expect(toolRefFor(label)).toBeUndefined()
  },
)

it('lists at most four cited sites, each once and links first', () => {
  // Five sites are cited, so e.org falls to the limit. Both forms of a.org count as one site, and
  // the titled link wins.
  const text =
    'https://b.org/x, https://a.org and [The guide](https://www.a.org/guide) https://c.org https://d.org https://e.org'
  expect(handoffSources(text).map(({ label, url }) => `${label} ${url}`)).toEqual([
    'The guide https://www.a.org/guide',
    'b.org https://b.org/x',
    'c.org https://c.org',
    'd.org https://d.org',
  ])
})
