/*
 * Stores small choices of a user or device: settings, preferred tools, saved addresses and a goal.
 * Each choice is one JSON value in the table "choices", found by owner and name. A request first
 * settles its owner through choicesOf, then its route, and on the bare path POST goes by the
 * operation in the body. Changes read the old value, build a new one and write it back whole.
 */
import { z } from 'zod'
import {
  ChoiceOperation,
  DeviceOwner,
  type GoalReply,
  NewAddress,
  NewGoal,
  type SavedUrls,
  type SettingsPatch,
  type SettingsReply,
  type ToolsReply,
} from '../../../src/shared/backend/protocol/user-choices.ts'
import { type Call, json, readJson, type Service, withKey } from '../../http/endpoint.ts'
import { Refusal } from '../../http/refusal.ts'

/**
 * The keys are the names stored in the table. Renaming one would leave the values saved under the
 * old name unread.
 */
interface Choices {
  settings: SettingsPatch
  preferredTools: ToolsReply['tools']
  addresses: SavedUrls['urls']
  goal: GoalReply['goal']
}

/** The account or, when nobody is signed in, the device. The prefix keeps a device from naming an account. */
function ownerOf(call: Call): string {
  // A session wins even when the request names a device as well.
  if (call.session) return call.session.user.id
  // The device comes from the body if there is one, otherwise from the query. Reading as unknown
  // accepts any JSON shape, so that a missing id ends in the refusal below.
  const device = DeviceOwner.safeParse(
    call.body.length > 0 ? readJson(call, z.unknown()) : Object.fromEntries(call.url.searchParams),
  )
  if (!device.success) throw new Refusal(400, 'no_owner', 'Sign in, or name the device in "distinctId".')
  return `device:${device.data.distinctId}`
}

function choicesOf(call: Call, { sql }: Service) {
  const owner = ownerOf(call)
  return {
    read<N extends keyof Choices>(name: N, fallback: Choices[N]): Choices[N] {
      // The value is parsed but not checked against its type, so a changed shape must still cope
      // with rows saved earlier.
      const row = sql.get`SELECT value FROM choices WHERE owner = ${owner} AND name = ${name}`
      return row ? JSON.parse(String(row.value)) : fallback
    },
    write<N extends keyof Choices>(name: N, value: Choices[N]) {
      // There is one row for each owner and name, and a second write replaces its value.
      sql.run`INSERT INTO choices VALUES (${owner}, ${name}, ${JSON.stringify(value)})
        ON CONFLICT DO UPDATE SET value = excluded.value`
    },
  }
}

/**
 * A path that ends in "desktop-vibe-memory/set_goal" gives "/set_goal", and the bare path gives an
 * empty string.
 */
const routeOf = (call: Call) => call.url.pathname.replace(/^.*desktop-vibe-memory/, '')
const unknownRoute = (route: string) => new Refusal(404, 'unknown_route', `There is nothing at "${route}".`)

export const GET = withKey((call, service) => {
  const choices = choicesOf(call, service)
  const route = routeOf(call)
  if (route === '/goal') return json({ goal: choices.read('goal', null) } satisfies GoalReply)
  if (route !== '/urls') throw unknownRoute(route)
  const urls = choices.read('addresses', [])
  // Addresses saved without a project have the empty name. They are left out of the projects but
  // stay in the full list.
  const byProject = Object.entries(Object.groupBy(urls, ({ project }) => project))
  const projects = byProject
    .filter(([name]) => name)
    .map(([name, own = []]) => ({ name, urls: own.map(({ label, url }) => ({ label, url })) }))
  return json({ urls, projects } satisfies SavedUrls)
})

export const POST = withKey((call, service) => {
  const choices = choicesOf(call, service)
  const route = routeOf(call)
  if (route === '/save_url') {
    const { label, url, project = '' } = readJson(call, NewAddress)
    // Label and project together identify an address. Saving the same pair again replaces the old
    // entry and moves it to the end.
    const others = choices
      .read('addresses', [])
      .filter((each) => each.label !== label || each.project !== project)
    choices.write('addresses', [...others, { label, url, project }])
    return json({ ok: true })
  }
  if (route === '/set_goal') {
    const { objective, steps = [] } = readJson(call, NewGoal)
    // Three steps with one done are stored as done 1 and total 3. The counts are fixed at saving,
    // so steps and counts must be written together.
    const done = steps.filter((step) => step.done).length
    choices.write('goal', { objective, status: 'active', steps, done, total: steps.length })
    return json({ ok: true })
  }
  if (route !== '') throw unknownRoute(route)

  const operation = readJson(call, ChoiceOperation)
  switch (operation.op) {
    case 'get_settings':
      return json({ settings: choices.read('settings', {}) } satisfies SettingsReply)
    case 'set_settings':
      // The merge is shallow: a key in the patch replaces the whole old value, and other keys
      // stay.
      choices.write('settings', { ...choices.read('settings', {}), ...operation.patch })
      return json({ ok: true })
    case 'prefs':
      return json({ tools: choices.read('preferredTools', {}) } satisfies ToolsReply)
    case 'record': {
      // One tool is kept for each category, the latest. A missing "ok" counts as success.
      const { category, tool_key, url, ok } = operation
      // A tool that failed is not recorded as a preference.
      if (category && tool_key && ok !== false)
        choices.write('preferredTools', {
          ...choices.read('preferredTools', {}),
          [category]: { tool_key, url },
        })
      return json({ ok: true })
    }
  }
})
