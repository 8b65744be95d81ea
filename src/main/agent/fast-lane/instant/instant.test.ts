/*
 * Pins down which spoken asks are handled without a model, and which must come back as null.
 * Tables of phrases run through `instantPick` against one shared world, one list of installed apps
 * and a desktop fixture built for each phrase. Further tables call the name scorer and the media
 * parsers directly. The refusals matter as much as the picks, because a wrong instant action is
 * worse than leaving the ask to a model.
 */
import { expect, it } from 'vitest'
import { desktop } from '../../situation/desktop.testing.ts'
import { parseNowPlaying, parseSpotifyPlay } from './media-asks.ts'
import { mediaPickBlockedByContext } from './media-context.ts'
import { nameScore } from './name-score.ts'
import { instantPick } from './pick.ts'
import { askWords } from './words.ts'
import { instantWorldOf } from './world.ts'

/**
 * The aliases are one string split by the `\x1f` separator, which is how "the handbook" reaches
 * the wiki link. The second argument is the editor expected as `app` when a repo is opened.
 */
const world = instantWorldOf(
  [
    { kind: 'repo', attrs: { name: 'beacon', path: '/code/beacon' } },
    {
      kind: 'link',
      attrs: { name: 'Team wiki', aliases: 'handbook\x1fthe docs', url: 'https://wiki.acme.co.uk/home' },
    },
    { kind: 'link', attrs: { name: 'Payroll', url: 'https://pay.test/', signed_out: true } },
    { kind: 'workspace', attrs: { name: 'Ops', service: 'slack', url: 'https://ops.slack.com/' } },
  ],
  'Zed',
)
/**
 * Several names are here to collide: two Microsoft apps share a word, and "App Store", "Numbers"
 * and "Ticket Viewer" resemble ordinary nouns.
 */
const installed = [
  'Figma.app',
  'Firefox',
  'Visual Studio Code',
  'App Store',
  'Microsoft Word',
  'Microsoft Excel',
  'Brave Browser',
  'Bluetooth File Exchange',
  'Ticket Viewer',
  'Numbers',
  'Jarn',
]

it.each([
  ['Hey Jarn, could you open Notes please?', { target: 'Notes' }],
  ['launch the app store', { target: 'App Store' }],
  ['open vs code', { target: 'Visual Studio Code' }],
  ['open figma', { target: 'Figma' }],
  ['open numbers', { target: 'Numbers' }],
  ['open word', { target: 'Microsoft Word' }],
  ['switch to the figma tab', { target: 't3' }],
  ['go to github', { target: 't1' }],
  ['open you tube in firefox', { target: 'https://www.youtube.com', app: 'Firefox' }],
  ['open google', { target: 'https://www.google.com' }],
  ['open the handbook', { target: 'https://wiki.acme.co.uk/home' }],
  ['open beacon', { target: '/code/beacon', app: 'Zed' }],
  ['switch to the lantern terminal', { target: 's3' }],
  ['open a new Safari window', { target: 'Safari', new: true }],
  ['open my downloads folder', { target: '~/Downloads', new: true }],
  ['Please open https://a.test/x?y=1.', { target: 'https://a.test/x?y=1' }],
  ['put Notes on the left', { target: 'w2', tile: 'left' }],
  ['maximize this window', { target: 'w1', tile: 'full' }],
])('takes %j at once', (said, act) => {
  // `toEqual` ignores properties that are undefined, so an act carrying `app: undefined` still
  // equals an expected act without `app`.
  expect(instantPick(said, { sit: desktop(said), installed, world })?.act).toEqual({ kind: 'open', ...act })
})

it.each([
  ['open a new terminal', {}],
  ['can you open a terminal in the beacon repo?', { cwd: '/code/beacon' }],
  ['start a new terminal tab in my downloads folder', { cwd: '~/Downloads' }],
])('starts a shell for %j', (said, place) => {
  expect(instantPick(said, { sit: desktop(said), installed, world })?.act).toEqual({
    kind: 'terminal',
    ...place,
  })
})

// Each phrase is close to one that works. "Microsoft" scores 0.9 for both Word and Excel, so there
// is no lead. "Pull up the numbers" has an article where "open numbers" has none. "A new note"
// asks to create something, and "notes.txt" is stopped by the dot between letters.
it.each([
  'open a new terminal in the folder with the logs',
  'open Notes and write a list',
  "don't open Notes",
  'how do I open Notes',
  'open it',
  'open microsoft',
  'open the app',
  'open the file',
  'open the ticket',
  'pull up the numbers',
  'open the document',
  'open the pull request',
  'open bluetooth',
  'go back to my browser',
  'open google in the browser',
  'open a new note',
  'open notes in Firefox',
  'open slack',
  'open payroll',
  'open ops',
  'open jarn',
  'open notes.txt',
  'move this to the left',
  'move groceries to the top',
  'open https://a.test and sum it up',
])('leaves %j to a model', (said) => {
  expect(instantPick(said, { sit: desktop(said), installed, world })).toBeNull()
})

