/*
 * Describes one read-only command, given whole in `text`, with an optional folder in `input`;
 * whatever changes something is sent to `session`, whose entry is gated.
 */
import { z } from 'zod'
import { plannerTool } from './planner-tool.ts'

export const run = plannerTool({
  description:
    'Runs one read-only command without a window and returns its output: git and gh reads, files by date or size (ls -lt, du), listening ports, processes, memory, docker, name look-ups. Anything that changes something belongs in a session.',
  text: 'one command line, without redirection or chaining',
  input: z.object({ cwd: z.string().optional().describe('a folder or a project name') }),
  gated: false,
})
