import { z } from 'zod'
import { plannerTool } from './planner-tool.ts'

export const projects = plannerTool({
  description:
    "Explains the user's projects and their git repositories. It finds a project by its name, without a window, and it knows commits that were pushed elsewhere. Before it changes anything, it asks the user itself.",
  target: "a project's name or its folder; left out, the project that the user works in",
  actions: {
    latest: { description: 'returns the latest commit, after a look at the remote' },
    state: { description: 'returns the branches, the last commits and the uncommitted files' },
  },
  input: z.object({}),
  gated: false,
})