// These titles do match: "first" against "First National Bank" scores 0.8 + 0.2 × 1/3, about
// 0.867, which passes the floor. They are refused because every word is a place, a mode, a kind or
// a number.
it.each([
  ['go to the first tab', 'First National Bank'],
  ['go to the home page', 'Home / News'],
  ['go to page 2', 'Page 2 of the results'],
  ['switch to dark mode', 'Dark mode - Wikipedia'],
])('does not take %j for the tab titled %j', (said, title) => {
  const tabs = [{ ...desktop().tabs[0]!, title, url: 'https://a.test/b' }]
  expect(instantPick(said, { sit: desktop(said, { tabs }), installed, world })).toBeNull()
})

it.each([
  ['open a new budget tab', { target: 't1', new: true }],
  ['open the budget tab in Firefox', { target: 't1', app: 'Firefox' }],
])('for %j names the tab, because its address is masked', (said, act) => {
  // The masked address cannot be opened again, so the act has to carry the tab's id.
  const tabs = [{ ...desktop().tabs[0]!, title: 'Budget', url: 'docs.test/d/[redacted]' }]
  expect(instantPick(said, { sit: desktop(said, { tabs }), installed, world })?.act).toMatchObject(act)
})

it('scores part of a name lower, and a word that matches nothing as 0', () => {
  const scores = ['visual studio code', 'code', 'studio max'].map((said) =>
    nameScore(askWords(said), 'Visual Studio Code'),
  )
  // The middle value is 0.8 + 0.2 × 1/3, since "code" uses one of three name words. "Max" matches
  // nothing, which zeroes the whole score even though "studio" matches.
  expect(scores).toEqual([1, expect.closeTo(0.867), 0])
})

// An empty list means the ask is about what is playing but names no player, while undefined means
// it is not such an ask. "The big screen" puts three words after "on", too many for a player, so
// the whole phrase fails to match.
it.each([
  ["what's playing right now please", []],
  ['tell me who sings this on Apple Music', ['music']],
  ["what's currently playing on my spotify", ['spotify']],
  ["what's playing on the big screen", undefined],
  ['who made this song', []],
  ['who made this', undefined],
])('reads the player of %j as %j', (said, player) => {
  expect(parseNowPlaying(askWords(said))?.words).toEqual(player)
})

// The undefined rows fail for different reasons: "my" is personal, "music" and "the next album"
// are wholly generic, "quietly" and "on repeat" describe manner, and a final "please" keeps the
// pattern from ending at "spotify".
it.each([
  ['put on some jazz on spotify', 'jazz'],
  ['spotify play kind of blue now', 'kind of blue'],
  ['play my liked songs on spotify', undefined],
  ['play some music on spotify', undefined],
  ['play spotify quietly', undefined],
  ['play spotify in the background', undefined],
  ['play queen on repeat on spotify', undefined],
  ['play the next album on spotify', undefined],
  ['play jazz on spotify please', undefined],
])('reads the Spotify query of %j as %j', (said, query) => {
  expect(parseSpotifyPlay(askWords(said))?.query).toBe(query)
})

const video = { front: { app: 'Safari', url: 'm.youtube.com/watch' } }
const after = (said: string, status: string) => ({
  thread: [{ ask_id: 'a', at: '', said, status, steps: [], outputs: [] }],
})

// Rows come in pairs that differ in one condition. Keynote blocks "play" but not "pause", and a
// news site blocks it on its games path but not on its world section. A failed ask blocks "play"
// unless that ask named the player itself.
it.each([
  ['pause', video, 'media_ambiguous'],
  ['pause spotify', video, null],
  ['play', { front: { app: 'VLC' } }, 'media_ambiguous'],
  ['play the music', { front: { app: 'VLC' } }, null],
  ['play', { front: { app: 'Keynote' } }, 'media_ambiguous'],
  ['pause', { front: { app: 'Keynote' } }, null],
  ['play', { front: { app: 'Safari', url: 'www.nytimes.com/games/wordle' } }, 'media_ambiguous'],
  ['play', { front: { app: 'Safari', url: 'www.nytimes.com/world' } }, null],
  ['play', after('find the trailer', 'done'), 'thread_followup'],
  ['play', after('book a table', 'failed'), 'thread_followup'],
  ['play', after('pause spotify', 'failed'), null],
])('judges %j in the context %j as %s', (said, context, reason) => {
  expect(mediaPickBlockedByContext(said, desktop(said, context), 'Spotify', said.split(' ')[0]!)).toBe(reason)
})
