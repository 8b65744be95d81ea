import { z } from 'zod'
import { workerTool } from './worker-tool.ts'

const path = z.string().describe('from the project root, such as "src/app.ts"')
const host = z
  .string()
  .optional()
  .describe("one of the user's other machines, as the task names it; the path may then be absolute")

export const listFiles = workerTool({
  description:
    'Lists the files and folders of a project folder. Start here in a project that you do not know.',
  input: z.object({ path: path.default('.') }),
})

export const readFile = workerTool({
  description:
    'Reads a text file, with its line numbers. Read a file before you change it. For a long file, ask for the lines that you need.',
  input: z.object({
    path,
    from: z.int().min(1).optional().describe('the first line'),
    lines: z.int().min(1).optional().describe('how many lines'),
    host,
  }),
})

export const search = workerTool({
  description: 'Searches the text of the project files and returns the matching lines as path:line.',
  input: z.object({
    pattern: z.string().describe('a regular expression, or plain text with `literal`'),
    literal: z.boolean().optional(),
    ignoreCase: z.boolean().optional(),
    path: path.optional().describe('searches only this folder or file'),
    glob: z.string().optional().describe('searches only files like this, such as "*.test.ts"'),
    type: z.string().optional().describe('a file type as ripgrep names it, such as "ts" or "py"'),
    context: z.int().min(0).max(10).optional().describe('lines around each match'),
    host,
  }),
})

export const writeFile = workerTool({
  description:
    'Creates or changes a file. To change one, pass `edits`: each replaces text that occurs exactly once. Pass `content` only for a new file or a complete rewrite.',
  input: z.object({
    path,
    content: z.string().optional().describe('the whole new content'),
    edits: z
      .array(
        z.object({
          old: z.string().describe('the present text, exactly as in the file and without line numbers'),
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
