/*
 * Checks how a session is picked from the open ones: whether a send may go to a given handle,
 * which session a start may use, and which sessions a thread has already used. The functions are
 * called directly with literal rows, so a case is fully told by its arguments. The rows declared
 * first are shared by the tests; a case that needs a variant spreads one into a new object and
 * leaves the original as it is.
 */
import { expect, it } from 'vitest'
import type { SessionRow, ThreadEntry } from '../../../../../shared/loop/situation.ts'
import { sendTargetCheck } from './send-target.ts'
import { startMatch } from './start-match.ts'
import { sessionsTalkedAbout } from './talked-about.ts'

/**
 * The given fields are spread last, so a case can replace a default too. Without `front` a row
 * does not count as the one in front.
 */
const row = (id: string, kind: string, fields: Partial<SessionRow> = {}): SessionRow => ({
  id,
  kind,
  app: 'Terminal',
  state: 'open',
  ...fields,
})
const shop = row('s1', 'claude-code', { project: 'shop', cwd: '/Users/a/code/shop' })
/**
 * This is the only shared row with `front`, so a list without it has no session in front.
 */
const blog = row('s2', 'claude-code', { project: 'blog', cwd: '/Users/a/code/blog', front: true })
const wiki = row('s3', 'claude-code', { project: 'wiki', cwd: '/Users/a/code/wiki' })
/**
 * It has no project, so only its folder tells its name, and that name begins with the name of
 * another row.
 */
const admin = row('s5', 'claude-code', { cwd: '/Users/a/code/shop-admin' })
/**
 * It shares project and folder with `shop`, so only the kind tells the two apart.
 */
const codex = row('s4', 'codex', { project: 'shop', cwd: '/Users/a/code/shop' })

// A case holds its title, the handle to send to, the name given with it, the open rows, the words
// of the user, the handles used before with the newest first, and the result: true, or a part of
// the refusal.
it.each([
  ['an unlisted target', 's9', '', [shop], 'run the tests', [], true],
  ['the only session of its kind', 's1', 'the planner', [shop, codex], 'run the tests', [], true],
  ['the session that the user names', 's1', 'shop', [shop, blog], 'tell shop to run the tests', [], true],
  [
    'a project that the user does not name',
    's2',
    '',
    [shop, blog],
    'tell shop to run',
    [],
    'the user said s1',
  ],
  ['a name of another session', 's2', 'shop', [shop, blog], 'tell shop to run', [], '"shop" fits s1'],
  ['the one behind', 's1', 'this one', [shop, blog], 'tell this one to run', [], 'session in front (s2'],
  ['the one in front, not the one in use', 's2', '', [shop, blog], 'tell this one to run', ['s1'], true],
  ['the one in use for the one in front', 's1', '', [shop, blog], 'tell this one', ['s1'], 'in front (s2'],
  ['the one in use while none is in front', 's1', '', [shop, wiki], 'tell this one', ['s1'], true],
  ['front words without a front', 's4', 'this one', [blog, codex], 'tell this one', [], 'none of this kind'],
  ['another agent than the one in front', 's4', '', [blog, codex], 'tell this one', ['s4'], 'in front (s2'],
  ['the other of two', 's2', 'the other one', [shop, blog], 'tell the other one to run', ['s1'], true],
  [
    'the last one for the other',
    's1',
    '',
    [shop, blog],
    'tell the other one',
    ['s1'],
    '(the one last talked',
  ],
  [
    'an unclear other one',
    's2',
    '',
    [shop, blog, wiki],
    'tell the other one',
    ['s1'],
    'no other session was',
  ],
  ['the other of those used', 's2', '', [shop, blog, wiki], 'tell the other one', ['s1', 's2'], true],
  ['the session in use', 's1', '', [shop, blog], 'run the tests', ['s1', 's2'], true],
  ['another than the one in use', 's2', '', [shop, blog], 'run the tests', ['s1'], 'did not name a session'],
  ['no hint at all', 's1', '', [shop, blog, wiki], 'run the tests', [], '3 claude-code sessions are open'],
  ['another agent than the named', 's1', '', [shop, codex], 'tell codex to run', [], 'the user said s4'],
  ['Codex for Claude', 's4', '', [shop, codex], 'let Claude fix the login', [], 'the user said s1'],
  [
    'the agent that is to read the work of another',
    's1',
    '',
    [shop, codex],
    'ask Claude what Codex did',
    [],
    true,
  ],
  ['the one in use, which only "it" names', 's1', 'it', [shop, blog], 'tell it to use tabs', ['s1'], true],
  ['the only one, named by its kind', 's1', 'the agent', [shop, codex], 'tell the agent to go on', [], true],
  [
    'the other one, named by its agent',
    's2',
    'the other Claude',
    [shop, blog],
    'tell the other Claude',
    ['s1'],
    true,
  ],
  ['Codex about a file of Claude', 's4', '', [shop, codex], 'tell it to add that in CLAUDE.md', ['s4'], true],
  [
    'the named project, not the one with such a title',
    's2',
    '',
    [{ ...shop, title: 'shop — ✳ Fix the login test' }, blog],
    'let Claude fix the login test in blog',
    ['s1'],
    true,
  ],
  [
    'one of two similar names',
    's1',
    '',
    [shop, admin],
    'tell the shop agent to add admin pages',
    ['s5'],
    true,
  ],
  ['the longer of two similar names', 's5', '', [shop, admin], 'get the shop admin one to run', ['s1'], true],
  [
    'the shorter name for the longer',
    's1',
    '',
    [shop, admin],
    'tell shop-admin to run',
    [],
    'the user said s5',
  ],
  [
    'the session that is spoken to, not the one it is to copy',
    's1',
    '',
    [shop, admin],
    'tell Claude in shop to use the footer of shop-admin',
    [],
    true,
  ],
  ['each of several', 's2', '', [shop, blog], 'tell both to commit', ['s1'], true],
] as const)('checks a send to %s', (_name, id, named, rows, said, talkedAbout, expected) => {
  const check = sendTargetCheck(id, named, rows, { said, talkedAbout })
  // An accepted send gives true and a refused one its text, so an unexpected refusal shows its
  // reason in the failed comparison. Only a part of the text is compared, which leaves the rest of
  // the wording free.
  expect(check.ok || check.out).toEqual(expected === true ? true : expect.stringContaining(expected))
})

