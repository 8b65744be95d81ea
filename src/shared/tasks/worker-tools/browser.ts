import { z } from 'zod'
import { workerTool } from './worker-tool.ts'

export const browser = workerTool({
  description:
    'Reads and uses web pages. "open" shows an address in a page of its own and returns its `pageId`; "inspect" returns what the page says and its controls; "click", "type" and "key" use them; "scroll", "screenshot", "list" and "close" do what they say. Inspect a page after each step that changes it. Answer a dialog of the page with "dialog". A results page of a search engine also returns its results. To only look something up, `web_search` is quicker.',
  input: z.object({
    action: z.enum([
      'open',
      'inspect',
      'click',
      'type',
      'key',
      'scroll',
      'screenshot',
      'upload',
      'dialog',
      'list',
      'close',
    ]),
    url: z
      .string()
      .optional()
      .describe('for open: an https address, or file:// for a page in your own folder'),
    pageId: z.string().optional().describe('which page; for open, the one to reuse'),
    ref: z.string().optional().describe('the control, by its `ref` in the latest inspect, such as "e12"'),
    row: z.int().optional().describe('the control, by its `row` when the latest inspect lists rows'),
    selector: z.string().optional().describe('the control, by a CSS selector that matches only it'),
    text: z.string().optional().describe('for type: the whole new text; for dialog: the answer to a prompt'),
    key: z.string().optional().describe('for key: such as "Enter" or "Control+A"'),
    x: z.number().optional().describe('for click, in place of a control: a point of the screenshot'),
    y: z.number().optional().describe('the same; for scroll: pixels down'),
    path: z.string().optional().describe('for upload: a file of your folder'),
    accept: z.boolean().optional().describe('for dialog: true for OK; leave it out to read the dialog'),
  }),
})
