/*
 * Checks askLinks and touchedBy on small hand-built logs. The first test puts one text per row
 * into an artifact entry and compares the addresses; the others build step, plan and end entries
 * and compare the apps, links or memories that come out.
 */
import { expect, it } from 'vitest'
import { wirePlan } from '../../../../shared/loop/plan/wire-plan.ts'
import type { StepCheck } from '../../../../shared/loop/steps.ts'
import { artifactEntry, stepEntry } from '../action-log/entries.testing.ts'
import { askLinks } from './ask-links.ts'
import { touchedBy } from './touched.ts'

it.each([
  ['https://hacker-news.firebaseio.com/v0/item/8.json?x=1', ['https://news.ycombinator.com/item?id=8']],
  ['https://hacker-news.firebaseio.com/v0/jobstories.json', ['https://news.ycombinator.com/jobs']],
  ['https://api.github.com/repos/a/B/pulls/7', ['https://github.com/a/B/pull/7']],
  ['https://raw.githubusercontent.com/a/b/main/x/y.md', ['https://github.com/a/b/blob/main/x/y.md']],
  ['http://a.com/x [image: https://a.com/p.png]', []],
  ['See https://a.com, (https://www.a.com/page).', ['https://www.a.com/page']],
  ['(see https://a.com/Mercury_(planet)).', ['https://a.com/Mercury_(planet)']],
  ['https://api.a.com/x https://b.com', ['https://b.com', 'https://api.a.com/x']],
])('finds the links in %s', (text, urls) => {
  // The comparison includes the order, so the last row also proves that the machine address moves
  // behind the human page.
  expect(askLinks([artifactEntry('a', text)]).map(({ url }) => url)).toEqual(urls)
})

it('lists what the steps that ran opened, worked in and saved', () => {
  const opened = (target: string, state: 'verified' | 'failed' = 'verified') =>
    stepEntry('a', 'open', { state }, { target })
  const saved = (id: string, sent: string) => {
    // The target of this check becomes the note's id, which is why saving m1 twice gives one
    // memory.
    const checks: StepCheck[] = [{ kind: 'memory_has', target: id, value: '', owner: 'tool', pass: true }]
    return stepEntry('a', 'memory_write', { checks }, { action: 'save', sent })
  }
  // "notes" repeats "Notes" in another case, "w1" is a handle and the address has slashes, so none
  // of them adds an app. "Chat" comes from the computer step, which takes the front app of its
  // turn's plan.
  expect(
    touchedBy([
      {
        t: 'plan',
        ask_id: 'a',
        at: 0,
        turn: 1,
        ms: 0,
        plan: wirePlan({ steps: [] }),
        front: { app: 'Chat' },
      },
      ...['Notes', 'notes', 'w1', 'https://a.com/x'].map((target) => opened(target)),
      opened('Mail', 'failed'),
      stepEntry('a', 'computer'),
      saved('m1', 'I like tea'),
      saved('m2', 'I own a boat'),
      saved('m1', 'I like tea'),
      stepEntry('a', 'memory_write', {}, { action: 'save_skill', sent: 'Answer mails in rhymes' }),
      stepEntry('a', 'memory_write', {}, { action: 'forget', sent: 'coffee' }),
    ]),
  ).toEqual({
    apps: ['Notes', 'Chat'],
    links: [{ label: 'a.com', url: 'https://a.com/x' }],
    memories: [
      { id: 'm1', text: 'I like tea' },
      { id: 'm2', text: 'I own a boat' },
      { text: 'Answer mails in rhymes' },
    ],
  })
})

it('names the app of a window that was open already', () => {
  const check: StepCheck = {
    kind: 'front_is',
    target: 'w2',
    value: '',
    owner: 'tool',
    pass: true,
    observed: 'front',
  }
  const end = {
    t: 'end',
    ask_id: 'a',
    at: 0,
    status: 'done',
    done_basis: 'verified',
    turns: 1,
    ms: 0,
  } as const
  const opened = stepEntry('a', 'open', { checks: [check] }, { target: 'w2' })
  // Neither "w2" nor "front" passes as an app name, so the front app of the end entry is used.
  expect(touchedBy([opened, { ...end, front: { app: 'Figma' } }]).apps).toEqual(['Figma'])
})
