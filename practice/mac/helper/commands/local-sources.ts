import { appendFile, mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import { alertOwners } from '../../screen/system-apps.ts'
import type { MacForHelper } from '../deps.ts'
import { type Command, Refusal, requestOf } from './command.ts'

/** The Mac's own sources. So far only Reminders, which keeps its items in "Library/Reminders/items.jsonl". */
export function createLocalSourceCommands(mac: MacForHelper): Record<string, Command> {
  let access = 'not-determined'

  async function askForAccess() {
    const pressed = await mac.screen.call('showAlert', {
      app: alertOwners.prompt,
      message: '“Jarn” would like to access your Calendar and Reminders.',
      buttons: ['Allow', 'Don’t Allow'],
    })
    access = pressed === 0 ? 'granted' : 'denied'
  }

  async function createReminder(input: string) {
    if (access !== 'granted') throw new Refusal('reminders_off')
    const { title, due } = requestOf<{ title?: string; due?: string }>(input)
    if (!title || Number.isNaN(Date.parse(due ?? ''))) throw new Refusal('bad_input')
    const folder = join(mac.home, 'Library', 'Reminders')
    await mkdir(folder, { recursive: true })
    await appendFile(join(folder, 'items.jsonl'), `${JSON.stringify({ title, due })}\n`)
    return { ok: true, created: { list: 'Reminders' } }
  }

  return {
    async localsource({ args: [op], input }) {
      if (op === 'reminders_create') return createReminder(input)
      if (op !== 'access' && op !== 'request') throw new Refusal('bad_input', { detail: 'unknown op' })
      if (op === 'request' && access === 'not-determined') await askForAccess()
      return { ok: true, calendar: access, reminders: access }
    },
  }
}
