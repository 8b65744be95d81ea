/*
 * Builds a ready-made situation for tests, with rows for windows, tabs and sessions laid over a
 * bare situation. `said` goes into the ask, and `given` is spread last, so a test can replace any
 * field. A list in `given` takes the place of the whole list here and isn't merged with it.
 */
import type { Situation } from '../../../shared/loop/situation.ts'
import { bareSituation } from './bare-situation.ts'

const windowRow = (id: string, app: string, title: string) => ({ id, app, title, on_screen: true })
const tabRow = (id: string, title: string, url: string, active = false) => ({
  id,
  app: 'Safari',
  window: 0,
  title,
  url,
  active,
})
/**
 * The folder follows from the project, so the path of "harbor" is also the start of the path of
 * "harbor-docs".
 */
const sessionRow = (id: string, project: string, age_min: number) => ({
  id,
  kind: 'shell',
  app: 'Terminal',
  state: 'idle',
  project,
  cwd: `/Users/ada/code/${project}`,
  age_min,
})

/** A busy desktop, with Safari in front. */
export const desktop = (said = '', given: Partial<Situation> = {}): Situation => ({
  ...bareSituation('abc123-ask', { said, via: 'typed' }, ['open', 'answer'], ''),
  front: { app: 'Safari', window: 'w1' },
  apps: ['Safari', 'Notes', 'Preview', 'Terminal'],
  bg_apps: ['Spotify'],
  windows: [
    windowRow('w1', 'Safari', 'Pull requests · GitHub'),
    windowRow('w2', 'Notes', 'Groceries'),
    windowRow('w3', 'Notes', 'Ideas'),
    windowRow('w4', 'Preview', 'lease.pdf (page 2 of 9)'),
  ],
  tabs: [
    tabRow('t1', 'Pull requests · GitHub', 'https://github.com/pulls', true),
    tabRow('t2', 'Issues · GitHub', 'https://www.github.com/issues/'),
    tabRow('t3', 'Roadmap - Figma', 'https://figma.com/file/abc'),
    tabRow('t4', 'Why we left Slack behind', 'https://blog.example.com/post'),
    tabRow('t5', 'cats - Search', 'https://search.example.com/find'),
  ],
  sessions: [
    sessionRow('s1', 'harbor', 5),
    sessionRow('s2', 'harbor-docs', 1),
    sessionRow('s3', 'lantern', 90),
  ],
  ...given,
})
