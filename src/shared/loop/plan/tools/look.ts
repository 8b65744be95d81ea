/*
 * Describes reading what a window, tab or terminal shows. `text` is also the switch: empty returns
 * text, anything else asks for a picture, which comes only with the next turn.
 */
import { z } from 'zod'
import { plannerTool } from './planner-tool.ts'

export const look = plannerTool({
  description:
    "Returns the text that a window, tab or terminal shows, what the user has selected there, and a page's links. The first link is the page itself: pass that one on when the user wants to send or keep it. Skip it when the Situation's `screen_text` already holds what you need.",
  target: 'a handle, "front", or an app name',
  text: 'empty to read text. To get a picture with the next turn, what you need to see in it',
  input: z.object({
    full: z.boolean().optional().describe('read the whole page, not only the visible part'),
    find: z.string().optional().describe('a text to find on the page'),
  }),
  gated: false,
})
