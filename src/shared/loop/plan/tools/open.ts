/*
 * Describes how a plan brings something to the front, opens it, or closes it. There are no
 * `actions`: `target` says what is meant, and the optional members of `input` change what happens
 * to it.
 */
import { z } from 'zod'
import { SETTINGS_PANES } from '../../../desktop/settings-panes.ts'
import { plannerTool } from './planner-tool.ts'

/**
 * `close` turns the step round: the target "Notes" alone opens the app, and with `close` set to
 * "quit" it ends it. `search` makes the target words instead of a place. The pane names are joined
 * into the text when the module loads, so the prompt follows `SETTINGS_PANES`.
 */
export const open = plannerTool({
  description:
    'Brings a window, tab, session or app to the front, or opens an app, address, file or folder. Closes a window or quits an app, too. It reuses what is already open and checks by itself that the target came to the front. Prefer an address that lands on the wanted page, such as a search address with its query, to clicking a way there.',
  target: `a handle from the Situation when the thing is open; otherwise an app name, a full URL, a path, a project's name with its editor in "app", a world id, or "settings:" and a pane of the system's settings (${SETTINGS_PANES.join(', ')})`,
  input: z.object({
    new: z.boolean().optional().describe('a new tab or window although one is open'),
    app: z.string().optional().describe('the app or browser to open the target in, when the user named one'),
    tile: z
      .enum(['left', 'right', 'top', 'bottom', 'full'])
      .optional()
      .describe('where to place the window, when asked'),
    search: z
      .enum(['web', 'shopping'])
      .optional()
      .describe('the target is words to search for, in the search engine of the user’s browser'),
    close: z
      .enum(['window', 'quit'])
      .optional()
      .describe(
        'closes the front window of the target instead, or quits the app. One step for each app. The tool itself asks the user about unsaved changes',
      ),
    follow: z.boolean().optional().describe('load the address in the front tab instead of a new one'),
  }),
  gated: false,
})