it('wants to be told which session is meant when a name fits several', () => {
  // Only the id differs from `shop`, so the name "shop" fits two rows equally well.
  const second = { ...shop, id: 's6' }
  const send = (id: string) =>
    sendTargetCheck(id, 'shop', [shop, second, blog], { said: 'tell shop to run', talkedAbout: [] })
  // Both the handle that bears the name and the one that does not get the same error, as the name
  // alone settles neither.
  expect([send('s1'), send('s2')]).toMatchObject([{ error: 'needs_name' }, { error: 'needs_name' }])
})

// With the home folder `/Users/a`, `~/code/blog` becomes `/Users/a/code/blog` and meets s2. A
// query without a kind looks among shells and claude-code sessions. In the last case the codex row
// has the right folder but is filtered out by its kind first, so the result is none.
it.each([
  [{ cwd: '~/code/blog' }, [shop, blog], { kind: 'one', id: 's2' }],
  [
    { cwd: '~/code/shop', kind: 'shell' },
    [
      { ...shop, kind: 'shell' },
      { ...shop, id: 's5', kind: 'shell' },
    ],
    { kind: 'ambiguous', ids: ['s1', 's5'] },
  ],
  [{ id: 's7' }, [shop], { kind: 'none' }],
  [{ name: 'blog' }, [shop, blog], { kind: 'one', id: 's2' }],
  [{ cwd: '~/code/shop', kind: 'claude-code' }, [codex], { kind: 'none' }],
])('a start with %j may use %j', (query, rows, expected) => {
  // The match is partial, so the `score` that comes with a single session is not compared.
  expect(startMatch(query, rows, '/Users/a')).toMatchObject(expected)
})

it('lists the sessions that were used since the launch, newest first', () => {
  // The time also serves as the id of the entry. Only s4 gets a failed state, which does not count
  // as use.
  const entry = (at: string, ...targets: string[]): ThreadEntry => ({
    ask_id: at,
    at,
    said: '',
    status: 'done',
    outputs: [],
    steps: targets.map((target) => ({
      tool: 'session',
      target,
      state: target === 's4' ? 'failed' : 'verified',
    })),
  })
  // Entries and their steps stand here from old to new, and the function has to reverse both.
  const thread = [
    entry('2026-01-01T00:00:00Z', 's9'),
    entry('2026-01-02T00:00:00Z', 's1', 's2'),
    entry('2026-01-03T00:00:00Z', 's4', 's1', '/Users/a/code/wiki', '~/code/shop'),
  ]
  // The shop has two agents, so a start there names neither.
  const rows = [shop, codex, wiki, row('s8', 'shell', { cwd: '/Users/a/code/wiki' })]
  // The first entry is older than the given time and drops out. The third, read backwards, gives
  // nothing for the shop folder, s3 for the wiki folder because an agent goes before the shell s8,
  // then s1, and nothing for the failed s4. The second adds s2, and its s1 is a duplicate that
  // keeps its earlier place.
  expect(sessionsTalkedAbout(thread, Date.parse('2026-01-01T12:00:00Z'), rows, '/Users/a')).toEqual([
    's3',
    's1',
    's2',
  ])
})
