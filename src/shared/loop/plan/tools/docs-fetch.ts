/*
 * Offers the planner a fetch of public pages by address; `target` carries everything it needs, so
 * `input` is an empty object.
 */
import { z } from 'zod'
import { plannerTool } from './planner-tool.ts'

export const docsFetch = plannerTool({
  description:
    'Returns the text and links of a public web page, raw file or JSON API without opening a browser. It leaves out what scripts add, such as the products of many shops. It is not signed in anywhere. Never put private data into the address.',
  target: 'a full https address',
  input: z.object({}),
  gated: false,
})
