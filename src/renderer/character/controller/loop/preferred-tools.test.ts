/*
 * Notes one finished ask with the apps and links that it used, then reads back what the planner
 * would be told for a later ask of the same kind. A map stands in for the stored choices, so each
 * case starts with none.
 */
import { expect, it } from 'vitest'
import { outcomeOf } from '../../outcomes/records.testing.ts'
import { noteToolUsed, preferredToolLines, type ToolChoices } from './preferred-tools.ts'

function choicesOfUser() {
  const tools = new Map<string, string>()
  const choices: ToolChoices = {
    peekUserToolPrefs: () => tools,
    async recordVibeIntent({ category = '', toolKey = '' }) {
      tools.set(category, toolKey)
    },
  }
  return { tools, choices }
}

it.each([
  ['make a mock-up of the start page', { apps: ['Sketchbook'] }, 'Sketchbook'],
  ['design a logo', { apps: ['Finder', 'Affinity Designer'] }, 'Affinity Designer'],
  [
    'design a logo',
    { apps: ['Safari'], links: [{ label: 'figma.com', url: 'https://figma.com/f' }] },
    'figma.com',
  ],
  ['design a logo', { apps: ['Affinity Designer', 'Krita'] }, undefined],
  ['design a logo', { apps: ['Sketchbook'], status: 'failed' as const }, undefined],
  ['reply to the email', { apps: ['Mail'] }, undefined],
])('after %j in %j the planner is told of %s', (ask, outcome, tool) => {
  const { choices } = choicesOfUser()
  noteToolUsed(ask, outcomeOf(outcome), choices)
  const [line] = preferredToolLines('Make a mock-up', choices)
  // Without a tool no line comes back, so both sides are undefined. The jazz ask is another kind
  // of work and must not inherit the tool.
  expect(line).toEqual(tool && expect.stringContaining(`last used ${tool}.`))
  expect(preferredToolLines('play some jazz', choices)).toEqual([])
})
