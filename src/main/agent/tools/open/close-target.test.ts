import { expect, it } from 'vitest'
import type { AppCloser, SaveChoice } from '../../../desktop/chores/close-app.ts'
import { createAppClosing, runningAppOf } from './close-target.ts'

it.each([
  ['Chrome', 'Google Chrome'],
  ['slack.app', 'Slack'],
  ['Word', 'Microsoft Word'],
  ['Note', 'Notes'],
  // Both are as likely.
  ['Photo', 'Photo'],
  ['Figma', 'Figma'],
])('takes "%s" for the running app %s', (name, app) => {
  const running = ['Slack', 'Google Chrome', 'Microsoft Word', 'Notes', 'Photos', 'Photo Booth']
  expect(runningAppOf(name, running)).toBe(app)
})

/** Two apps with unsaved documents. An answer settles the front document of an app. */
function unsavedApps(documents: Record<string, number>) {
  const given: string[] = []
  const closer: AppCloser = {
    closeApp: async (app) => ({ outcome: documents[app] ? 'needs-you' : 'quit' }),
    asksToSave: async () => true,
    async answerSavePrompt(app: string, choice: SaveChoice) {
      given.push(`${app}: ${choice}`)
      if (choice !== 'cancel') documents[app]!--
      return { ok: true, outcome: 'pressed', closed: choice !== 'cancel' }
    },
  }
  const closing = createAppClosing(closer)
  /** Replies to the questions of one ask in the next one, as the fast start does. */
  async function reply(said: string, follows: string, ask_id: string) {
    const closings = closing.takeReply({ ask_id, follows, said })
    const outs: string[] = []
    for (const each of closings) outs.push((await closing.close(ask_id, each)).out!)
    return outs
  }
  return { ...closing, reply, given }
}
const asks = (app: string) => `${app} is still open, because it has unsaved changes`

it('gives each answer to one document, and asks again about the next', async () => {
  const { close, reply, given } = unsavedApps({ Pages: 2, Notes: 1 })
  for (const app of ['Pages', 'Notes'])
    expect(await close('first', { app, mode: 'quit' })).toMatchObject({ error: 'needs_user', out: asks(app) })
  expect(await reply("Don't save", 'first', 'second')).toEqual([asks('Pages'), asks('Notes')])
  expect(await reply('save', 'second', 'third')).toEqual(['Quit Pages', asks('Notes')])
  expect(given).toEqual(['Pages: discard', 'Pages: save'])
})

it('takes back the whole closing after "Cancel"', async () => {
  const { close, reply, given } = unsavedApps({ Pages: 1, Notes: 1 })
  for (const app of ['Pages', 'Notes']) await close('first', { app, mode: 'quit' })
  expect(await reply('Cancel', 'first', 'second')).toEqual(['Pages stays open', 'Notes stays open'])
  expect(given).toEqual(['Pages: cancel', 'Notes: cancel'])
})

it('leaves other words, and replies to other asks, to the planner', async () => {
  const { close, takeReply } = unsavedApps({ Notes: 1 })
  await close('first', { app: 'Notes', mode: 'window' })
  expect(takeReply({ ask_id: 'second', follows: 'first', said: 'What changed in it?' })).toEqual([])
  expect(takeReply({ ask_id: 'third', follows: 'other', said: 'Save' })).toEqual([])
})
