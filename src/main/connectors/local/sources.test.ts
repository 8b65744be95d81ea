/*
 * Tests the local sources through `createLocalSources`, with canned helper replies keyed by the
 * name of the op, and settings kept in a temporary folder. `setUp` puts `withSpotify` between the
 * sources and the mocked helper, so a test can check whether a call reached the helper, the player
 * or neither. The cases follow a source from being turned on to the tool calls of its session and
 * the texts of its failures.
 */
import { mkdirSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it, vi } from 'vitest'
import { tempFolder } from '../../../../tests/temp-folder.testing.ts'
import type { SpotifyPlayer } from '../../desktop/media/spotify/player.ts'
import { createKeyValueStores } from '../../storage/key-value-store.ts'
import { helperErrorText } from './error-text.ts'
import type { LocalHelper, LocalReply } from './helper.ts'
import { createLocalSources } from './sources.ts'
import { withSpotify } from './with-spotify.ts'

function setUp(replies: Record<string, LocalReply> = {}, picked: string | null = null) {
  // An op without a canned reply succeeds with no fields, so a test lists only the replies that it
  // depends on.
  const helper = vi.fn<LocalHelper>(async (op) => replies[op] ?? { ok: true })
  const openSettings = vi.fn(async () => true)
  const watched: string[] = []
  const play = vi.fn<SpotifyPlayer>()
  const sources = createLocalSources({
    helper: withSpotify(helper, play),
    openSettings,
    values: createKeyValueStores(tempFolder()).open('settings'),
    // The default null stands for a user who cancels the choice.
    pickFolder: async () => picked,
    // Denied in every test; the last one needs this to see the settings page open.
    fullDiskAccess: async () => 'denied',
    // Records the name and hands the request back unchanged, so `watched` shows whether a prompt
    // was expected.
    watchPrompt(name, request) {
      watched.push(name)
      return request
    },
    findFiles: vi.fn(),
  })
  return { sources, helper, watched, openSettings, play }
}

// `tool` is no part of the reply and is split off before the call. Where an `access_off` has no
// detail, the tool names the source: `messages_send` gives Messages. A detail of 200 characters is
// cut to 160.
it.each<[LocalReply & { tool?: string }, string]>([
  [
    { ok: false, error: 'calendar_off' },
    'Calendar access is off. You can turn it on in System Settings, Privacy, Calendars.',
  ],
  [
    { ok: false, error: 'access_off', detail: 'notes_unconfirmed' },
    'Jarn could not confirm it may control Notes. Turn the source off and on again in Connections.',
  ],
  [
    { ok: false, error: 'access_off', tool: 'messages_send' },
    'Messages access is off. You can turn it on in System Settings, Privacy and Security, Automation, under Jarn.',
  ],
  [{ ok: false, error: 'not_found', detail: 'x'.repeat(200) }, `Not found: ${'x'.repeat(160)}.`],
  [
    { ok: false, error: 'access_off', detail: 'mail', tool: 'mail_search' },
    'Mail access is off. You can turn it on in System Settings, Privacy and Security, Automation, under Jarn.',
  ],
  [
    { ok: false, error: 'failed', detail: 'not_installed', tool: 'spotify_play' },
    'Spotify is not installed on this Mac.',
  ],
  [{ ok: false, error: 'failed', detail: 'timed out' }, 'The Mac could not do that: timed out.'],
])('says what %o means', ({ tool, ...reply }, text) => {
  expect(helperErrorText(reply as LocalReply & { ok: false }, tool)).toBe(text)
})

it('turns a source on once macOS has granted one of its parts', async () => {
  // Both parts are undecided, so the request is watched as a prompt. Reminders alone are granted
  // then, and one granted part is enough.
  const access = { ok: true, calendar: 'not-determined', reminders: 'not-determined' } as const
  const { sources, helper, watched } = setUp({
    access,
    request: { ok: true, calendar: 'denied', reminders: 'granted' },
  })
  await sources.enable('calendar')
  expect(watched).toEqual(['Calendar and Reminders'])
  expect(helper).toHaveBeenLastCalledWith('request', { source: 'calendar' })
})

it.each([
  [{ opensSettings: true }, 1],
  [{}, 0],
])(
  'names what is off when macOS grants nothing, and with %o opens %i pages of System Settings',
  async (options, pages) => {
    // "denied" is already a decision, so no prompt is watched, and the page of System Settings
    // opens only if the caller asked for it.
    const notes = { ok: true, notes: 'denied' } as const
    const { sources, watched, openSettings } = setUp({ access: notes, request: notes })
    // The pattern allows exactly one sentence after the first, so the error names a single part
    // and a single way to change it.
    await expect(sources.enable('notes', options)).rejects.toThrow(/^Notes access is off\. [^.]*\.$/)
    expect(watched).toEqual([])
    expect(openSettings.mock.calls).toEqual(
      Array.from({ length: pages }, () => [expect.stringContaining('Privacy_Automation')]),
    )
    await expect(sources.enable('pigeons')).rejects.toThrow('Unknown local source: pigeons')
  },
)

