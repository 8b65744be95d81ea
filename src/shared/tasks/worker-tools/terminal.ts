import { z } from 'zod'
import { workerTool } from './worker-tool.ts'

export const terminal = workerTool({
  description:
    'Holds programs that keep running. "start" runs one and returns its `id`; "read" returns its status and newest output; "input" types into it; "stop" ends it; "list" shows all. Wait with `waitMs` instead of reading again and again.',
  input: z.object({
    action: z.enum(['start', 'read', 'input', 'stop', 'list']),
    command: z.string().optional().describe('for start: the program'),
    args: z.array(z.string()).optional().describe('for start: each argument by itself'),
    pty: z.boolean().optional().describe('for start: true for a program that needs a real terminal'),
    retain: z
      .boolean()
      .optional()
      .describe('for start: true only for a server that the user wants to keep after the task'),
    sessionId: z.string().optional().describe('for read, input and stop: the `id`'),
    text: z.string().optional().describe('for input: end a line with "\\n"'),
    waitMs: z.int().min(0).optional().describe('for read: how long to wait for the end, in milliseconds'),
  }),
})
