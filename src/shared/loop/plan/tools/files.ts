import { z } from 'zod'
import { plannerTool } from './planner-tool.ts'

export const files = plannerTool({
  description:
    "Works on files inside the user's home folder, without the screen. It never reaches ~/Library or hidden folders. It writes text formats, and .xlsx from CSV text.",
  target: 'a path that begins with "~/"; for find, words of the file name',
  text: 'the content, for write',
  actions: {
    read: { description: "returns a file's text" },
    list: { description: "returns a folder's entries" },
    find: { description: 'searches for files by name' },
    write: {
      description: 'writes a file. Replacing a file of the user loses its content: label that "delete"',
      leastEffect: 'change',
    },
    edit: {
      description: 'replaces `old`, which must occur exactly once, with `new`. Read the file first',
      leastEffect: 'change',
    },
    mkdir: { description: 'makes a folder', leastEffect: 'change' },
    move: { description: 'moves the target to `to`', leastEffect: 'change' },
    rename: { description: 'gives the target the name `to`', leastEffect: 'change' },
    screenshot: { description: 'saves a picture of the screen', leastEffect: 'change' },
    trash: { description: 'moves the target to the Trash', leastEffect: 'delete' },
  },
  input: z.object({
    mode: z.enum(['create', 'replace', 'append']).optional().describe('for write; the default is create'),
    old: z.string().optional(),
    new: z.string().optional(),
    to: z.string().optional(),
  }),
  gated: true,
})
