/*
 * Runs made-up history rows through the model and the renderer and compares the exact text, then
 * checks the path rules, the fair cut and the order of dropping on their own. The clock is fixed
 * and the rows were last visited at that moment, so age plays no part and rank follows from the
 * visits.
 */
import { expect, it } from 'vitest'
import { fairCut, pathOf } from './classify.ts'
import { buildHabits, type HabitSite } from './model.ts'
import { renderHabits } from './render.ts'

const NOW = new Date(2026, 2, 6, 12).getTime()
const row = (url: string, visits: number, title = '') => ({ url, visits, title, last: NOW })
/**
 * Twelve visits are just enough for a judgement, and 4 March 2026 is a Wednesday, so the hour
 * alone decides between "workdays" and "evenings & weekends".
 */
const visitsAt = (url: string, hour: number) =>
  Array(12).fill({ url, at: new Date(2026, 2, 4, hour).getTime() })

it("describes the user's accounts, team and sites, without private or rare ones", async () => {
  const rows = [
    row('https://mail.google.com/mail/u/1/#inbox', 90, 'Inbox (3) - support@acme.com - Acme Mail'),
    row(
      'https://mail.google.com/mail/u/0/#inbox/1',
      80,
      'Re: x - bob@other.com - hi - ada@gmail.com - Gmail',
    ),
    row('https://github.com/acme/shop', 70),
    row('https://www.chess.com/', 60),
    row('https://www.chess.com/reset/8f3kq92m', 61),
    row('https://www.google.com/search?q=x', 50),
    row('https://secure.chase.com/', 40),
    row('https://rare.com/', 2),
  ]
  // The paths here needn't match those of the rows, because visits are joined to sites by host.
  const visits = [...visitsAt('https://github.com/acme', 10), ...visitsAt('https://www.chess.com/', 21)]
  expect(renderHabits(await buildHabits(rows, visits, NOW, 'Ada@acme.com')).split('\n')).toEqual([
    "HABITS (this Mac's browser history, last 60 days; how the user works, not what is open now):",
    'orgs: acme work (ada@acme.com, support@acme.com)',
    'google accounts (/u/N in Google URLs): u/0 ada@gmail.com personal · u/1 support@acme.com work (support inbox)',
    'team sites: GitHub github.com/acme/shop (workdays)',
    'work: mail Gmail mail.google.com/mail/u/1 [u/1]',
    'personal: other Chess chess.com (evenings & weekends) · mail Gmail mail.google.com/mail/u/0 [u/0]',
  ])
})

it.each([
  ['/a/b/c/12345/e', { path: '/a/b/c/12345', shape: '/a/b/c/:id' }],
  ['/%E0%A4', { path: '/%E0%A4', shape: '/%E0%A4' }],
  ['/docs/404', null],
  ['/people/ada%40acme.com', null],
  ['/oauth/start', null],
])('reads the path %s as %j', (path, result) => {
  // The fifth segment is cut off, and the number becomes ":id" in the shape but stays in the path.
  // A broken escape is kept as it was written.
  expect(pathOf(new URL(`https://a.com${path}`))).toEqual(result)
})

const site = (name: string, mode: HabitSite['mode'], category: string) => ({
  name,
  mode,
  category,
  host: 'h',
  pages: [],
})

it('keeps the best sites of a bucket that ranks low', () => {
  // The first ten are work and the last three school. Two places are reserved for each, a, b, k
  // and l, and the other six go to c through h, so i, j and m are left out.
  const ranked = [...'abcdefghijklm'].map((name, at) => site(name, at < 10 ? 'work' : 'school', 'code'))
  expect(
    fairCut(ranked, 10)
      .map(({ name }) => name)
      .join(''),
  ).toBe('abcdefghkl')
})

it('drops low-value sites first, then from the largest category of the most crowded bucket', () => {
  const sites = [
    site('Tube', 'personal', 'video'),
    ...['A', 'B', 'C'].map((name) => site(name, 'work', 'code')),
    site('Wiki', 'work', 'docs'),
    site('Class', 'school', 'classes'),
  ]
  const model = { days: 60, orgs: [], accounts: [], sites }
  // A limit one byte below the present size forces at least one drop.
  const shorter = (text: string) => renderHabits(model, Buffer.byteLength(text) - 1)
  const once = shorter(renderHabits(model))
  expect(once).toMatch(/:\nwork: code A h, B h, C h · docs Wiki h\nschool: classes Class h$/)
  // Work has four sites for a share of 0.35, about 11.4, against 5 for school's single site. Code
  // is the largest category in work, so its last site, C, goes.
  expect(shorter(once)).toMatch(/:\nwork: code A h, B h · docs Wiki h\nschool: classes Class h$/)
})
