import { expect, test } from 'vitest'
import { matchWorkspaceAsk, workspaceIntentForVerdict } from './workspace-ask.ts'

const save = (name: string) => ({ kind: 'save', name })
const open = (query: string, strict: boolean) => ({ kind: 'open', query, strict })
const remove = (query: string) => ({ kind: 'delete', query })
const list = { kind: 'list' }

test.each([
  ['list my workspaces', list],
  ['What workspaces do I have?', list],
  ['how many setups are there', list],
  ['list workspaces', list],
  ['save this as a workspace', save('')],
  ['save my current windows as a workspace', save('')],
  ['save this setup', save('')],
  ['Save this as a new workspace.', save('')],
  ['save my current workspace', save('')],
  ['save everything in my workspace', save('')],
  ['save this workspace for tomorrow', save('')],
  ['open my tomorrow workspace', open('tomorrow', true)],
  ['save this as a new thesis workspace', save('thesis')],
  ['save my current thesis workspace', save('thesis')],
  ['save this as my open source workspace', save('open source')],
  ['save my New York workspace', save('New York')],
  ['Could you save this workspace as mobile app, please?', save('mobile app')],
  ['save this as my mobile app workspace', save('mobile app')],
  ['Save these windows as a workspace called “Mobile App”, please', save('Mobile App')],
  ['save my setup as mobile app', save('mobile app')],
  ['save this as a workspace and call it mobile app', save('mobile app')],
  ['save this as my research and design workspace', save('research and design')],
  ['open my mobile app workspace', open('mobile app', true)],
  ['Hey Jarn, could you open up the mobile app workspace again, thanks', open('mobile app', true)],
  ['open my mobile app workspace at once', open('mobile app', true)],
  ['open my mobile app workspace once more', open('mobile app', true)],
  ['open the workspace called mobile app', open('mobile app', true)],
  ['open the workspace mobile app', open('mobile app', true)],
  ['open the workspace I saved yesterday', open('', true)],
  ['open my research and design workspace', open('research and design', true)],
  ['open mobile app workspace', open('mobile app', false)],
  ['open my mobile app stuff', open('mobile app stuff', false)],
  ['get back to streaks dev', open('streaks dev', false)],
  ['delete my mobile app workspace', remove('mobile app')],
  ['delete the workspace mobile app, please', remove('mobile app')],
  ['delete all my workspaces', remove('')],
  ['delete the all hands workspace', remove('all hands')],
  ['Open my Remove backgrounds workspace', open('Remove backgrounds', true)],
  ['open my Trip to Oslo workspace', { ...open('Trip to Oslo', true), exact: true }],
])('reads “%s” as a workspace command', (ask, intent) => {
  expect(matchWorkspaceAsk(ask)).toEqual(intent)
})

test.each([
  'what is a workspace?',
  'how do I open my mobile app workspace',
  'don’t delete my mobile app workspace',
  'delete the file in my mobile app workspace',
  'delete my mobile app workspace script',
  'delete my mobile app workspace from the list of my phone',
  'remove the background from my workspace photo',
  'save this file to my Google workspace',
  'save this document as workspace notes',
  'save the report to my workspace',
  'open my workspace settings',
  'open my email',
  'open Slack',
  'set up my printer',
  'resume the video',
  'close my workspace',
  // This would take days if the pattern backtracked over every space.
  `open my thesis${'  ok'.repeat(45)} to`,
  `save this as my workspace ${'x'.repeat(175)}`,
  'open my mobile app workspace and play some music',
  'open my mobile app workspace, then mail Ana',
  'save this as my mobile app workspace and open Slack',
  'save this workspace as mobile app and then close everything',
  'list my workspaces and open the first',
  'I wonder whether to open my mobile app workspace',
  'open my mobile app workspace at 9',
  'open my mobile app workspace when I get home',
  'open my mobile app workspace but not Slack',
  'save my workspace every evening',
  'save my setup instructions as a note',
  'what setup do I need for this camera?',
  'which setup is better for streaming?',
])('reads “%s” as no command, unless a workspace has all that as its name', (ask) => {
  const intent = matchWorkspaceAsk(ask)
  expect(intent && !('exact' in intent) ? intent : undefined).toBeUndefined()
})

test.each([
  ['look', '', undefined, list],
  ['answer', 'dev', undefined, undefined],
  ['create', ' mobile  app ', undefined, save('mobile app')],
  ['change', 'dev', undefined, undefined],
  ['act', 'dev', undefined, open('dev', true)],
  ['act', 'dev', 'open my development stuff', open('dev', true)],
  ['act', 'dev', 'delete my development workspace', remove('dev')],
  ['act', 'dev', 'save this setup', save('')],
])('the router says "%s" of "%s", the words %j', (kind, name, ask, intent) => {
  expect(workspaceIntentForVerdict(ask ? matchWorkspaceAsk(ask) : undefined, { kind, name })).toEqual(intent)
})
