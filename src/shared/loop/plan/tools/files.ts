/*
 * Tells the planner which file work it can ask for without the screen, and in which folders and
 * formats. The step's `action` picks the operation, `target` names the path or the search words,
 * `text` carries the content for `write`, and `input` holds the remaining arguments. Steps can
 * build on each other: `find` returns one path on each line, so a later step can take the first
 * one with {{out:STEP_ID:1-1}}. `gated` is true, so the action gate judges the changes.
 */
import { z } from 'zod'
import { plannerTool } from './planner-tool.ts'

/**
 * The floors differ with what can be lost. `trash` has "delete", so a step marked "read" or
 * "change" is raised to it. `write` has only "change", since a new file destroys nothing; its
 * description asks the planner to write "delete" itself when a user's file is replaced. Pairs in
 * `edits` build on each other: in "red blue", turning red into blue gives "blue blue", so a second
 * pair whose `old` is "blue" no longer meets the rule of exactly one match. Defaults such as
 * "create" and "~" stand only in the descriptions; the schema leaves a missing member undefined.
 */
export const files = plannerTool({
  description:
    "Works on files inside the user's home folder, without the screen. It never reaches hidden folders, folders that the user blocked, or ~/Library, except for the clouds' folders in it: iCloud Drive is ~/Library/Mobile Documents/com~apple~CloudDocs, and a list of ~/Library/CloudStorage names those of Dropbox, OneDrive, Google Drive and Box. It writes text formats (.txt, .md, .csv, .json, .html, .svg and the like, no programs), and a new .xlsx from CSV text with a header row and plain numbers (1200.5). It reads Word documents (.docx) and workbooks (.xlsx), but changes neither, and reads no other Office files.",
  target:
    'a path that begins with "~/"; for read, also a name; for find, words of the file name; for screenshot, optionally a folder or a .png path',
  text: 'the content, for write',
  actions: {
    read: {
      description:
        "returns the text of a file, PDF, Word document or workbook, or shows a picture: up to 10 at a time, with the next turn. The cells of a table's row are separated by |. A file's name is enough, also as its window's title: this reads the whole document when only a page of it is in sight",
    },
    list: { description: "returns a folder's entries" },
    find: {
      description:
        'searches for files by name and returns their paths, one on each line, so a later step can take {{out:STEP_ID:1-1}} as its target when only one file can match. A folder ends with "/"; with few matches its entries follow. Downloads, Pictures and other media folders need `under`',
    },
    write: {
      description:
        'writes a file and makes its missing folders. A new file goes where the user asked for one, beside the files of this ask, or into ~/Documents, when the user asked for a file ("into a spreadsheet") or the name is made of words of the ask. Replacing a file of the user loses its content: label that "delete". One that you wrote yourself, also a workbook, is replaced with the effect "change"',
      leastEffect: 'change',
    },
    edit: {
      description:
        'replaces `old`, which must occur exactly once, with `new`; `edits` holds several such pairs, applied in order. Read the file first',
      leastEffect: 'change',
    },
    mkdir: { description: 'makes a folder', leastEffect: 'change' },
    move: {
      description: 'moves the target to the path or into the folder `to`; it never overwrites',
      leastEffect: 'change',
    },
    rename: { description: 'gives the target the name `to`', leastEffect: 'change' },
    screenshot: { description: 'saves a picture of the screen or of one `window`', leastEffect: 'change' },
    trash: {
      description:
        'moves the target to the Trash, and the paths in `also` with it, so that the user is asked once',
      leastEffect: 'delete',
    },
  },
  input: z.object({
    mode: z.enum(['create', 'replace', 'append']).optional().describe('for write; the default is create'),
    old: z.string().optional(),
    new: z.string().optional(),
    edits: z.array(z.object({ old: z.string(), new: z.string() })).optional(),
    to: z.string().optional(),
    also: z.array(z.string()).optional().describe('for trash: further paths'),
    from: z
      .number()
      .optional()
      .describe('for read: the page of a PDF, or the line of another text, at which to go on'),
    window: z.string().optional().describe('for screenshot: a handle, "front" or an app name'),
    dates: z
      .boolean()
      .optional()
      .describe('for find and list: adds the date of each file, for a photo when it was taken'),
    under: z.string().optional().describe('for find: the folder to search; the default is ~'),
  }),
  gated: true,
})
