import { z } from 'zod'
import { workerTool } from './worker-tool.ts'

const path = z.string().describe('from the project root, such as "src/app.ts"')
const host = z.string().optional().describe("one of the user's other machines; `path` is then a path there")

export const listFiles = workerTool({
  description:
    'Lists the files and folders of a project folder. Start here in a project that you do not know.',
  input: z.object({
    path: path.default('.'),
    depth: z.int().min(1).max(6).optional().describe('how many levels of folders'),
    glob: z
      .string()
      .optional()
      .describe('lists only files like this, such as "*.ts" or "src/**/*.test.ts"; set `depth` too'),
    offset: z.int().min(0).optional().describe('entries to skip, for the next page'),
    limit: z.int().min(1).max(1000).optional(),
  }),
})

export const readFile = workerTool({
  description:
    'Reads a file: a short text as it is, a long one in parts under a header that says how to read on, an image as an image. Read a file before you change it.',
  input: z.object({
    path,
    offset: z.int().min(1).optional().describe('the first line, counted from 1'),
    limit: z.int().min(1).optional().describe('how many lines'),
    tail: z.int().min(1).optional().describe('only the last lines, in place of `offset`'),
    host,
  }),
})

export const search = workerTool({
  description: 'Searches the text of the project files and returns the matching lines as path:line:text.',
  input: z.object({
    pattern: z.string().describe('a regular expression, or plain text with `fixed`'),
    fixed: z.boolean().optional(),
    ignoreCase: z.boolean().optional(),
    word: z.boolean().optional().describe('only whole words'),
    path: path.optional().describe('searches only this folder or file'),
    glob: z.string().optional().describe('searches only files like this, such as "*.test.ts"'),
    type: z.string().optional().describe('a file type as ripgrep names it, such as "ts" or "py"'),
    filesOnly: z.boolean().optional().describe('returns only the paths of the files'),
    context: z.int().min(0).max(10).optional().describe('lines around each match'),
    max: z.int().min(1).max(200).optional().describe('matches for each file; 20 without it'),
    host,
  }),
})

export const writeFile = workerTool({
  description:
    'Creates or changes a file. To change one, pass `edits`: each replaces text that occurs exactly once. Pass `content` only for a new file or a complete rewrite.',
  input: z.object({
    path,
    content: z.string().optional().describe('the whole new content'),
    append: z.boolean().optional().describe('adds `content` at the end of the file'),
    edits: z
      .array(
        z.object({
          old: z.string().describe('the present text, exactly as in the file'),
          new: z.string(),
        }),
      )
      .optional(),
  }),
})

export const runCommand = workerTool({
  description:
    'Runs one program in the project folder and returns its output when it ends. It runs without a shell: no pipes, redirections, variables or "&&". For a server, or a program that asks questions, use `terminal`.',
  input: z.object({
    command: z.string().describe('the program, such as "npm"'),
    args: z.array(z.string()).default([]).describe('each argument by itself, such as ["run", "test"]'),
  }),
})
