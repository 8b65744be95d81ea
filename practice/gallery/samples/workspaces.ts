/*
 * Builds the gallery samples of the workspaces page, from an empty list to 200 entries.
 * `workspacesOf` answers the calls of the page from a count, and the clicks then open an entry or
 * its editor.
 */
import { IPC_DOMAIN } from '../../../src/shared/ipc/ipc.ts'
import type { SavedWorkspace } from '../../../src/shared/workspaces/workspaces.ts'
import { openPage } from './open-page.ts'
import type { Sample } from './sample.ts'

const { background, workspaces } = IPC_DOMAIN

const app = (name: string, role: 'app' | 'browser' | 'terminal' = 'app') => ({
  name,
  bundle: '',
  role,
  windows: [],
})

/**
 * Starts with empty lists, so a workspace contains just what `parts` gives it.
 */
const saved = (id: string, name: string, parts: Partial<SavedWorkspace>): SavedWorkspace => ({
  id,
  name,
  createdAt: 1,
  updatedAt: 1,
  apps: [],
  tabs: [],
  terminals: [],
  geometryCaptured: true,
  displays: [],
  ...parts,
})

const SHOP: Partial<SavedWorkspace> = {
  apps: [app('Google Chrome', 'browser'), app('Visual Studio Code'), app('Terminal', 'terminal')],
  tabs: [
    { browser: 'Google Chrome', url: 'https://github.com/ada/shop/pulls' },
    { browser: 'Google Chrome', url: 'https://larkspur-goods.com/' },
  ],
  terminals: [{ app: 'Terminal', cwd: '/Users/ada/Projects/shop', command: 'npm' }],
}
/**
 * Nine apps without tabs or terminals, against the three of `SHOP`. Splitting at spaces only works
 * for names of one word.
 */
const MANY_APPS = 'Mail Notes Calendar Slack Figma Music Safari Photos Maps'
  .split(' ')
  .map((name) => app(name))

const workspacesOf = (count: number, clicks?: string[]): Sample =>
  openPage(
    'workspaces',
    (main) => {
      // Even positions are shops and odd ones mornings: `Shop 1`, `Morning 1`, `Shop 3`, `Morning
      // 3`. A single workspace is therefore a shop, with tabs and a terminal.
      main.answer(workspaces, 'jarn:workspaces:list', () =>
        Array.from({ length: count }, (_, at) =>
          at % 2
            ? saved(`w${at}`, `Morning ${at}`, { apps: MANY_APPS })
            : saved(`w${at}`, `Shop ${at + 1}`, SHOP),
        ),
      )
      // The same three apps whatever is open or saved, for the sample that clicks on saving.
      main.answer(workspaces, 'jarn:workspaces:preview', () => ['Notes', 'Mail', 'Google Chrome'])
      // The empty sample has no projects either, so nothing on the page comes from this call.
      main.answer(background, 'jarn:backgroundProjects:list', () =>
        count === 0 ? [] : [{ projectPath: '/Users/ada/Projects/garden', projectName: 'garden' }],
      )
    },
    clicks,
  )

/**
 * Comes first in both samples that use it, because their second click is on something inside or
 * after the opened entry.
 */
const OPEN_FIRST = 'li[data-open] [aria-expanded]'

export const WORKSPACES: Record<string, Sample> = {
  'page workspaces empty': workspacesOf(0),
  'page workspaces one': workspacesOf(1, [OPEN_FIRST, '[aria-label^="Save what is open"]']),
  'page workspaces editor': workspacesOf(1, [
    OPEN_FIRST,
    'li[data-open=true] button:not([aria-expanded]):not([aria-label])',
  ]),
  'page workspaces full': workspacesOf(200),
}