it('turns on music without Spotify, and maps without asking for anything', async () => {
  // Music has two parts, and the missing Spotify does not matter because the other is granted.
  const access = { ok: true, music: 'granted', spotify: 'not_installed' } as const
  const { sources, helper } = setUp({ access, request: access })
  await sources.enable('music')
  // Forgets the calls that music made but keeps the canned replies, so the check below counts
  // those for maps alone.
  helper.mockClear()
  await sources.enable('maps')
  expect(helper).not.toHaveBeenCalled()
})

it.each<[Awaited<ReturnType<SpotifyPlayer>>, string]>([
  [{ ok: true, verified: true, track: 'So What' }, 'So What'],
  [{ ok: false, verified: false, error: 'not_playing', track: 'So What' }, 'Spotify did not start it.'],
  [{ ok: false, verified: false, error: 'http_501' }, 'Only links play on Spotify here.'],
  [{ ok: false, verified: false, error: 'signed_out' }, 'Sign in to Jarn to search and play on Spotify.'],
])('after Spotify answered %o, says "%s"', async (answer, text) => {
  const { sources, play } = setUp()
  play.mockResolvedValueOnce(answer)
  const result = await sources.session('music').callTool('spotify_play', { query: 'Kind of Blue' })
  // The content is searched as JSON text, so it doesn't matter which block holds the words.
  expect(JSON.stringify(result.content)).toContain(text)
  // A success may leave `isError` out, which counts as false here.
  expect(result.isError ?? false).toBe(!answer.verified)
})

it('plays nothing on Spotify where it isn’t installed', async () => {
  // The helper's reply about access is what tells that Spotify is missing, and the player must not
  // be called after it.
  const { sources, play } = setUp({ access: { ok: true, spotify: 'not_installed' } })
  const result = await sources.session('music').callTool('spotify_play', { query: 'Kind of Blue' })
  expect(JSON.stringify(result.content)).toContain('Spotify is not installed on this Mac.')
  expect(play).not.toHaveBeenCalled()
})

it('turns on messages for reading them alone, without the control of the app', async () => {
  // Control of the app is denied, but full disk access is also a part of messages and suffices to
  // turn them on.
  const access = { ok: true, messages: 'denied', full_disk_access: 'granted' } as const
  const { sources } = setUp({ access, request: access })
  await expect(sources.enable('messages')).resolves.toBeUndefined()
})

it('keeps the paths of a model inside the vault that the user chose', async () => {
  const folder = tempFolder()
  const vault = join(folder, 'Vault')
  mkdirSync(vault)
  // The link sits in the vault but leads to the folder around it, so "out/secret.md" looks like an
  // inner path and is not.
  symlinkSync(folder, join(vault, 'out'))
  // With no known vaults, `enable` falls back to the folder picker, which returns `vault`.
  const { sources, helper } = setUp({ obsidian_vaults: { ok: true, vaults: [] } }, vault)
  await sources.enable('obsidian')
  const session = sources.session('obsidian')
  // Names the root of the disk as the vault, as a model might; the helper must get the chosen
  // vault instead.
  const read = (path: string) => session.callTool('obsidian_read', { path, vault_root: '/' })
  await read('Daily/today.md')
  expect(helper).toHaveBeenLastCalledWith(
    'obsidian_read',
    { path: 'Daily/today.md', vault_root: vault },
    undefined,
  )
  helper.mockClear()
  // Three ways out: a step to the parent, an absolute path and a link. Each must fail before the
  // helper is called.
  for (const path of ['../secret.md', '/etc/passwd', 'out/secret.md'])
    expect(await read(path)).toMatchObject({ isError: true })
  expect(helper).not.toHaveBeenCalled()
})

it.each([
  ['notes_create', 'it may have been made'],
  ['notes_search', 'The Mac could not do that: timed out.'],
])('says of %s, which got no answer in time, that %s', async (tool, text) => {
  // Both tools get the same timeout. For the one that writes, the change may still have happened,
  // so its text must not claim a plain failure.
  const { sources } = setUp({ [tool]: { ok: false, error: 'failed', detail: 'timed out' } })
  // The input has the fields of both tools, so one call serves both rows.
  const result = await sources.session('notes').callTool(tool, { title: 'a', body: 'b', query: 'c' })
  expect([result.isError, JSON.stringify(result.content)]).toEqual([true, expect.stringContaining(text)])
})

it('reads messages only while the user lets it, and opens the pane of the access that it needs too', async () => {
  const { sources, helper, openSettings } = setUp({ messages_recent: { ok: true, messages: [] } })
  const session = sources.session('messages')
  const refused = await session.callTool('messages_recent', {})
  expect(refused.isError).toBe(true)
  // The text of the failure is all that `missingAccess` gets, so it must be enough to tell the
  // source.
  expect(await sources.missingAccess(JSON.stringify(refused.content))).toMatchObject({
    access: { source: 'messages_read', button: 'Allow' },
  })
  // Neither the refused call nor the lookup of the missing access went to the helper.
  expect(helper).not.toHaveBeenCalled()
  expect(await sources.setMessagesRead(true)).toEqual({ on: true, fullDiskAccess: 'denied' })
  expect(openSettings).toHaveBeenCalledWith(expect.stringContaining('Privacy_AllFiles'))
  // The session was opened before the user allowed reading and works without being reopened, since
  // the choice is looked up at each call.
  expect((await session.callTool('messages_recent', {})).isError).toBeUndefined()
  expect((await sources.setMessagesRead(false)).on).toBe(false)
})
