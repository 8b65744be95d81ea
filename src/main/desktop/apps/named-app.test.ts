import { expect, test } from 'vitest'
import { VOICE_ENVELOPE_HEAD } from '../../../shared/asks/ask-turns.ts'
import { agentNameMeansLiveSession, askNamedApp, namedAppIn } from './named-app.ts'

const apps = [
  'Chat',
  'Claude',
  'Code',
  'Docker',
  'Figma',
  'Find My',
  'Google Chrome',
  'Google Chrome Canary',
  'Jarn Beta',
  'Mail',
  'Maps',
  'Messages',
  'Microsoft Word',
  'Music',
  'Notes',
  'Pages',
  'Rectangle',
  'Slack',
  'Steam',
  'Terminal',
  'VLC',
  'Visual Studio Code',
  'zoom.us',
]

test.each([
  ['Open Figma and draw a box', 'Figma'],
  ['open FIGMA!', 'Figma'],
  ['the figmatic thing', ''],
  ['Pause VLC', ''],
  ['close chrome', 'Google Chrome'],
  ['open google chrome canary', 'Google Chrome Canary'],
  ['put it into vs code', 'Code'],
  ['tell Jarn Beta a joke', ''],
  ['Copy the numbers to Slack, then open Figma', 'Slack'],
  ['No, not Chrome, Figma', 'Figma'],
  ['why not Figma?', 'Figma'],
  ["don't use Slack, use Figma", 'Figma'],
  ['switch from Slack to Figma', 'Figma'],
  ['do it in Figma instead of Chrome', 'Figma'],
  // A name that is also a common word
  ['open up my notes', 'Notes'],
  ['bring up notes', 'Notes'],
  ['use Notes to write a list', 'Notes'],
  ['add milk to notes', 'Notes'],
  ['message Ada on zoom', 'zoom.us'],
  ['is the notes app open?', 'Notes'],
  ['summarize my notes of the meeting', ''],
  ['zoom in a little', ''],
  ['find my phone bill', ''],
  ['open Find My', 'Find My'],
  ['start zoom', 'zoom.us'],
  ['open pages 3 to 5 of the PDF', ''],
  ['write in Notes: 2 eggs, milk', 'Notes'],
  ['how long do I steam broccoli?', ''],
  ['Which terminal does my flight leave from?', ''],
  ['Terminal 5 at Heathrow', ''],
  ['run the tests in terminal 2', 'Terminal'],
  ['leave some slack in the schedule', ''],
  ['post some slack messages', 'Slack'],
  ['paintings by Claude Monet', ''],
  ['look up flights with curl in the terminal', 'Terminal'],
  ['fix the code and draw a rectangle', ''],
  ['in a word, what is it?', ''],
  ['open word', 'Microsoft Word'],
  ['open Google Maps', ''],
  ['read the release notes in chrome', 'Google Chrome'],
  // A command-line tool
  ['why does docker compose fail?', ''],
  ['restart docker', 'Docker'],
  // A name that is only typed text, or only a source
  ['type "open Figma" in Notes', 'Notes'],
  ['write “ask Claude” in "Notes"', 'Notes'],
  ['open "Figma"', 'Figma'],
  ['fill in this form with the address from Slack', ''],
  ['copy the address from Slack', 'Slack'],
  ['answer this like my Figma says', ''],
  // An agent that a terminal runs
  ['tell Claude in the terminal to go on', 'Terminal'],
  ['tell Claude to go on', 'Claude'],
])('%s → %s', (line, app) => {
  expect(namedAppIn(line, apps)).toBe(app)
})

test('uses a running app’s current name', () => {
  for (const ask of ['open vs code', 'open visual studio code']) {
    expect(namedAppIn(ask, ['Visual Studio Code'])).toBe('Visual Studio Code')
    expect(namedAppIn(ask, ['Code', 'Visual Studio Code'])).toBe('Code')
  }
})

test('prefers a correction to what was said first', () => {
  const ask = (last: string) => `${VOICE_ENVELOPE_HEAD}\nOriginal: "Open Slack"\nCorrection: "${last}"`
  expect(askNamedApp(ask('No, Figma'), apps)).toBe('Figma')
  expect(askNamedApp(ask('And be quick'), apps)).toBe('Slack')
})

test.each([
  ['Claude', 'iTerm ', true],
  ['codex', 'iTerm', false],
  ['Claude', 'Notes', false],
  ['Figma', 'iTerm', false],
  ['Claude', '', false],
])('%s, said in %s, means the running session: %s', (app, userApp, means) => {
  const sessions = [
    { agent: 'claude-code', hostApp: 'iterm' },
    { agent: 'claude-code', hostApp: '' },
  ]
  expect(agentNameMeansLiveSession(app, sessions, userApp)).toBe(means)
})
