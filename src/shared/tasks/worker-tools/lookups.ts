import { z } from 'zod'
import { workerTool } from './worker-tool.ts'

export const webSearch = workerTool({
  description:
    'Searches the public web and returns titles, addresses and extracts. For facts that change, and for errors and libraries that the project itself does not explain.',
  input: z.object({ query: z.string().describe("what to look up, without the user's private data") }),
})

export const agentSessions = workerTool({
  description:
    "Lists the latest sessions of the user's coding agents, Claude Code and Codex, with their project and what they were about. For what such an agent did, not for the project's own state.",
  input: z.object({
    about: z.string().optional().describe('finds the Claude Code sessions with these words, also old ones'),
    host: z
      .string()
      .optional()
      .describe(
        "one of the user's other machines, for the Codex sessions there; `read_file` reads the files that it names",
      ),
  }),
})

export const delegateResearch = workerTool({
  description:
    'Has a researcher answer a question from the public web and returns its answer. For what takes several searches and pages; for a single fact, `web_search` is quicker.',
  input: z.object({
    question: z
      .string()
      .describe("the whole question with all that the researcher must know, without the user's private data"),
    domains: z.array(z.string()).optional().describe('the only sites to use, such as "nodejs.org"'),
  }),
})

export const findTools = workerTool({
  description:
    "Finds tools of the user's connected services that are not attached to this turn, with their input schemas.",
  input: z.object({
    query: z.string().describe('what the tool should do, such as "create an issue"'),
    service: z.string().optional(),
    limit: z.int().min(1).max(10).optional(),
  }),
})

export const callTool = workerTool({
  description: 'Calls a tool that `find_tools` found.',
  input: z.object({
    name: z.string(),
    input: z.record(z.string(), z.unknown()).describe("the tool's arguments, as its schema asks"),
  }),
})
