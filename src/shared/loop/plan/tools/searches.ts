/*
 * Describes five look-ups, each over a different store: earlier asks, past screens, saved facts,
 * known accounts and links, and tools of connected services. Each takes its words in `target`, and
 * what two of them return feeds other tools.
 */
import { z } from 'zod'
import { plannerTool } from './planner-tool.ts'

/**
 * `target` has three uses: search words, nothing at all, or an id that returns a shortened text
 * whole.
 */
export const historySearch = plannerTool({
  description:
    "Finds the user's earlier asks to Jarn, with what was done, read and written for them, the results of background tasks, and past sessions of their coding agents.",
  target:
    'search words; may be empty when a time window is given. Without either, it returns how the last asks went, step by step and why, for a user who asks about that. The id of an ask or output in the thread returns its whole text, for one that ends in "…"',
  input: z.object({
    since: z.string().optional().describe('an ISO time with offset'),
    until: z.string().optional().describe('an ISO time with offset'),
  }),
  gated: false,
})

/**
 * `since` also takes a span such as "90 min", while `historySearch` asks for an ISO time with
 * offset.
 */
export const screenHistory = plannerTool({
  description:
    'Finds what the user\'s screen showed earlier: apps, windows, pages and some of their text. For "what was I reading an hour ago" and for a text that is no longer on the screen.',
  target: 'words that must all have been on the screen; may be empty',
  input: z.object({
    since: z.string().optional().describe('how far back, such as "90 min", or an ISO time'),
    last_n: z.number().optional().describe('how many of the latest states'),
  }),
  gated: false,
})

export const memorySearch = plannerTool({
  description: "Finds saved facts about the user beyond those in the Situation's `memory`.",
  target: 'search words',
  input: z.object({}),
  gated: false,
})

/**
 * The world ids it returns can be the `target` of an `open` step.
 */
export const worldSearch = plannerTool({
  description:
    'Finds accounts, apps, repositories, projects and links that Jarn has learned of, with world ids that open accepts. It holds no messages, and little for a new user.',
  target: 'search words',
  input: z.object({}),
  gated: false,
})

/**
 * Comes before a `service` step when the wanted tool is not among the `hot` ones.
 */
export const toolsSearch = plannerTool({
  description:
    'Finds tools of the connected services that are not among their `hot` ones, with the arguments they take. A service step can then call them.',
  target: 'what the tool should do, with the name of the service',
  input: z.object({}),
  gated: false,
})
