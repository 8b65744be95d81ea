/*
 * Describes a call to one tool of a connected service, named exactly in `target`.
 */
import { z } from 'zod'
import { plannerTool } from './planner-tool.ts'

/**
 * The arguments differ from tool to tool, so `input` is an open record that accepts any names and
 * values.
 */
export const service = plannerTool({
  description:
    'Calls a tool of a service in the Situation\'s `services`. It is faster and more exact than the screen, so prefer it. `hot` names the tools that fit the ask and `inputs` gives their arguments. "web_search" with {"query": "…"} searches the public web, when it is listed. A write is read back automatically. The tools of a connected service whose `write` is false only read, until the user turns its changes on in Connections.',
  target: "the tool's name, exactly as listed",
  input: z.record(z.string(), z.unknown()).describe("the tool's arguments"),
  gated: true,
})
